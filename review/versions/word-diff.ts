import type { Changes } from './changes';

/** A stretch of text that stayed, was deleted or was inserted. Never empty. */
export interface DiffPiece {
  kind: 'same' | 'del' | 'ins';
  text: string;
}

/** A portion ends at the first line break behind so many characters, or at a blank when there is none for long. */
const portionLength = 2000;
const longestPortion = 20_000;

function* piecesOf(before: string, after: string, changes: Changes): Generator<DiffPiece> {
  let [then, now] = [0, 0];
  for (let index = 0; index < changes.length; index += 3) {
    const [kept, gone, come] = changes.subarray(index, index + 3) as unknown as [number, number, number];
    yield { kind: 'same', text: after.slice(now, (now += kept)) };
    then += kept;
    yield { kind: 'del', text: before.slice(then, (then += gone)) };
    yield { kind: 'ins', text: after.slice(now, (now += come)) };
  }
}

/** Where a portion that already has so many characters ends in this text; -1 when it goes on behind it. */
function portionEnd(text: string, length: number): number {
  const behind = (pattern: RegExp, least: number) => {
    pattern.lastIndex = Math.max(0, least - length - 1);
    return pattern.test(text) ? pattern.lastIndex : -1;
  };
  const line = behind(/\n+/g, portionLength);
  return line >= 0 && length + line <= longestPortion ? line : behind(/\s+/g, longestPortion);
}

/** The comparison of two texts, in portions that can be cut out and drawn one at a time. Two empty texts give none. */
export function* diffPortions(before: string, after: string, changes: Changes): Generator<DiffPiece[]> {
  let portion: DiffPiece[] = [];
  let length = 0;
  for (const { kind, text: whole } of piecesOf(before, after, changes)) {
    for (let text = whole; text; ) {
      const end = portionEnd(text, length);
      const part = end < 0 ? text : text.slice(0, end);
      portion.push({ kind, text: part });
      length += part.length;
      text = text.slice(part.length);
      if (end < 0) continue;
      yield portion;
      portion = [];
      length = 0;
    }
  }
  if (portion.length) yield portion;
}
