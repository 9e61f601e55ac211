import type { Unzipped } from 'fflate';
import { runInWorker } from '../lib/async/worker-job';
import { partMissing, reasonOf } from '../lib/text';
import type { ArchiveEntry, ArchiveJob } from './archive-now';

const start = () => new Worker(new URL('./archive-worker.ts', import.meta.url), { type: 'module' });
const run = <T>(job: ArchiveJob) => runInWorker<T>(start, job);

/** The entries of a ZIP archive by their paths. Rejects with the given sentence when it is damaged, with its own when it is too large. */
export const openArchive = (bytes: Uint8Array, damagedText: string) =>
  run<Unzipped | null>({ open: bytes }).then(
    entries => entries ?? Promise.reject(new Error('Das Dokument ist entpackt zu groß und lässt sich nicht öffnen.')),
    error => Promise.reject(new Error(reasonOf(error) === partMissing ? partMissing : damagedText)),
  );

/** Writes a ZIP archive, aside from the window. */
export const packArchive = (entries: readonly ArchiveEntry[]) => run<Uint8Array<ArrayBuffer>>({ pack: entries });
