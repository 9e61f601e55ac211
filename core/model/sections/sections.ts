import { countsForBlock } from '../count';
import { frontBlock, isFrontMatter } from '../pages/front-pages';
import { isChapterHeading, type ManuscriptBlock, type ManuscriptSection, runsText } from '../records';

/** How many characters an editing section holds at most, unless a single block is longer. */
const maxSectionChars = 24000;
/** How many characters the data addresses of its pictures have at most: some 75 MB of photos. */
const maxPictureChars = 100_000_000;

function countWords(blocks: readonly ManuscriptBlock[], start: number, end: number): number {
  let words = 0;
  for (let index = start; index < end; index++) words += countsForBlock(blocks[index]!).textWords;
  return words;
}

const titleOf = (heading: ManuscriptBlock) =>
  runsText(heading.runs)
    .trim()
    .replace(/\s*\n\s*/g, ' ');

/** Cuts a book into chapters at its headings of the first three levels. */
export function chaptersOf(blocks: readonly ManuscriptBlock[]): ManuscriptSection[] {
  const starts = blocks.flatMap((block, index) => (index === 0 || isChapterHeading(block) ? [index] : []));
  return starts.map((start, index) => {
    const first = blocks[start]!;
    const end = starts[index + 1] ?? blocks.length;
    const title = isChapterHeading(first) ? titleOf(first) || `Kapitel ${index + 1}` : 'Auftakt / Prolog';
    const headingTag = isChapterHeading(first) ? (first.type as 'h1' | 'h2' | 'h3') : 'h2';
    const chapter = { index, start, end, key: first.id || '', title, headingTag, wordCount: countWords(blocks, start, end) };
    return index === 0 && isFrontMatter(blocks.slice(0, end), frontBlock) ? { ...chapter, isFrontMatter: true } : chapter;
  });
}

/** Cuts chapters into parts that the sheet can hold one at a time. No block is divided. */
export function editingSectionsOf(
  blocks: readonly ManuscriptBlock[],
  chapters: readonly ManuscriptSection[],
  maxPictures = maxPictureChars,
): ManuscriptSection[] {
  const sections: ManuscriptSection[] = [];
  for (const chapter of chapters) {
    const cuts = [chapter.start, ...cutsWithin(blocks, chapter, maxPictures), chapter.end];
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

function cutsWithin(blocks: readonly ManuscriptBlock[], chapter: ManuscriptSection, maxPictures: number): number[] {
  const cuts: number[] = [];
  let chars = 0;
  let pictures = 0;
  for (let index = chapter.start; index < chapter.end; index++) {
    const block = blocks[index]!;
    const own = countsForBlock(block).chars;
    const picture = block.src?.length ?? 0;
    const isFull = chars + own > maxSectionChars || pictures + picture > maxPictures;
    // What lies in the same item or quotation as the block before it stays with that.
    if (index > chapter.start && isFull && !block.joins) {
      cuts.push(index);
      chars = 0;
      pictures = 0;
    }
    chars += own;
    pictures += picture;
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

/**
 * A chapter keeps its heading: one that slid down or went missing is put back in front. Never a later heading, which belongs to the
 * text below it, and no copy of one that was made ordinary text.
 */
export function keepHeadingFirst(old: readonly ManuscriptBlock[], blocks: readonly ManuscriptBlock[]): ManuscriptBlock[] {
  const heading = old[0];
  if (!heading || !isChapterHeading(heading) || (blocks[0] && isChapterHeading(blocks[0]))) return [...blocks];
  const textOf = (block: ManuscriptBlock) => runsText(block.runs).trim();
  const title = textOf(heading);
  const others = old.slice(1).map(textOf);
  const isNew = (block: ManuscriptBlock) => !!textOf(block) && !others.includes(textOf(block));
  const place = [
    blocks.findIndex(block => block.type === heading.type && textOf(block) === title),
    blocks.findIndex(block => isNew(block) && textOf(block) === title),
    blocks.findIndex(block => block.type === heading.type && isNew(block)),
  ].find(found => found >= 0);
  if (place === undefined) return [{ ...heading }, ...blocks];
  return isChapterHeading(blocks[place]!) ? [blocks[place]!, ...blocks.filter((_, index) => index !== place)] : [...blocks];
}
