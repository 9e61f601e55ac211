import { type ManuscriptBlock, type ManuscriptModel, runsText, soundBlocks } from '../../core/model/published';
import { dbGet, dbSet, readStrict, writeStrict } from '../../lib/store/indexed-store';
import { workKeys } from '../../lib/store/stored-keys';
import type { WorkRecord } from '../../works/published';
import type { UniverseTextBlock } from '../published';
import { blocksFromPages, type Entry, entriesOf } from './passages';

interface UniverseIndex {
  version: 1;
  /** Names the revision of the manuscript that it was made of. */
  stamp: string;
  entries: Entry[];
}

const unstored = new Map<string, UniverseIndex>();

/** Stores the indexes that a search has made on its way. It neither waits for that nor fails without it. */
export async function storeIndexes() {
  for (const [key, index] of unstored) {
    unstored.delete(key);
    await dbSet(key, index);
  }
}

const textBlocks = (blocks: readonly ManuscriptBlock[]): UniverseTextBlock[] =>
  blocks.map(({ id, type, runs }) => ({ id, type, text: runsText(runs ?? []) }));

/** The whole text of a work as it stands in the sheet, unsaved words included; null when the sheet holds another one or none. */
export function openBlocks(workId: string): UniverseTextBlock[] | null {
  const model = window.TintenkateSession?.workId === workId ? window.ManuscriptCore?.syncFromEditor() : null;
  return model ? textBlocks(model.blocks) : null;
}

/** The passages of a work; null for one without any stored text. `force` makes its index anew. Rejects when the store fails. */
export async function indexWork(work: WorkRecord, force: boolean): Promise<Entry[] | null> {
  const open = openBlocks(work.id);
  if (open) return entriesOf(open);
  const key = workKeys.universeIndex.key(work.id);
  const [model, stored] = (await Promise.all([readStrict(workKeys.manuscript.key(work.id)), force ? null : dbGet(key)])) as [
    ManuscriptModel | null,
    UniverseIndex | null,
  ];
  if (!model?.blocks?.length) return entriesOfPages(work);
  const stamp = `model:${model.revision}:${model.updatedAt}`;
  if (stored?.version === 1 && stored.stamp === stamp && Array.isArray(stored.entries)) return stored.entries;
  const index: UniverseIndex = { version: 1, stamp, entries: entriesOf(textBlocks(soundBlocks(model.blocks).blocks)) };
  if (force) await writeStrict(key, index);
  else unstored.set(key, index);
  return index.entries;
}

async function entriesOfPages(work: WorkRecord): Promise<Entry[] | null> {
  const record = (await readStrict(workKeys.firstText.key(work.id))) as Partial<WorkRecord> | null;
  const pages = [record?.pages, work.pages].find(Array.isArray);
  return pages ? entriesOf(blocksFromPages(pages)) : null;
}
