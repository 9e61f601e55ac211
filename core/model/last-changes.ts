import { readJson, removeKey, writeText } from '../../lib/key-value';
import type { ManuscriptBlock, ManuscriptModel } from './records';

// While a window closes, the indexed store takes nothing large any more; the key-value store does, but has no room for a book. So it
// gets the part that has changed since the indexed store took the book, and the next opening puts the two together.

const keyOf = (workId: string) => `tintenkate.manuscriptModel.rest.${workId}`;
const longest = 180_000;

/** One piece of the manuscript, and which blocks it replaces in each of the revisions that the store may hold. */
interface Changes {
  start: number;
  blocks: readonly ManuscriptBlock[];
  changedAt: number;
  revisions: { revision: number; updatedAt: number; length: number; end: number }[];
}

/** How many blocks, up to a limit, are the same ones in both versions: from their beginnings on, or backwards from their ends. */
function countSame(one: readonly ManuscriptBlock[], other: readonly ManuscriptBlock[], limit: number, fromEnd = false): number {
  const at = (blocks: readonly ManuscriptBlock[], index: number) => blocks[fromEnd ? blocks.length - 1 - index : index];
  let count = 0;
  while (count < limit && at(one, count) === at(other, count)) count++;
  return count;
}

/**
 * Notes what sets the manuscript apart from the revisions that the store may hold: the one it has confirmed, and those on their way.
 * False when that is too much.
 */
export function keepLastChanges({ workId, blocks }: ManuscriptModel, stored: readonly ManuscriptModel[]): boolean {
  const shortest = Math.min(blocks.length, ...stored.map(model => model.blocks.length));
  const start = stored.reduce((limit, model) => countSame(model.blocks, blocks, limit), shortest);
  const tail = stored.reduce((limit, model) => countSame(model.blocks, blocks, limit, true), shortest - start);
  const revisions = stored.map(({ revision, updatedAt, blocks: { length } }) => ({ revision, updatedAt, length, end: length - tail }));
  if (start + tail === blocks.length && revisions.every(({ length }) => length === blocks.length)) {
    dropLastChanges(workId);
    return true;
  }
  const changes: Changes = { start, blocks: blocks.slice(start, blocks.length - tail), changedAt: Date.now(), revisions };
  const text = JSON.stringify(changes);
  return text.length <= longest && writeText(keyOf(workId), text);
}

/** The stored manuscript with the changes that belong to this very revision; itself when there are none. */
export function withLastChanges(stored: ManuscriptModel): ManuscriptModel {
  const noted = readJson<Changes>(keyOf(stored.workId), (value): value is Changes => Array.isArray((value as Changes | null)?.revisions));
  if (noted.state !== 'found') return stored;
  const { start, blocks, changedAt, revisions } = noted.value;
  const replaced = revisions.find(
    ({ revision, updatedAt, length }) => revision === stored.revision && updatedAt === stored.updatedAt && length === stored.blocks.length,
  );
  if (!replaced) return stored;
  return {
    ...stored,
    blocks: [...stored.blocks.slice(0, start), ...blocks, ...stored.blocks.slice(replaced.end)],
    revision: stored.revision + 1,
    updatedAt: changedAt,
    reason: 'last-changes',
  };
}

export function dropLastChanges(workId: string) {
  removeKey(keyOf(workId));
}

/** Whether a work was changed after its last save. */
export function hasLastChanges(workId: string): boolean {
  return readJson(keyOf(workId)).state !== 'missing';
}
