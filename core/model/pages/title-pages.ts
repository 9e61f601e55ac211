import { endsSentence } from '../lines/line-ends';
import { textInLines } from '../lines/verses';
import { type FrontBlock, frontElement, frontPages } from './front-pages';

/** More blocks than title pages and contents have. */
export const longestFront = 400;

/** A block as its look on a first page tells what it is. */
export interface FrontLine {
  readonly kind: FrontBlock;
  /** With a line feed for each line break. */
  readonly text: string;
  /** Centred, set to the right or in italics, as titles and mottos are. */
  readonly isApart: boolean;
  /** Whether the document says that this is its title. */
  readonly isTitle?: boolean;
  readonly beginsPage?: boolean;
}

/** The same for a top-level element of the manuscript's HTML. */
export function frontLineOf(element: Element): FrontLine {
  const kind = frontElement(element);
  const isTitle = element.hasAttribute('data-tk-title-line');
  const isItalic = () => Array.from(element.querySelectorAll('em'), ({ textContent }) => textContent).join('') === element.textContent;
  return {
    kind,
    text: kind === 'break' ? '' : textInLines(element.innerHTML),
    isApart: isTitle || isSetApart((element as HTMLElement).style.textAlign) || isItalic(),
    isTitle,
    beginsPage: element.getAttribute('data-tk-page-break-before') === '1',
  };
}

/** Whether running text is never aligned like this. */
export const isSetApart = (align: string | null | undefined) => /^(center|right|end)$/.test(align ?? '');

const imprint = /©|\bISBN\b|\bImpressum\b|\bCopyright\b|\bAlle Rechte\b/;
/** In letters; a page has so many lines at most, one with a heading or without a page break below it fewer. */
const lineLength = 50;
const mostLines = 30;
const mostBelowTitle = 8;
/** More pages in a row are poems, or those of a picture book. */
const mostPages = 8;
/** In letters. A prologue may be in italics, too, but has more. */
const longestParagraph = 250;
const longestMotto = 500;
const mostPlain = 6;
/** Of pages in front of which nothing else tells that they are no poems. */
const mostSure = 5;

/** Whether a text has the book's title in one line or several, alone, with "Roman" behind it or with the author's name before it. */
export function saysTitle(text: string, bookTitle: string): boolean {
  const letters = bookTitle.match(/[\p{L}\p{N}]/gu) ?? [];
  const title = new RegExp(`(?:^|[:–—|])[^\\p{L}\\p{N}]*${letters.join('[^\\p{L}\\p{N}]*')}(?![\\p{L}\\p{N}])(.*)`, 'imu');
  const rest = title.exec(text)?.[1];
  // A motto may begin with the same words.
  return letters.length > 0 && rest !== undefined && !/^\s+(?!(?:von|oder|eine?)\s)\p{Ll}/u.test(rest);
}

/**
 * What a page before the first chapter holds. `title`: the book's title; `names`: lines set apart that are no sentences; `motto`: such with
 * sentences; `few`: a dedication in plain letters; `lines`: a poem or a list of persons; `prologue`: at most a page of text.
 */
type PageKind = 'blank' | 'picture' | 'contents' | 'title' | 'imprint' | 'names' | 'motto' | 'few' | 'lines' | 'prologue' | 'text';

export interface Page {
  readonly kind: PageKind;
  readonly from: number;
  readonly to: number;
}

/** A list of persons, by its title. Only in front of a story or a play. */
export const listOfPersons = /^(?:die )?(?:(?:handelnden?|auftretenden?) )?(?:personen|figuren|dramatis personae)(?:verzeichnis)?:?$/im;

/** `isBegun` says that the first chapter stands right below, without a page break. */
function kindOfPage(page: readonly FrontLine[], isBegun: boolean, bookTitle: string): PageKind {
  const blocks = page.filter(({ kind, text }) => text.trim() || kind === 'picture');
  const lines = blocks.flatMap(({ text }) => text.split('\n').filter(line => line.trim()));
  const text = lines.join('\n');
  if (!lines.length) return blocks.length ? 'picture' : 'blank';
  const hasHeading = blocks.some(({ kind }) => kind === 'heading');
  // A title may be a question, and words in quotation marks are a motto.
  const hasSentences = lines.some(line => /[.,;!…]\s*$/.test(line));
  const isNamed = blocks.some(({ isTitle }) => isTitle) || saysTitle(text, bookTitle);
  const height = lines.reduce((sum, line) => sum + Math.ceil(line.length / lineLength), 0);
  // A poem or a story may be called like the book.
  if (hasHeading && (!isNamed || hasSentences)) return 'text';
  if (height > (hasHeading || isBegun ? mostBelowTitle : mostLines) || (isBegun && hasSentences)) return 'text';
  if (/^(Impressum|©)/.test(text)) return 'imprint';
  if (isNamed && !hasSentences) return 'title';
  if (imprint.test(text)) return 'imprint';
  // Below a motto its author may stand in plain letters.
  const plain = blocks.filter(({ isApart, kind }) => !isApart && kind !== 'picture');
  const isApart = plain.length < 2 && plain[0] !== blocks[0] && !endsSentence(plain[0]?.text);
  if (blocks.some(block => block.text.length > longestParagraph) || (isApart && text.length > longestMotto))
    return isBegun ? 'text' : 'prologue';
  if (isApart) return hasSentences ? 'motto' : 'names';
  return isBegun ? 'text' : hasSentences || lines.length > mostPlain ? 'lines' : 'few';
}

/** The pages up to the first one with text, that included. */
function pagesBefore(book: readonly FrontLine[], from: number, bookTitle: string): Page[] {
  const heading = book.find(({ kind, isTitle }) => kind === 'heading' && !isTitle);
  const chapter = heading && saysTitle(heading.text, bookTitle) ? undefined : heading;
  const pages: Page[] = [];
  for (let index = from; index < book.length && pages.at(-1)?.kind !== 'text'; index++) {
    const next = book[index + 1];
    const isEnd = book[index]!.kind === 'break' || !next || next.beginsPage;
    if (!isEnd && next !== chapter) continue;
    const kind = book[from] === chapter ? 'text' : kindOfPage(book.slice(from, index + 1), !isEnd, bookTitle);
    pages.push({ kind, from, to: index + 1 });
    from = index + 1;
  }
  return pages;
}

export interface TitlePages {
  /** One for each page that may stand before a text. */
  readonly pages: readonly Page[];
  /** Where those end that are surely no text: short pages may be poems, and pictures those of a picture book. */
  readonly sureEnd: number;
}

/** The pages at the beginning of a book that are not its text: those that the studio has inserted, and behind them those set by hand. */
export function titlePages(blocks: readonly FrontLine[], bookTitle = ''): TitlePages {
  const book = blocks.slice(0, longestFront);
  const inserted = frontPages(book, ({ kind }) => kind);
  const start = inserted.at(-1)?.to ?? 0;
  const pages = pagesBefore(book, start, bookTitle);
  const hasChapters = book.some(({ kind, isTitle }) => kind === 'heading' && !isTitle);
  const text = pages.findIndex(({ kind }) => kind === 'text' || (!hasChapters && /^(lines|picture|prologue)$/.test(kind)));
  const front = pages.slice(0, Math.max(0, text));
  const count = (kinds: RegExp) => front.filter(({ kind }) => kinds.test(kind)).length;
  // Where there are more, they are poems, and only title and imprint stand before them.
  const first = pages.findIndex(({ kind }) => kind !== 'blank');
  const kind = pages[first]?.kind;
  const isTitle = /^(title|imprint|names)$/.test(kind ?? '');
  const below = pages.findIndex(({ kind }, index) => index > first && !/^(title|imprint|blank)$/.test(kind));
  const title = isTitle ? pages.slice(0, below < 0 ? -1 : below) : [];
  const own = front.length && count(/^(?!blank|picture)/) <= mostPages ? front : title;
  const lines = front.findIndex(({ kind }) => /^(lines|prologue)$/.test(kind));
  const isPoem = front[lines]?.kind === 'lines' && !listOfPersons.test(firstWords(book.slice(front[lines]!.from)));
  const isSure =
    (hasChapters || /^(text|prologue)$/.test(pages[text]?.kind ?? '')) && !isPoem && count(/^(title|imprint|names|few|motto)$/) <= mostSure;
  const sure = isSure ? own.slice(0, lines < 0 ? undefined : lines) : title;
  return {
    pages: [...inserted.map((page): Page => ({ ...page, kind: page.kind === 'own' ? 'names' : page.kind })), ...own],
    sureEnd: sure.at(-1)?.to ?? start,
  };
}

const firstWords = (book: readonly FrontLine[]) => book.find(({ text }) => text.trim())?.text.trim() ?? '';
