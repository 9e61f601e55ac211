import type { ManuscriptBlock } from '../records';

/** Whether two values hold the same; the order of members and members without a value don't count. */
function sameValue(a: unknown, b: unknown, passOver: readonly string[] = []): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b)) return false;
  const left = a as Record<string, unknown>;
  const right = b as Record<string, unknown>;
  const names = new Set([...Object.keys(left), ...Object.keys(right)]);
  return [...names].every(name => passOver.includes(name) || sameValue(left[name], right[name]));
}

const turn = () => new Promise<void>(resolve => setTimeout(resolve));

/**
 * Finds out whether a block list is the same book two, four, eight … times in a row. `length` is the number of blocks of
 * one copy. Lists of fewer than 32 blocks count as one book.
 */
export async function detectCopies(blocks: readonly ManuscriptBlock[]): Promise<{ length: number; factor: number }> {
  let { length } = blocks;
  let factor = 1;
  while (length >= 32 && length % 2 === 0) {
    const half = length / 2;
    for (let index = 0; index < half; index++) {
      if (!sameValue(blocks[index], blocks[index + half], ['id', 'legacyPageEnd'])) return { length, factor };
      if (index % 128 === 127) await turn();
    }
    length = half;
    factor *= 2;
    await turn();
  }
  return { length, factor };
}
