import { renderBook } from '../../core/model/published';
import { readStrict } from '../../lib/store/indexed-store';
import { activeWorkId, jsonOr, readText } from '../../lib/store/key-value';
import { projectRecords, type WorkKey, workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { plansInFile, type ResearchItem } from '../../planning/published';
import { readWholeVersions } from '../../review/published';
import { pictureOfCover } from '../covers/covers';
import { findWork, requireOpenWork, titleInBook, untitled } from '../library/library';
import { syncEntry } from '../library/open-entry';
import type { Pages } from '../page-copies';
import type { PackedItem, ProjectBundle, ProjectRecords, SessionLock, WorkRecord } from '../published';
import { soundRecords } from './bundle-check';
import { bytesOf, FileRoom, largestProject } from './bundle-file';
import { dataAddress } from './data-address';
import { furtherLines, readFurther } from './further-records';

const notSaved = 'Der aktuelle Manuskriptstand konnte nicht gesichert werden. Export abgebrochen, damit keine veraltete Fassung entsteht.';

/**
 * Saves, then collects everything that belongs to the active work, in a form that can be written as JSON. What would make the file
 * larger than `largest` is left out and named in `data.missing`. Rejects when anything of it can't be saved or read. Whoever holds the
 * session's lock passes it on.
 */
export async function buildFullBackupBundle(lock?: SessionLock, largest = largestProject): Promise<ProjectBundle> {
  const workId = activeWorkId();
  if ((await window.saveLocal?.({ lock })) !== true) throw new Error(notSaved);
  syncEntry(lock);
  const model = window.ManuscriptCore?.getState();
  const isWhole = model?.workId === workId && model.blocks.length > 0;
  // Taken in this turn: what is typed from now on belongs to the next project file.
  const shown = isWhole ? null : (window.serializePages?.() ?? []);
  const work = findWork(workId);
  const pages = shown ?? [await renderBook(model!.blocks)];
  const bundle = await projectOf(workId, work, pages, largest);
  bundle.work.coverImage = await pictureOfCover(work?.coverImage);
  requireOpenWork(workId);
  return bundle;
}

/** The project of any stored work with this text, open or not, but without its cover. Rejects when a store can't be read. */
export async function projectOf(
  workId: string,
  work: Partial<WorkRecord> | undefined,
  pages: Pages,
  largest = largestProject,
): Promise<ProjectBundle> {
  return {
    app: 'Die Tintenkate',
    version: '2.0',
    exportedAt: new Date().toISOString(),
    work: {
      id: workId,
      title: titleInBook(work) || untitled,
      genre: work?.genre || 'Belletristik',
      goal: work?.goal || 80000,
      pageSize: work?.pageSize || 'a5',
      orientation: work?.orientation || 'portrait',
      author: work?.author || undefined,
    },
    data: { pages, ...(await readProjectRecords(workId, pages, largest)) },
  };
}

/**
 * Everything of a work's project file but its text, by the rules of the file's reader: what that would refuse is not in it. Rejects
 * when a store can't be read.
 */
export async function readProjectRecords(workId: string, pages: Pages, largest = largestProject): Promise<ProjectRecords> {
  const room = new FileRoom(largest, pages);
  const unreadable = projectRecords.find(({ key }) => readText(key(workId)).state === 'failed');
  if (unreadable) throw new Error(`„${unreadable.holds}“ ist gerade nicht lesbar.`);
  const small = {
    ...plansInFile(workId),
    testleser: storedList(workId, workKeys.testReaders),
    comments: storedList(workId, workKeys.comments),
  };
  room.fits(bytesOf(small), '');
  const further = await readFurther(workId);
  for (const line of furtherLines) if (!room.fits(bytesOf(further[line.project]), line.holds)) delete further[line.project];
  const snapshots = await readWholeVersions(workId, version => room.fits(bytesOf(version), `Fassung „${version.title}“`));
  const research = await packFiles(await readResearch(workId), room);
  const { records, lost } = soundRecords({ ...small, ...further, snapshots, research, missing: room.missing });
  if (lost.length) console.warn('[Tintenkate] Nicht lesbar und deshalb nicht in der Projektdatei:', ...lost);
  return records;
}

const storedList = (workId: string, { key }: WorkKey) => jsonOr<unknown>(key(workId), []);

async function readResearch(workId: string): Promise<ResearchItem[]> {
  const list = await readStrict(workKeys.research.key(workId));
  return Array.isArray(list) ? list.filter(isObject as (item: unknown) => item is ResearchItem & Record<string, unknown>) : [];
}

/** JSON makes nothing of a file, so its content goes along as a data address: of as many files as there is room for. */
async function packFiles(items: readonly ResearchItem[], room: FileRoom): Promise<PackedItem[]> {
  const files = items.flatMap(item => ('blob' in item && item.blob instanceof Blob ? [item] : []));
  const fitting = new Set<ResearchItem>();
  for (const item of files.sort((a, b) => a.blob.size - b.blob.size)) {
    // In an address, three bytes are four.
    if (room.fits(item.blob.size * 1.34 + 1000, `Recherche „${item.title || item.name}“`)) fitting.add(item);
  }
  const packed: PackedItem[] = [];
  for (const item of items) {
    if (!('blob' in item)) packed.push(item);
    else {
      const { blob, ...rest } = item;
      packed.push(fitting.has(item) ? { ...rest, content: await dataAddress(blob) } : rest);
    }
  }
  return packed;
}
