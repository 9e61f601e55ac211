import { type FrontPage, frontBlock, frontPages, type ManuscriptBlock, runsText } from '../../core/model/published';
import { escapeXml } from '../../lib/text';

export interface FrontMatter {
  title: string;
  subtitle: string;
  author: string;
  year: string;
  publisher: string;
  isbn: string;
  disclaimer: string;
  dedication: string;
}

/** Stand on the title pages of an author who has named neither herself nor a publisher. */
export const unnamedAuthor = 'Autor';
export const ownPublisher = 'Selbstverlag';

/** What the title pages are written in on the sheet. */
export const sheetTones = {
  halfTitle: '#4a3b2c',
  name: '#3e2f23',
  subtitle: '#665544',
  publisher: '#776655',
  imprint: '#554433',
  dedication: '#443322',
} as const;

export type PageName = 'half title' | 'title' | 'imprint' | 'dedication';

interface Line {
  page: PageName;
  /** Millimetres above the line. */
  gap: number;
  /** Points. */
  size: number;
  color: string;
  align?: 'left' | 'center';
  strong?: boolean;
  italic?: boolean;
  /** Nothing leaves the line out. */
  text(matter: FrontMatter): string;
  /** Tells it from other lines with the same gap. */
  start?: RegExp;
  /** What it says of the form. */
  fields: readonly (keyof FrontMatter)[];
  /** The form reads its field here, with all that the author has added. */
  isSource?: boolean;
}

const imprint = { page: 'imprint', align: 'left', size: 9, color: sheetTones.imprint } as const;

/** A line that says one field of the form and nothing else. */
const only = <Name extends keyof FrontMatter>(name: Name) => ({ text: (matter: FrontMatter) => matter[name], fields: [name] });

/** All lines that the form writes, in their order. */
const table = {
  halfTitle: { page: 'half title', gap: 40, size: 17, color: sheetTones.halfTitle, ...only('title') },
  title: { page: 'title', gap: 25, size: 24, color: sheetTones.name, strong: true, ...only('title'), isSource: true },
  subtitle: { page: 'title', gap: 8, size: 12, color: sheetTones.subtitle, italic: true, ...only('subtitle'), isSource: true },
  author: { page: 'title', gap: 17, size: 14, color: sheetTones.name, strong: true, ...only('author'), isSource: true },
  publisher: { page: 'title', gap: 25, size: 11, color: sheetTones.publisher, ...only('publisher'), isSource: true },
  imprint: { ...imprint, gap: 30, size: 12, strong: true, text: () => 'Impressum', fields: [] },
  imprintTitle: { ...imprint, gap: 8, strong: true, ...only('title') },
  copyright: { ...imprint, gap: 2, start: /^©/, text: ({ year, author }) => `© ${year} ${author}`, fields: ['year', 'author'] },
  imprintPublisher: {
    ...imprint,
    gap: 2,
    start: /^Verlag/,
    text: ({ publisher }) => `Verlag / Veröffentlichung: ${publisher}`,
    fields: ['publisher'],
  },
  isbn: { ...imprint, gap: 2, start: /^ISBN:?/, text: ({ isbn }) => isbn && `ISBN: ${isbn}`, fields: ['isbn'], isSource: true },
  disclaimer: { ...imprint, gap: 6, ...only('disclaimer'), isSource: true },
  dedication: {
    page: 'dedication',
    gap: 45,
    size: 12,
    color: sheetTones.dedication,
    italic: true,
    text: ({ dedication }) => dedication && `„${dedication}“`,
    fields: ['dedication'],
    isSource: true,
  },
} satisfies Record<string, Line>;

export type LineName = keyof typeof table;
export const titleLines: Record<LineName, Line> = table;
export const lineNames = Object.keys(table) as LineName[];
export const pageNames: readonly PageName[] = ['half title', 'title', 'imprint', 'dedication'];
export const namesOn = (page: PageName) => lineNames.filter(name => titleLines[name].page === page);

/** One paragraph; nothing for an empty text. */
function titeleiLine(text: string, { gap, size, color, align = 'center', strong, italic }: Line): string {
  if (!text) return '';
  let inner = escapeXml(text).replace(/\r?\n/g, '<br>');
  if (italic) inner = `<em>${inner}</em>`;
  if (strong) inner = `<strong>${inner}</strong>`;
  const start = `<p data-tk-frontmatter-gap-mm="${gap}" style="margin-top:${gap}mm;text-align:${align};line-height:1.5">`;
  return `${start}<span style="font-size:${size}pt;color:${color}">${inner}</span></p>`;
}

const pageBreak = '<div data-manual-page-break="1" class="manual-page-break"><br></div>';

/** Half title, title page, imprint and perhaps a dedication as HTML of the manuscript, each ended by a page break. */
export function frontMatterHtml(matter: FrontMatter): string {
  const linesOf = (page: PageName) => namesOn(page).map(name => titeleiLine(titleLines[name].text(matter), titleLines[name]));
  return pageNames
    .map(page => linesOf(page).join(''))
    .map(lines => lines && lines + pageBreak)
    .join('');
}

/**
 * Which of these blocks of title pages holds which line of the form. What the author has written between them is none. `isSaid` finds
 * lines that have lost their layout by what they say.
 */
export function findLines(
  blocks: readonly ManuscriptBlock[],
  isSaid: (name: LineName, text: string) => boolean = () => false,
): Map<LineName, ManuscriptBlock> {
  const found = new Map<LineName, number>();
  const gaps = gapsOf(blocks);
  // A gap of 8 mm stands on two pages.
  const imprintGaps = [table.imprint.gap, table.copyright.gap, table.disclaimer.gap] as (number | undefined)[];
  const imprintLine = gaps.findIndex(gap => imprintGaps.includes(gap));
  // Without its heading the imprint begins with the title.
  const imprintStart = gaps[imprintLine - 1] === table.imprintTitle.gap ? imprintLine - 1 : imprintLine;
  const said = (index = -1) => (blocks[index] ? textOf(blocks[index]) : '').replace(/\s+/g, ' ').toLowerCase();
  const find = (name: LineName, isIt: (block: ManuscriptBlock, index: number) => boolean) => {
    const taken = [...found.values()];
    const index = found.has(name) ? -1 : blocks.findIndex((block, index) => !taken.includes(index) && isIt(block, index));
    if (index >= 0) found.set(name, index);
  };
  const hasPlace = (name: LineName, index: number) => {
    const { gap, page } = titleLines[name];
    return gaps[index] === gap && (page === 'dedication' || (page === 'imprint') === (imprintStart >= 0 && index >= imprintStart));
  };
  const isInOrder = (name: LineName, index: number) =>
    [...found].every(([other, at]) => lineNames.indexOf(other) < lineNames.indexOf(name) === at < index);

  for (const name of lineNames) {
    const { start } = titleLines[name];
    if (start) find(name, (block, index) => hasPlace(name, index) && start.test(textOf(block)));
    if (start) find(name, (block, index) => gaps[index] === undefined && start.test(textOf(block)));
  }
  // On the title page her name or a lettering may have taken the title's place: the other pages tell which line is which. The half title
  // may bear her name, too.
  const halfTitle = gaps.indexOf(table.halfTitle.gap);
  const titlePage = blocks.findIndex((block, index) => index > halfTitle && frontBlock(block) === 'break');
  const isOnTitlePage = (index: number) => titlePage >= 0 && index > titlePage && index < imprintStart;
  const titles = blocks.flatMap((_, index) => (hasPlace('halfTitle', index) || hasPlace('imprintTitle', index) ? said(index) : []));
  const isNamedIn = (name: LineName, index: number) => {
    const names = said(found.get(name)).replace(/^(©\s*\d*|[^:]*:)\s*/, '');
    return !!said(index) && names.startsWith(said(index));
  };
  if (found.has('copyright'))
    find('title', (_, index) => isOnTitlePage(index) && !!said(index) && titles.includes(said(index)) && !isNamedIn('copyright', index));
  for (const [name, other] of [
    ['author', 'copyright'],
    ['publisher', 'imprintPublisher'],
  ] as const) {
    const last = gaps.lastIndexOf(titleLines[name].gap);
    find(name, (_, index) => index === last && hasPlace(name, index) && isInOrder(name, index) && isNamedIn(other, index));
  }
  // Then by their place: some may have been reworded or moved. Only its first word makes an ISBN, and an emptied author comes last.
  const isEmptied = !said(gaps.lastIndexOf(table.author.gap));
  const others = lineNames.filter(name => name !== 'isbn' && !(name === 'author' && isEmptied));
  for (const name of others) find(name, (_, index) => hasPlace(name, index) && isInOrder(name, index));
  for (const name of others) if (!titleLines[name].start) find(name, (_, index) => hasPlace(name, index));
  find('author', (_, index) => isOnTitlePage(index) && isNamedIn('copyright', index));
  find('author', (_, index) => hasPlace('author', index));
  // A picture says nothing, as a line that the form leaves out does.
  const hasWords = (block: ManuscriptBlock, index: number) => gaps[index] === undefined && !!textOf(block);
  for (const name of lineNames) find(name, (block, index) => hasWords(block, index) && isSaid(name, textOf(block)));
  return new Map([...found].map(([name, index]) => [name, blocks[index]!]));
}

/** The gap of each line. The Enter key before a line leaves it to the blank one above. */
function gapsOf(blocks: readonly ManuscriptBlock[]): (number | undefined)[] {
  const gaps = blocks.map(({ frontMatterGapMm }) => frontMatterGapMm);
  blocks.forEach((block, index) => {
    if (gaps[index] === undefined || textOf(block)) return;
    let next = index + 1;
    while (blocks[next] && frontBlock(blocks[next]!) === 'blank') next++;
    if (!blocks[next] || gaps[next] !== undefined || !textOf(blocks[next]!)) return;
    gaps[next] = gaps[index];
    gaps[index] = undefined;
  });
  return gaps;
}

export const textOf = ({ runs }: ManuscriptBlock) => runsText(runs).trim();

/**
 * The title pages at the beginning of a book, with what lies between them. Earlier versions put new ones before the old: each half title
 * begins a set.
 */
export function titleSets(book: readonly ManuscriptBlock[]): FrontPage[][] {
  const pages = frontPages(book, frontBlock);
  const sets: FrontPage[][] = [];
  for (const page of pages.slice(0, pages.findLastIndex(({ kind }) => kind === 'title') + 1)) {
    const isHalfTitle = book.slice(page.from, page.to).some(({ frontMatterGapMm: gap }) => gap === table.halfTitle.gap);
    if (!sets.length || (isHalfTitle && sets.at(-1)!.some(({ kind }) => kind === 'title'))) sets.push([]);
    sets.at(-1)!.push(page);
  }
  return sets;
}

export const blocksOf = (book: readonly ManuscriptBlock[], set: readonly FrontPage[]) =>
  set.flatMap(({ kind, from, to }) => (kind === 'title' ? book.slice(from, to) : []));

/** What the title pages at the beginning of a book say; null when there are none. */
export function readTitlePages(book: readonly ManuscriptBlock[]): FrontMatter | null {
  const [set] = titleSets(book);
  return set ? valuesIn(findLines(blocksOf(book, set))) : null;
}

export function valuesIn(found: ReadonlyMap<LineName, ManuscriptBlock>): FrontMatter {
  const text = (name: LineName) => (found.has(name) ? textOf(found.get(name)!) : '');
  // Their fields have one line each.
  const line = (name: LineName) => text(name).replace(/\s*\n\s*/g, ' ');
  // The Enter key in a long title leaves the whole one on the other pages.
  const isDivided = line('halfTitle') === line('imprintTitle') && line('halfTitle').startsWith(`${line('title')} `);
  return {
    title: isDivided ? line('halfTitle') : line('title') || line('halfTitle') || line('imprintTitle'),
    subtitle: line('subtitle'),
    author: line('author'),
    year: /\d+/.exec(text('copyright'))?.[0] ?? '',
    publisher: line('publisher'),
    isbn: line('isbn').replace(table.isbn.start, '').trim(),
    disclaimer: text('disclaimer'),
    dedication: line('dedication').replace(/^„(.*)“$/, '$1'),
  };
}

/** Whether the stored blocks are this book, line for line. */
export function isStoredWhole(stored: readonly ManuscriptBlock[], book: readonly ManuscriptBlock[]): boolean {
  return stored.length === book.length && book.every((block, index) => runsText(block.runs) === runsText(stored[index]!.runs));
}
