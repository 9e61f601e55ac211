import { isChapterHeading, type ManuscriptBlock, type Marks, runsText } from '../records';
import { declarations } from './inline-css';
import { RunBuilder } from './read-inline';
import { isWrittenAlike, renderWithoutId } from './write-block';

type Writable<T> = { -readonly [K in keyof T]: T[K] };

/** Brings equal CSS values to equal texts: the window writes "#f00" as "rgb(255, 0, 0)" and quotes as it likes. */
function plainValue(value: string): string {
  return value
    .toLowerCase()
    .replace(/#([\da-f]{3})\b/g, (_, short: string) => `#${[...short].map(digit => digit + digit).join('')}`)
    .replace(
      /#([\da-f]{2})([\da-f]{2})([\da-f]{2})\b/g,
      (_, ...hex: string[]) =>
        `rgb(${hex
          .slice(0, 3)
          .map(part => Number.parseInt(part, 16))
          .join(',')})`,
    )
    .replace(/["']/g, '')
    .replace(/\s*,\s*/g, ',');
}

const sheetMarksOf = new Map<string, Marks>();

/** What the writing sheet makes of a style: marks where it has some, each property once, in a fixed order. */
function sheetMarks(style: string): Marks {
  const known = sheetMarksOf.get(style);
  if (known) return known;
  const marks: Writable<Marks> = {};
  const kept = new Map<string, string>();
  for (const [name, value] of declarations(style)) {
    if (/bold|[5-9]\d\d/.test(value) && name === 'font-weight') marks.bold = true;
    if (/italic|oblique/.test(value) && name === 'font-style') marks.italic = true;
    if (/underline/.test(value) && name === 'text-decoration') marks.underline = true;
    if (/line-through/.test(value) && name === 'text-decoration') marks.strike = true;
    if (/^(background-)?color$|^font-(family|size)$/.test(name)) kept.set(name, plainValue(value));
  }
  const rest = [...kept].map(([name, value]) => `${name}:${value}`).sort();
  if (rest.length) marks.style = rest.join(';');
  sheetMarksOf.set(style, marks);
  return marks;
}

function asOnSheet(block: ManuscriptBlock): ManuscriptBlock {
  const [first, second] = block.runs ?? [];
  if (!second && !first?.marks.style && first?.text !== '\n') return block;
  const runs = new RunBuilder();
  for (const { text, marks } of block.runs ?? []) {
    const { style, ...others } = marks;
    runs.add(text, style ? { ...others, ...sheetMarks(style) } : marks);
  }
  return { ...block, runs: runs.take() };
}

/** Books of earlier versions keep an empty line open by a line break, which is no text. */
function textOf(block: ManuscriptBlock): string {
  const text = runsText(block.runs);
  return text === '\n' ? '' : text;
}

/** Whether two blocks say and show the same; their ids don't count. */
export function sameContent(a: ManuscriptBlock, b: ManuscriptBlock): boolean {
  if (a === b) return true;
  if (a.type !== b.type || textOf(a).length !== textOf(b).length) return false;
  if (isWrittenAlike(a, b)) return true;
  return a.type !== 'image' && isWrittenAlike(asOnSheet(a), asOnSheet(b));
}

/** The same text for all blocks of the same content. */
const contentOf = (block: ManuscriptBlock) => renderWithoutId(block.type === 'image' ? block : asOnSheet(block));

/**
 * Gives freshly read blocks their earlier objects back where nothing has changed. A book that only passed through the
 * writing sheet comes out as it went in, ids included; a block changed in its place keeps its id, and so does a chapter's heading.
 */
export function keepUnchanged(earlier: readonly ManuscriptBlock[], fresh: readonly ManuscriptBlock[]): ManuscriptBlock[] {
  const shared = Math.min(earlier.length, fresh.length);
  let start = 0;
  while (start < shared && earlier[start] === fresh[start]) start++;
  let end = 0;
  while (end < shared - start && earlier.at(-1 - end) === fresh.at(-1 - end)) end++;
  if (start + end === fresh.length) return [...fresh];

  const before = earlier.slice(start, earlier.length - end);
  const after = fresh.slice(start, fresh.length - end);
  const present = new Set(after);
  const free = new Set(before.filter(block => !present.has(block)));
  const known = new Set(before);
  const isNew = (block: ManuscriptBlock) => !known.has(block);

  const take = (index: number, block: ManuscriptBlock | undefined): boolean => {
    const candidate = after[index];
    if (!block || !candidate || !isNew(candidate) || !free.has(block) || !sameContent(block, candidate)) return false;
    free.delete(block);
    after[index] = block;
    return true;
  };
  // From both ends first: only there equal texts, such as empty paragraphs, are sure to find their own.
  for (let index = 0; index < after.length && (after[index] === before[index] || take(index, before[index])); index++);
  for (let back = 1; back <= after.length; back++) {
    if (after.at(-back) !== before.at(-back) && !take(after.length - back, before.at(-back))) break;
  }
  // Most texts are unique or gone, which is cheap to see. A thousand empty paragraphs share theirs, and only the rest tells them apart.
  const oldTexts = new Set([...free].map(textOf));
  const newTexts = new Set(after.filter(isNew).map(textOf));
  const byContent = new Map<string, ManuscriptBlock[]>();
  for (const block of [...free].reverse()) {
    if (!newTexts.has(textOf(block))) continue;
    const content = contentOf(block);
    const same = byContent.get(content);
    if (same) same.push(block);
    else byContent.set(content, [block]);
  }
  after.forEach((block, index) => {
    if (isNew(block) && oldTexts.has(textOf(block))) take(index, byContent.get(contentOf(block))?.pop());
  });
  const named = new Set<ManuscriptBlock>();
  const keepId = (index: number, old: ManuscriptBlock) => {
    free.delete(old);
    named.add((after[index] = { ...after[index]!, id: old.id }));
  };
  // One that has only lost its initial, while a line came above it, is known by its words.
  const byWords = new Map<string, ManuscriptBlock | null>();
  for (const block of free) if (newTexts.has(textOf(block))) byWords.set(textOf(block), byWords.has(textOf(block)) ? null : block);
  after.forEach((block, index) => {
    const old = isNew(block) && textOf(block) && byWords.get(textOf(block));
    if (old && free.has(old) && old.type === block.type) keepId(index, old);
  });
  if (before.length === after.length) {
    after.forEach((block, index) => {
      const old = before[index]!;
      if (isNew(block) && !named.has(block) && free.has(old) && old.type === block.type) keepId(index, old);
    });
  }
  // A chapter is known by its heading, also when that was renamed together with the text around it.
  const oldHeadings = before.filter(block => free.has(block) && isChapterHeading(block));
  const newHeadings = after.flatMap((block, index) => (isNew(block) && !named.has(block) && isChapterHeading(block) ? [index] : []));
  if (oldHeadings.length === newHeadings.length) for (const [turn, index] of newHeadings.entries()) keepId(index, oldHeadings[turn]!);
  return [...fresh.slice(0, start), ...after, ...fresh.slice(fresh.length - end)];
}
