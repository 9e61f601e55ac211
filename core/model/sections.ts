import { countsForBlock } from './count';
import { type ManuscriptBlock, type ManuscriptSection, runsText } from './records';

/** How many characters an editing section holds at most, unless a single block is longer. */
const maxSectionChars = 24000;

/** A heading inside a quotation or list is part of the text. */
const isChapterHeading = (block: ManuscriptBlock) => /^h[123]$/.test(block.type) && !block.within;

function countWords(blocks: readonly ManuscriptBlock[], start: number, end: number): number {
  let words = 0;
  for (let index = start; index < end; index++) words += countsForBlock(blocks[index]!).words;
  return words;
}

/** Cuts a book into chapters at its headings of the first three levels. */
export function chaptersOf(blocks: readonly ManuscriptBlock[]): ManuscriptSection[] {
  const starts = blocks.flatMap((block, index) => (index === 0 || isChapterHeading(block) ? [index] : []));
  return starts.map((start, index) => {
    const first = blocks[start]!;
    const end = starts[index + 1] ?? blocks.length;
    const title = isChapterHeading(first) ? runsText(first.runs).trim() || `Kapitel ${index + 1}` : 'Auftakt / Prolog';
    const headingTag = isChapterHeading(first) ? (first.type as 'h1' | 'h2' | 'h3') : 'h2';
    return { index, start, end, key: first.id || '', title, headingTag, wordCount: countWords(blocks, start, end) };
  });
}

/** Cuts chapters into parts that the sheet can hold one at a time. No block is divided. */
export function editingSectionsOf(blocks: readonly ManuscriptBlock[], chapters: readonly ManuscriptSection[]): ManuscriptSection[] {
  const sections: ManuscriptSection[] = [];
  for (const chapter of chapters) {
    const cuts = [chapter.start, ...cutsWithin(blocks, chapter), chapter.end];
    cuts.slice(0, -1).forEach((start, part) => {
      const end = cuts[part + 1]!;
      sections.push({
        index: sections.length,
        start,
        end,
        key: blocks[start]!.id || '',
        title: part ? `${chapter.title} · Teil ${part + 1}` : chapter.title,
        headingTag: part ? 'p' : chapter.headingTag,
        wordCount: countWords(blocks, start, end),
        virtualPart: part > 0,
      });
    });
  }
  return sections;
}

function cutsWithin(blocks: readonly ManuscriptBlock[], chapter: ManuscriptSection): number[] {
  const cuts: number[] = [];
  let chars = 0;
  for (let index = chapter.start; index < chapter.end; index++) {
    const block = blocks[index]!;
    const own = countsForBlock(block).chars;
    // What lies in the same item or quotation as the block before it stays with that.
    if (index > chapter.start && chars + own > maxSectionChars && !block.joins) {
      cuts.push(index);
      chars = 0;
    }
    chars += own;
  }
  return cuts;
}

/** The section at an index or with a key. */
export function findSection(sections: readonly ManuscriptSection[], which: string | number): ManuscriptSection | undefined {
  return typeof which === 'number' ? sections[which] : sections.find(section => section.key === which);
}

/**
 * Where the mounted section lies now, found by the ids at its borders alone: while it is edited, its blocks may well count
 * as part of the section before it. Undefined when a border is gone.
 */
export function rangeBetween(blocks: readonly ManuscriptBlock[], key: string, endKey: string | null): [number, number] | undefined {
  const start = blocks.findIndex(block => block.id === key);
  const end = endKey === null ? blocks.length : blocks.findIndex(block => block.id === endKey);
  return start >= 0 && end > start ? [start, end] : undefined;
}

/** Whether the heading lives on in ordinary text; "I" does not in the "Ich" of a paragraph, nor in one that was there before. */
function isNowText(heading: ManuscriptBlock, first: ManuscriptBlock | undefined, old: readonly ManuscriptBlock[]): boolean {
  const title = runsText(heading.runs).trim();
  const text = runsText(first?.runs);
  const place = title ? text.indexOf(title) : -1;
  if (place < 0 || /^[\p{L}\p{N}]/u.test(text.slice(place + title.length))) return false;
  return !old.some(block => block !== heading && runsText(block.runs) === text);
}

/**
 * A chapter keeps its heading: one that slid down or went missing is put back in front. Not when its text stands there already as
 * ordinary text, and never a later heading, which belongs to the text below it.
 */
export function keepHeadingFirst(old: readonly ManuscriptBlock[], blocks: readonly ManuscriptBlock[]): ManuscriptBlock[] {
  const heading = old[0];
  if (!heading || !isChapterHeading(heading) || (blocks[0] && isChapterHeading(blocks[0]))) return [...blocks];
  if (isNowText(heading, blocks[0], old)) return [...blocks];
  const later = new Set(
    old
      .slice(1)
      .filter(isChapterHeading)
      .map(block => runsText(block.runs)),
  );
  const moved = blocks.findIndex(block => block.type === heading.type && !later.has(runsText(block.runs)));
  if (moved < 0) return [{ ...heading }, ...blocks];
  return [blocks[moved]!, ...blocks.filter((_, index) => index !== moved)];
}
