import { frontNode, type SheetNode, titlePagesEnd } from '../../core/editor/published';
import { frontPages } from '../../core/model/published';
import { openTitle } from '../../works/published';

// A table of contents in the manuscript is a run of paragraphs: its title, then one entry for each heading, all with the same id.

export interface Heading {
  title: string;
  level: number;
}

export interface ContentsTable {
  id: string;
  from: number;
  to: number;
}

/** The words of a heading in one line, without the mark of a note, "[12]". */
const titleOf = ({ children }: SheetNode) =>
  children
    .map(({ text = ' ', marks }) => (/^\[\d+\]$/.test(text) && marks.some(({ type }) => type.name === 'superscript') ? '' : text))
    .join('')
    .trim()
    .replace(/\s+/g, ' ');

/** The headings down to this level that stand directly in the document and have a text, without those of the title pages. */
export function headingsIn(doc: SheetNode, deepest: number): Heading[] {
  return doc.children
    .slice(titlePagesEnd(doc.children, openTitle()))
    .filter(node => node.type.name === 'heading' && node.attrs.level <= deepest)
    .map(node => ({ title: titleOf(node), level: node.attrs.level }))
    .filter(heading => heading.title);
}

/** The first title that has entries, with those that follow it directly. */
export function findTable(doc: SheetNode): ContentsTable | null {
  let table: ContentsTable | null = null;
  let position = 0;
  for (const [index, { attrs, nodeSize }] of doc.children.entries()) {
    const hasEntries = doc.maybeChild(index + 1)?.attrs.tocId === attrs.tocId;
    if (table && (attrs.tocRole !== 'entry' || attrs.tocId !== table.id)) break;
    if (table) table.to += nodeSize;
    else if (attrs.tocRole === 'title' && attrs.tocId && hasEntries) table = { id: attrs.tocId, from: position, to: position + nodeSize };
    position += nodeSize;
  }
  return table;
}

export const newTableId = () => `toc_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8)}`;

/** The paragraphs of a table for this document. They name no pages: those are known only once the book is set. */
export function tableParagraphs(doc: SheetNode, headings: readonly Heading[], tocId: string): SheetNode[] {
  const { schema } = doc.type;
  const paragraph = (text: string, attributes: object) => schema.node('paragraph', { tocId, ...attributes }, schema.text(text));
  return [
    paragraph('Inhaltsverzeichnis', { tocRole: 'title' }),
    ...headings.map(({ title, level }) => paragraph(title, { tocRole: 'entry', tocLevel: level })),
  ];
}

const placeOf = (doc: SheetNode, index: number) => doc.children.slice(0, index).reduce((place, { nodeSize }) => place + nodeSize, 0);

/** The place behind the inserted title pages; 0 when the book has none. */
export const placeBehindTitlePages = (doc: SheetNode): number =>
  placeOf(doc, frontPages(doc.children, frontNode).findLast(({ kind }) => kind === 'title')?.to ?? 0);

/** The place behind all title pages, also those that the author has set by hand. */
export const placeOfContents = (doc: SheetNode): number => placeOf(doc, titlePagesEnd(doc.children, openTitle()));

/** The place before the top-level block in which a position lies, so that nothing is split. */
export function placeBefore(doc: SheetNode, position: number): number {
  const place = doc.resolve(Math.max(0, Math.min(position, doc.content.size)));
  return place.depth ? place.before(1) : place.pos;
}
