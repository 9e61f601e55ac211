import { readJson, removeKey, writeText } from '../../lib/key-value';
import type { ManuscriptBlock, ManuscriptModel } from './records';

// While a window closes, the indexed store takes nothing large any more; the key-value store does, but has no room for a book. So it
// gets the part that has changed since the indexed store took the book, and the next opening puts the two together.

const keyOf = (workId: string) => `tintenkate.manuscriptModel.rest.${workId}`;
const longest = 180_000;

/** What has come in the place of the blocks from `start` up to `end` of one stored revision. */
interface Changes {
  revision: number;
  updatedAt: number;
  length: number;
  start: number;
  end: number;
  blocks: readonly ManuscriptBlock[];
  changedAt: number;
}

function changesSince({ revision, updatedAt, blocks: before }: ManuscriptModel, after: readonly ManuscriptBlock[]): Changes {
  const { length } = before;
  const shared = Math.min(length, after.length);
  let start = 0;
  while (start < shared && before[start] === after[start]) start++;
  let same = 0;
  while (same < shared - start && before[length - 1 - same] === after[after.length - 1 - same]) same++;
  const blocks = after.slice(start, after.length - same);
  return { revision, updatedAt, length, start, end: length - same, blocks, changedAt: Date.now() };
}

/**
 * Notes what sets the manuscript apart from the revisions that the store may hold: the one it has confirmed, and those on their way.
 * False when that is too much.
 */
export function keepLastChanges({ workId, blocks }: ManuscriptModel, stored: readonly ManuscriptModel[]): boolean {
  const changes = stored.map(model => changesSince(model, blocks));
  if (changes.every(({ start, end, blocks }) => start === end && !blocks.length)) {
    dropLastChanges(workId);
    return true;
  }
  const text = JSON.stringify(changes);
  return text.length <= longest && writeText(keyOf(workId), text);
}

/** The stored manuscript with the changes that belong to this very revision; itself when there are none. */
export function withLastChanges(stored: ManuscriptModel): ManuscriptModel {
  const noted = readJson<Changes[]>(keyOf(stored.workId), (value): value is Changes[] => Array.isArray(value));
  const isMeant = ({ revision, updatedAt, length }: Changes) =>
    revision === stored.revision && updatedAt === stored.updatedAt && length === stored.blocks.length;
  const changes = noted.state === 'found' ? noted.value.find(isMeant) : undefined;
  if (!changes) return stored;
  const blocks = [...stored.blocks.slice(0, changes.start), ...changes.blocks, ...stored.blocks.slice(changes.end)];
  return { ...stored, blocks, revision: stored.revision + 1, updatedAt: changes.changedAt, reason: 'last-changes' };
}

export function dropLastChanges(workId: string) {
  removeKey(keyOf(workId));
}

/** Whether a work was changed after its last save. */
export function hasLastChanges(workId: string): boolean {
  return readJson(keyOf(workId)).state !== 'missing';
}
