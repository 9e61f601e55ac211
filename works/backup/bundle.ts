import { renderBlocksInSlices } from '../../core/model/published';
import { readStrict } from '../../lib/store/indexed-store';
import { activeWorkId, readJson } from '../../lib/store/key-value';
import { type WorkKey, workKeys } from '../../lib/store/stored-keys';
import type { ResearchItem } from '../../planning/published';
import { readWholeVersions } from '../../review/published';
import { pictureOfCover } from '../covers/covers';
import { findWork } from '../library/library';
import type { PackedItem, ProjectBundle, ProjectData, SessionLock } from '../published';
import { dataAddress } from './data-address';
import { readFurther } from './further-records';

const notSaved = 'Der aktuelle Manuskriptstand konnte nicht gesichert werden. Export abgebrochen, damit keine veraltete Fassung entsteht.';

/**
 * Saves, then collects everything that belongs to the active work, in a form that can be written as JSON. Rejects when anything of
 * it can't be saved or read. Whoever holds the session's lock passes it on.
 */
export async function buildFullBackupBundle(lock?: SessionLock): Promise<ProjectBundle> {
  const workId = activeWorkId();
  if ((await window.saveLocal?.({ lock })) !== true) throw new Error(notSaved);
  const model = window.ManuscriptCore?.getState();
  const isWhole = model?.workId === workId && model.blocks.length > 0;
  // Taken in this turn: what is typed from now on belongs to the next project file.
  const pages = isWhole ? null : (window.serializePages?.() ?? []);
  const work = findWork(workId);
  const bundle: ProjectBundle = {
    app: 'Die Tintenkate',
    version: '2.0',
    exportedAt: new Date().toISOString(),
    work: {
      id: workId,
      title: work?.title || 'Mein Roman',
      genre: work?.genre || 'Belletristik',
      goal: work?.goal || 80000,
      pageSize: work?.pageSize || 'a5',
      orientation: work?.orientation || 'portrait',
      author: work?.author || undefined,
      coverImage: (await pictureOfCover(work?.coverImage)) ?? undefined,
    },
    data: {
      pages: pages ?? [await renderBlocksInSlices(model!.blocks)],
      ...(await readProjectRecords(workId)),
    },
  };
  if (activeWorkId() !== workId) throw new Error('Inzwischen wurde ein anderes Werk geöffnet.');
  return bundle;
}

/** Everything of a work's project file but its text. Rejects when a store can't be read. */
export async function readProjectRecords(workId: string) {
  return {
    codex: readArea(workId, workKeys.codex, {}),
    subplots: readArea(workId, workKeys.subplots, []),
    chapSubplots: readArea(workId, workKeys.chapterSubplots, {}),
    storycards: readArea(workId, workKeys.storycards, []),
    timeline: readArea(workId, workKeys.timeline, []),
    testleser: readArea(workId, workKeys.testReaders, []),
    research: await packFiles((await readList<ResearchItem>(workKeys.research.key(workId))) ?? []),
    comments: readArea(workId, workKeys.comments, []),
    snapshots: await readWholeVersions(workId),
    ...(await readFurther(workId)),
  };
}

function readArea<Name extends keyof ProjectData>(
  workId: string,
  line: WorkKey & { project: Name },
  empty: ProjectData[Name],
): ProjectData[Name] {
  const key = line.key(workId);
  const read = readJson<ProjectData[Name] | null>(key);
  if (read.state === 'found') return read.value ?? empty;
  if (read.state === 'failed') {
    if (read.text === null) throw new Error('Die Planungsdaten des Werks sind gerade nicht lesbar.');
    console.warn('[Tintenkate] Nicht lesbar und deshalb nicht in der Projektdatei:', key, read.error);
  }
  return empty;
}

async function readList<T>(key: string): Promise<T[] | null> {
  const list = await readStrict(key);
  return Array.isArray(list) && list.length ? list : null;
}

/** JSON makes nothing of a file, so its content goes along as a data address. */
function packFiles(items: readonly ResearchItem[]): Promise<PackedItem[]> {
  return Promise.all(
    items.map(async item => {
      if (!('blob' in item) || !(item.blob instanceof Blob)) return item;
      const { blob, ...rest } = item;
      return { ...rest, content: await dataAddress(blob) };
    }),
  );
}
