import { textInLines } from '../lines/verses';
import { isNumbered } from '../sections/second-lines';
import { type FrontBlock, type FrontPage, frontElement, frontPages } from './front-pages';

/** More blocks than title pages and contents have: no caller needs to read further. */
export const longestFront = 400;

/** A block that may stand on one of them. */
export interface FrontLine {
  readonly kind: FrontBlock;
  /** With a line feed for each line break. */
  readonly text: string;
  /** Whether the document says that this is its title. */
  readonly isTitle?: boolean;
  readonly beginsPage?: boolean;
  readonly level?: number;
}

/** The same for a top-level element of the manuscript's HTML. */
export function frontLineOf(element: Element): FrontLine {
  const kind = frontElement(element);
  return {
    kind,
    text: kind === 'break' ? '' : textInLines(element.innerHTML.replaceAll('</li>', '<br>')),
    isTitle: element.hasAttribute('data-tk-title-line'),
    beginsPage: element.getAttribute('data-tk-page-break-before') === '1',
    level: Number(element.tagName[1]),
  };
}

/** Whether a line of a text begins with the book's title, also one broken in several lines or behind the author's name and a colon. */
function saysTitle(text: string, bookTitle: string): boolean {
  const letters = bookTitle.match(/[\p{L}\p{N}]/gu);
  const title = `(?:^|[:–—|])[^\\p{L}\\p{N}]*${letters?.join('[^\\p{L}\\p{N}]*')}(?![\\p{L}\\p{N}])`;
  return !!letters && new RegExp(title, 'imu').test(text);
}

/** A list of persons, by its title. Only in front of a story or a play. */
export const listOfPersons = /^(?:die )?(?:(?:handelnden?|auftretenden?) )?(?:personen|figuren|dramatis personae)(?:verzeichnis)?:?$/im;
const imprint = /©|\bISBN\b|\bImpressum\b|\bCopyright\b|\bAlle Rechte\b/;

/** In letters. */
const lineLength = 50;
/** A prologue has more lines than mottos or a warning, a poem called like the book more than its title page; persons and imprint may fill a page. */
const mostLines = 12;
const mostOnTitlePage = 6;
const fullPage = 30;
/** More short pages in a row are poems, or those of a picture book. */
const mostPages = 8;

export interface Page {
  /** `title` says how the book is called, a `motto` has sentences, `names` stands for all else: "Für Paul", a map, an empty page. */
  readonly kind: FrontPage['kind'] | 'imprint' | 'names' | 'motto' | 'text';
  readonly from: number;
  readonly to: number;
}

const hasSentences = (text: string) => /[.,;!…]\s*$/m.test(text);

/** In lines. */
const heightOf = (page: readonly FrontLine[]) =>
  page.flatMap(({ text }) => text.trim().split('\n')).reduce((sum, line) => sum + Math.ceil(line.length / lineLength), 0);

/** `isBegun` says that the first chapter stands right below, without a page break. */
function kindOfPage(page: readonly FrontLine[], isFirst: boolean, isBegun: boolean, bookTitle: string): Page['kind'] {
  const text = page.map(({ text }) => text.trim()).join('\n');
  const isText = hasSentences(text);
  const isImprint = imprint.test(text);
  const hasHeading = page.some(({ kind }) => kind === 'heading');
  // The title stands below its author's name, or a subtitle below the title.
  const [, ...below] = page.filter(({ text }) => text.trim());
  const hasTitle = page.some(({ isTitle }) => isTitle) || (isFirst && below.some(({ kind }) => kind === 'heading'));
  const isNamed = !isText && (hasTitle || saysTitle(text, bookTitle));
  const most = isImprint || listOfPersons.test(text) ? fullPage : hasHeading ? mostOnTitlePage : mostLines;
  if (heightOf(page) > most || (hasHeading && !isNamed)) return 'text';
  if (isImprint) return 'imprint';
  if (isNamed) return 'title';
  if (!isText) return 'names';
  return isBegun ? 'text' : 'motto';
}

/** The pages up to the first one with text, that included. */
function pagesBefore(book: readonly FrontLine[], from: number, bookTitle: string): Page[] {
  /**
   * In doubt a heading is a chapter, which contents must not miss. Besides the title only a subtitle stands on a title page, with author and
   * publisher below it at most, up to a page break or a chapter of a higher level. Recipes and poems have more lines, albums pictures, parts numbers.
   */
  const isChapter = ({ kind, text, isTitle, level }: FrontLine, place: number) => {
    if (kind !== 'heading' || isTitle || saysTitle(text, bookTitle)) return false;
    const end = book.findIndex((line, index) => index > place && (line.kind === 'break' || line.beginsPage || line.level! < level!));
    const below = book.slice(place + 1, end < 0 ? undefined : end).filter(line => line.kind !== 'heading');
    return isNumbered(text) || heightOf(below) > 2 || below.some(line => line.kind === 'picture' || hasSentences(line.text));
  };
  const chapter = book.find(isChapter);
  const pages: Page[] = [];
  for (let index = from; index < book.length && pages.at(-1)?.kind !== 'text'; index++) {
    const next = book[index + 1];
    const isEnd = book[index]!.kind === 'break' || !next || next.beginsPage;
    if (!isEnd && next !== chapter) continue;
    const kind = book[from] === chapter ? 'text' : kindOfPage(book.slice(from, index + 1), !from, !isEnd, bookTitle);
    pages.push({ kind, from, to: index + 1 });
    from = index + 1;
  }
  return pages;
}

/** The pages at the beginning of a book that are not its text: those that the studio has inserted, and behind them those set by hand. */
export function titlePages(book: readonly FrontLine[], bookTitle = ''): Page[] {
  const inserted = frontPages(book, ({ kind }) => kind);
  const pages = pagesBefore(book, inserted.at(-1)?.to ?? 0, bookTitle);
  const last = pages.at(-1);
  const text = last?.kind === 'text' && pages.length <= mostPages ? book.slice(last.from, last.to) : null;
  // Without chapters and with no more than a page of text, sentences are the first poem, letter or day.
  const hasMottos = text && (heightOf(text) > fullPage || book.slice(last!.from).some(({ kind }) => kind === 'heading'));
  // Short pages alone are the text, before which only title and imprint stand.
  const firstShort = pages.findIndex(({ kind, from }) => (kind === 'motto' && !hasMottos) || (kind === 'names' && !text && from > 0));
  return [...inserted, ...pages.slice(0, firstShort)];
}
