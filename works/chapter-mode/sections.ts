import type { ManuscriptBlock, ManuscriptSection } from '../../core/model/published';
import { plainTitle } from '../../lib/text';

/** From this many characters on a book opens in chapter mode, and opening it as a whole is asked about. */
export const longBook = 100_000;

/** A section's title without the dashes that frame its heading; a part keeps its number. */
export function sectionTitle({ title }: Pick<ManuscriptSection, 'title'>): string {
  const part = / · Teil \d+$/.exec(title)?.[0] ?? '';
  const chapter = title.slice(0, title.length - part.length);
  return (plainTitle(chapter) || chapter) + part;
}

/** The section that begins with this block or, after its borders have moved, holds it. */
export function sectionAt(
  sections: readonly ManuscriptSection[],
  blocks: readonly ManuscriptBlock[],
  key: string,
): ManuscriptSection | undefined {
  const exact = sections.find(section => section.key === key);
  if (exact) return exact;
  const index = blocks.findIndex(block => block.id === key);
  return sections.find(section => section.start <= index && index < section.end);
}

/** The section that was in an earlier list. An edit gives a paragraph a new id, and with it the part of a chapter that it begins. */
export function sectionLike(
  sections: readonly ManuscriptSection[],
  blocks: readonly ManuscriptBlock[],
  earlier: ManuscriptSection,
): ManuscriptSection | undefined {
  const distance = ({ index }: ManuscriptSection) => Math.abs(index - earlier.index);
  const namesakes = sections.filter(({ title }) => title === earlier.title).sort((one, other) => distance(one) - distance(other));
  return sections.find(({ key }) => key === earlier.key) ?? namesakes[0] ?? sectionAt(sections, blocks, earlier.key);
}

/** Whether the text alone, without the gaps between its blocks, makes a long book. Counts no further than needed. */
export function isLongBook(blocks: readonly ManuscriptBlock[]): boolean {
  let characters = 0;
  return blocks.some(block => {
    for (const run of block.runs ?? []) characters += run.text.length;
    return characters >= longBook;
  });
}
