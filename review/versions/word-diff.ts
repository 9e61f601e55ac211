/** A stretch of unchanged text, or one token that was deleted or inserted. Never empty. */
export interface DiffPiece {
  kind: 'same' | 'del' | 'ins';
  text: string;
}

/** A token that comes again within so many, counted from the present one, marks the end of an insertion or a deletion. */
const reach = 8;

/** Words and runs of white space in turn; the first and the last one are words, if need be empty ones. */
function* tokensOf(text: string): Generator<string, void> {
  let start = 0;
  for (const { 0: gap, index } of text.matchAll(/\s+/g)) {
    yield text.slice(start, index);
    yield gap;
    start = index + gap.length;
  }
  yield text.slice(start);
}

/** Reads a text token by token, with the next few in `ahead`. */
function reader(text: string) {
  const tokens = tokensOf(text);
  const ahead: string[] = [];
  const readOne = () => {
    const { value } = tokens.next();
    if (value !== undefined) ahead.push(value);
  };
  for (let count = 0; count < reach; count++) readOne();
  const take = () => {
    readOne();
    return ahead.shift()!;
  };
  return { ahead, take };
}

function* compareTokens(oldText: string, newText: string): Generator<DiffPiece> {
  const before = reader(oldText);
  const after = reader(newText);
  while (before.ahead.length && after.ahead.length) {
    const inserted = after.ahead.indexOf(before.ahead[0]!);
    if (inserted === 0) {
      after.take();
      yield { kind: 'same', text: before.take() };
      continue;
    }
    const deleted = inserted > 0 ? 0 : before.ahead.indexOf(after.ahead[0]!);
    const isReplaced = deleted < 0;
    for (let left = isReplaced ? 1 : deleted; left > 0; left--) yield { kind: 'del', text: before.take() };
    for (let left = isReplaced ? 1 : inserted; left > 0; left--) yield { kind: 'ins', text: after.take() };
  }
  while (before.ahead.length) yield { kind: 'del', text: before.take() };
  while (after.ahead.length) yield { kind: 'ins', text: after.take() };
}

/** A portion ends at the first line break behind so many characters, or at a blank when there is none for long. */
const portionLength = 2000;
const longestPortion = 20_000;

/** Compares two texts word by word, in portions that can be worked out and drawn one at a time. Two empty texts give none. */
export function* computeWordDiff(oldText: string, newText: string): Generator<DiffPiece[]> {
  let portion: DiffPiece[] = [];
  let length = 0;
  let read = 0;
  for (const piece of compareTokens(oldText, newText)) {
    const { kind, text } = piece;
    const last = portion.at(-1);
    if (kind !== 'ins') read += text.length;
    // Cut from the old text: joined from its tokens it would keep every one of them in memory.
    if (kind === 'same' && last?.kind === 'same') last.text = oldText.slice(read - text.length - last.text.length, read);
    else if (text) portion.push(piece);
    length += text.length;
    if (length < portionLength || !(text.endsWith('\n') || (length > longestPortion && !text.trim()))) continue;
    yield portion;
    portion = [];
    length = 0;
  }
  if (portion.length) yield portion;
}
