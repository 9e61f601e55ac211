import { frontBlock, frontPages, type ManuscriptBlock, runsText } from '../../core/model/published';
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

type PageName = 'half title' | 'title' | 'imprint' | 'dedication';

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
}

const imprint = { page: 'imprint', align: 'left', size: 9, color: sheetTones.imprint } as const;

/** A line that says one field of the form and nothing else. */
const only = <Name extends keyof FrontMatter>(name: Name) => ({ text: (matter: FrontMatter) => matter[name], fields: [name] });

/** All lines that the form writes, in their order. */
const table = {
  halfTitle: { page: 'half title', gap: 40, size: 17, color: sheetTones.halfTitle, ...only('title') },
  title: { page: 'title', gap: 25, size: 24, color: sheetTones.name, strong: true, ...only('title') },
  subtitle: { page: 'title', gap: 8, size: 12, color: sheetTones.subtitle, italic: true, ...only('subtitle') },
  author: { page: 'title', gap: 17, size: 14, color: sheetTones.name, strong: true, ...only('author') },
  publisher: { page: 'title', gap: 25, size: 11, color: sheetTones.publisher, ...only('publisher') },
  imprint: { ...imprint, gap: 30, size: 12, strong: true, text: () => 'Impressum', fields: [] },
  imprintTitle: { ...imprint, gap: 8, strong: true, ...only('title') },
  copyright: {
    ...imprint,
    gap: 2,
    start: /^(©|Copyright)/i,
    text: ({ year, author }) => `© ${year} ${author}`,
    fields: ['year', 'author'],
  },
  imprintPublisher: {
    ...imprint,
    gap: 2,
    start: /^Verlag/,
    text: ({ publisher }) => `Verlag / Veröffentlichung: ${publisher}`,
    fields: ['publisher'],
  },
  isbn: { ...imprint, gap: 2, start: /^ISBN:?/, text: ({ isbn }) => isbn && `ISBN: ${isbn}`, fields: ['isbn'] },
  disclaimer: { ...imprint, gap: 6, ...only('disclaimer') },
  dedication: {
    page: 'dedication',
    gap: 45,
    size: 12,
    color: sheetTones.dedication,
    italic: true,
    text: ({ dedication }) => dedication && `„${dedication}“`,
    fields: ['dedication'],
  },
} satisfies Record<string, Line>;

export type LineName = keyof typeof table;
export const titleLines: Record<LineName, Line> = table;
export const lineNames = Object.keys(table) as LineName[];
const pageNames: readonly PageName[] = ['half title', 'title', 'imprint', 'dedication'];
const namesOn = (page: PageName) => lineNames.filter(name => titleLines[name].page === page);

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

export const textOf = ({ runs }: ManuscriptBlock) => runsText(runs).trim();

/**
 * Which of these blocks holds which line of the form. Each is known by its distance to the line above, which an empty line has where the
 * author has pressed Enter before it.
 */
export function findLines(blocks: readonly ManuscriptBlock[]): Map<LineName, ManuscriptBlock> {
  const found = new Map<LineName, ManuscriptBlock>();
  let gap: number | undefined;
  let isBehindTitlePage = false;
  for (const block of blocks) {
    if (frontBlock(block) === 'break') {
      isBehindTitlePage ||= found.has('title');
      gap = undefined;
    }
    gap = block.frontMatterGapMm ?? gap;
    const text = textOf(block);
    if (!text) continue;
    const isIt = (name: LineName) => {
      const { gap: own, start } = titleLines[name];
      // On the imprint the title has the distance that a subtitle has on the title page.
      return !found.has(name) && (start ? start.test(text) : own === gap) && !(name === 'subtitle' && isBehindTitlePage);
    };
    const name = lineNames.find(isIt);
    if (name) found.set(name, block);
    gap = undefined;
  }
  findMoved(blocks, found);
  return found;
}

/** Many put their name above the title. The imprint tells which line is which. */
function findMoved(blocks: readonly ManuscriptBlock[], found: Map<LineName, ManuscriptBlock>) {
  const title = textIn(found, 'imprintTitle');
  const author = textIn(found, 'copyright').replace(/^©[\s\d]*/, '');
  // Below it may stand the legal name of somebody who writes under another one.
  const pages = blocks.slice(0, blocks.indexOf(found.get('copyright')!));
  const others = [found.get('halfTitle'), found.get('imprintTitle')];
  for (const [name, words] of Object.entries({ title, author }) as [LineName, string][]) {
    const line = pages.find(block => words && textOf(block).toLowerCase() === words.toLowerCase() && !others.includes(block));
    if (line) found.set(name, line);
    others.push(line);
  }
}

/** Their fields have one line each. */
const textIn = (found: ReadonlyMap<LineName, ManuscriptBlock>, name: LineName) =>
  runsText(found.get(name)?.runs)
    .trim()
    .replace(/\s*\n\s*/g, ' ');

/** 0 for a book that has none. */
export const endOfTitlePages = (book: readonly ManuscriptBlock[]): number =>
  frontPages(book, frontBlock).findLast(({ kind }) => kind === 'title')?.to ?? 0;

/** The title pages at the beginning of a book. An earlier version put new ones before the old, each with a half title of its own. */
export function titleSets(book: readonly ManuscriptBlock[]): ManuscriptBlock[][] {
  const blocks = book.slice(0, endOfTitlePages(book));
  const sets: ManuscriptBlock[][] = [];
  for (const { from, to } of frontPages(blocks, frontBlock)) {
    const page = blocks.slice(from, to);
    const isHalfTitle = page.some(({ frontMatterGapMm }) => frontMatterGapMm === table.halfTitle.gap);
    if (!sets.length || (isHalfTitle && findLines(sets.at(-1)!).has('title'))) sets.push([]);
    sets.at(-1)!.push(...page);
  }
  return sets;
}

/** What the title pages at the beginning of a book say; null when there are none. */
export function readTitlePages(book: readonly ManuscriptBlock[]): FrontMatter | null {
  const [present] = titleSets(book);
  return present ? valuesIn(findLines(present)) : null;
}

export function valuesIn(found: ReadonlyMap<LineName, ManuscriptBlock>): FrontMatter {
  const line = (name: LineName) => textIn(found, name);
  // On the title page it may be divided, or a picture.
  const isOnOthers = line('halfTitle') === line('imprintTitle');
  return {
    title: (isOnOthers && line('halfTitle')) || line('title') || line('halfTitle') || line('imprintTitle'),
    subtitle: line('subtitle'),
    author: line('author'),
    year: /\d+/.exec(line('copyright'))?.[0] ?? '',
    publisher: line('publisher') || line('imprintPublisher').replace(/^[^:]*:\s*/, ''),
    isbn: line('isbn').replace(table.isbn.start, '').trim(),
    disclaimer: runsText(found.get('disclaimer')?.runs).trim(),
    dedication: line('dedication').replace(/^„|“$/g, ''),
  };
}

/** Whether the stored blocks are this book, line for line. */
export function isStoredWhole(stored: readonly ManuscriptBlock[], book: readonly ManuscriptBlock[]): boolean {
  return stored.length === book.length && book.every((block, index) => runsText(block.runs) === runsText(stored[index]!.runs));
}
