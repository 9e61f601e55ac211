import type { Unzipped } from 'fflate';
import { runInWorker } from '../lib/async/worker-job';
import type { ArchiveEntry, ArchiveJob } from './archive-now';

const start = () => new Worker(new URL('./archive-worker.ts', import.meta.url), { type: 'module' });
const run = <T>(job: ArchiveJob) => runInWorker<T>(start, job);

/** The entries of a ZIP archive by their paths. Rejects when it is damaged. */
export const openArchive = (bytes: Uint8Array) => run<Unzipped>({ open: bytes });

/** Writes a ZIP archive, aside from the window. */
export const packArchive = (entries: readonly ArchiveEntry[]) => run<Uint8Array<ArrayBuffer>>({ pack: entries });
