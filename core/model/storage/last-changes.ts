import { readJson, removeKey, writeText } from '../../../lib/store/key-value';
import { workKeys } from '../../../lib/store/stored-keys';
import type { ManuscriptBlock, ManuscriptModel } from '../records';

// While a window closes, the indexed store takes nothing large any more; the key-value store does, but has no room for a book. So it
// gets the part that has changed since the indexed store took the book, and the next opening puts the two together.

const keyOf = workKeys.lastChanges.key;
const longest = 180_000;

/** Blocks that the store may lack, and how each revision that it may hold becomes the manuscript with them. */
interface Changes {
  blocks: readonly ManuscriptBlock[];
  changedAt: number;
  revisions: { revision: number; updatedAt: number; length: number; order: Stretch[] }[];
}

/** So many blocks from an index on. The noted blocks count on behind the stored ones. */
type Stretch = [start: number, count: number];

function orderOf(blocks: readonly ManuscriptBlock[], pool: readonly ManuscriptBlock[]): Stretch[] {
  const places = new Map(pool.map((block, index) => [block, index]));
  const order: Stretch[] = [];
  for (const block of blocks) {
    const place = places.get(block)!;
    const last = order.at(-1);
    if (last && last[0] + last[1] === place) last[1]++;
    else order.push([place, 1]);
  }
  return order;
}

/**
 * Notes what sets the manuscript apart from the revisions that the store may hold: the one it has confirmed, and those on their way.
 * False when that is too much.
 */
export function keepLastChanges({ workId, blocks }: ManuscriptModel, stored: readonly ManuscriptModel[]): boolean {
  const held = stored.map(model => new Set(model.blocks));
  const fresh = blocks.filter(block => held.some(each => !each.has(block)));
  const revisions = stored.map(({ revision, updatedAt, blocks: before }) => ({
    revision,
    updatedAt,
    length: before.length,
    order: orderOf(blocks, [...before, ...fresh]),
  }));
  if (revisions.every(({ length, order: [first] }) => first![0] === 0 && first![1] === length && length === blocks.length)) {
    dropLastChanges(workId);
    return true;
  }
  const text = JSON.stringify({ blocks: fresh, changedAt: Date.now(), revisions } satisfies Changes);
  return text.length <= longest && writeText(keyOf(workId), text);
}

/** The stored manuscript with the changes that belong to this very revision; itself when there are none. */
export function withLastChanges(stored: ManuscriptModel): ManuscriptModel {
  const noted = readJson<Changes>(keyOf(stored.workId), (value): value is Changes => Array.isArray((value as Changes | null)?.revisions));
  if (noted.state !== 'found') return stored;
  const { blocks, changedAt, revisions } = noted.value;
  const meant = revisions.find(
    ({ revision, updatedAt, length }) => revision === stored.revision && updatedAt === stored.updatedAt && length === stored.blocks.length,
  );
  if (!meant) return stored;
  const pool = [...stored.blocks, ...blocks];
  return {
    ...stored,
    blocks: meant.order.flatMap(([start, count]) => pool.slice(start, start + count)),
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
