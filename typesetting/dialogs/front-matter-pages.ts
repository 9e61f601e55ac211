import { frontBlock, frontPages, isImprint, type ManuscriptBlock, runsText } from '../../core/model/published';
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
  /** A blank page brings the title page to the right-hand side. */
  blankPage?: boolean;
}

/** Stands on the title page of an author who has given no name. */
export const unnamedAuthor = 'Autor';

/** What the title pages are written in on the sheet. */
export const sheetTones = {
  halfTitle: '#4a3b2c',
  name: '#3e2f23',
  subtitle: '#665544',
  publisher: '#776655',
  imprint: '#554433',
  dedication: '#443322',
} as const;

interface LineStyle {
  /** Millimetres above the line. */
  gap: number;
  /** Points. */
  size: number;
  color: string;
  align?: 'left' | 'center';
  strong?: boolean;
  italic?: boolean;
}

/** One paragraph; nothing for an empty text. */
function titeleiLine(text: string, { gap, size, color, align = 'center', strong, italic }: LineStyle): string {
  if (!text) return '';
  let inner = escapeXml(text).replace(/\r?\n/g, '<br>');
  if (italic) inner = `<em>${inner}</em>`;
  if (strong) inner = `<strong>${inner}</strong>`;
  const start = `<p data-tk-frontmatter-gap-mm="${gap}" style="margin-top:${gap}mm;text-align:${align};line-height:1.5">`;
  return `${start}<span style="font-size:${size}pt;color:${color}">${inner}</span></p>`;
}

const pageBreak = '<div data-manual-page-break="1" class="manual-page-break"><br></div>';
const blank = '<div data-intentional-blank="1" class="intentional-blank-page"></div>';
const imprint = { align: 'left', size: 9, color: sheetTones.imprint } as const;

/** Half title, title page, imprint and perhaps a dedication as HTML of the manuscript, each ended by a page break. */
export function frontMatterHtml({
  title,
  subtitle,
  author,
  year,
  publisher,
  isbn,
  disclaimer,
  dedication,
  blankPage,
}: FrontMatter): string {
  return [
    titeleiLine(title, { gap: 40, size: 17, color: sheetTones.halfTitle }),
    pageBreak,
    blankPage && blank,
    titeleiLine(title, { gap: 25, size: 24, color: sheetTones.name, strong: true }),
    titeleiLine(subtitle, { gap: 8, size: 12, color: sheetTones.subtitle, italic: true }),
    titeleiLine(author, { gap: 17, size: 14, color: sheetTones.name, strong: true }),
    titeleiLine(publisher, { gap: 25, size: 11, color: sheetTones.publisher }),
    pageBreak,
    titeleiLine('Impressum', { ...imprint, gap: 30, size: 12, strong: true }),
    titeleiLine(title, { ...imprint, gap: 8, strong: true }),
    titeleiLine(`© ${year} ${author}`, { ...imprint, gap: 2 }),
    titeleiLine(`Verlag / Veröffentlichung: ${publisher}`, { ...imprint, gap: 2 }),
    titeleiLine(isbn && `ISBN: ${isbn}`, { ...imprint, gap: 2 }),
    titeleiLine(disclaimer, { ...imprint, gap: 6 }),
    pageBreak,
    dedication && titeleiLine(`„${dedication}“`, { gap: 45, size: 12, color: sheetTones.dedication, italic: true }) + pageBreak,
  ]
    .filter(Boolean)
    .join('');
}

/** What the title pages at the beginning of a book say; null when there are none. */
export function readTitlePages(blocks: readonly ManuscriptBlock[]): FrontMatter | null {
  const pages = frontPages(blocks, frontBlock).filter(({ kind }) => kind === 'title');
  if (!pages.length) return null;
  const lines = pages.map(({ from, to }) =>
    blocks.slice(from, to).flatMap(({ frontMatterGapMm: gap, runs }) => (gap === undefined ? [] : [{ gap, text: runsText(runs).trim() }])),
  );
  const isImprintPage = (page: (typeof lines)[number]) => isImprint(page.map(({ text }) => text));
  const imprint = lines.find(isImprintPage) ?? [];
  const titlePage = lines.find(page => page.length > 1 && !isImprintPage(page)) ?? lines[0]!;
  const withGap = (page: typeof imprint, gap: number) => page.slice(1).find(line => line.gap === gap)?.text ?? '';
  const after = (start: string) => imprint.find(({ text }) => text.startsWith(start))?.text.slice(start.length) ?? '';
  return {
    title: titlePage[0]!.text,
    subtitle: withGap(titlePage, 8),
    author: withGap(titlePage, 17),
    year: /^\d+/.exec(after('© '))?.[0] ?? '',
    publisher: withGap(titlePage, 25),
    isbn: after('ISBN: '),
    disclaimer: withGap(imprint, 6),
    dedication: (lines.flat().find(({ gap }) => gap === 45)?.text ?? '').replace(/^„(.*)“$/s, '$1'),
  };
}

/** Whether the author has put a blank page behind the half title. */
export function hasBlankPage(blocks: readonly ManuscriptBlock[]): boolean {
  const [, second] = frontPages(blocks, frontBlock).filter(({ kind }) => kind === 'title');
  return blocks.slice(0, second?.from).some(({ type }) => type === 'blank-page') && !!second;
}

/** Whether the stored blocks are new pages with this title, followed by the whole earlier book word for word. */
export function isStoredWhole(stored: readonly ManuscriptBlock[], before: readonly ManuscriptBlock[], title: string): boolean {
  const added = stored.length - before.length;
  const texts = stored.map(block => runsText(block.runs));
  return (
    added >= 3 &&
    before.every((block, index) => runsText(block.runs) === texts[added + index]) &&
    texts.slice(0, added).join(' ').includes(title)
  );
}
