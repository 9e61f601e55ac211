import { endsLikeText } from '../../core/editor/published';
import { frontElement, frontPages, joinLists, kindOfText, secondLines } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { signInText } from '../../lib/list-labels';
import { activeWorkId } from '../../lib/store/key-value';
import { LongText } from '../../lib/store/long-text';
import { headingText, plainTitle } from '../../lib/text';
import { isShort } from '../../lib/verses';
import { alignTabs, keepSceneSigns, markCaptions } from '../../typesetting/published';

/** What belongs to the window and not to the book. */
const marks = '.rep-inline-mark,.spell-inline-mark,.manuscript-comment-mark';
const aids = '.continuous-page-guide,.continuous-page-guides,script,style,iframe,button';

/** Their labels are no text of the book. */
const breaks = '[data-manual-page-break],[data-intentional-blank],[data-book-section-break]';

/**
 * The whole manuscript of the active work, after it was saved: one element for each paragraph, picture and break, lists and quotations
 * whole, and pictures with a caption marked. Rejects with a sentence for the author.
 */
export async function takeManuscript(): Promise<HTMLElement> {
  const book = bookIn(await wholeHtml());
  joinLists(book);
  const blocks = [...book.children] as HTMLElement[];
  markCaptions(blocks);
  alignTabs(blocks);
  keepSceneSigns(blocks);
  return book;
}

function bookIn(html: string | LongText): HTMLElement {
  const book = parseInert(html);
  for (const aid of book.querySelectorAll(aids)) aid.remove();
  for (const mark of book.querySelectorAll(marks)) mark.replaceWith(...mark.childNodes);
  return book;
}

/** Brings everything that was typed into the stored manuscript. Rejects when that is not safely possible. */
async function saveForExport() {
  if (!window.saveLocal || (await window.saveLocal())) return;
  throw new Error(
    'Der aktuelle Manuskriptstand konnte nicht gesichert werden. Export abgebrochen, damit keine veraltete Fassung entsteht.',
  );
}

/** The text of each block, with the numbers and signs of lists. What is no text leaves an empty line. */
function textsIn(parent: Element, depth = 0): string[] {
  return [...parent.children].flatMap(element => {
    if (element.tagName === 'BLOCKQUOTE') return textsIn(element, depth);
    return /^[OU]L$/.test(element.tagName) ? itemsIn(element, depth) : element.matches(breaks) ? '' : textOf(element);
  });
}

function itemsIn(list: Element, depth: number): string[] {
  const start = Number(list.getAttribute('start') ?? 1);
  return [...list.children].flatMap((item, index) => {
    const [first = '', ...more] = textsIn(item, depth + 1);
    return [signInText(depth, list.tagName === 'OL' ? start + index : null) + first, ...more];
  });
}

function textOf(block: Element): string {
  for (const line of block.querySelectorAll('br')) line.replaceWith('\n');
  const text = block.textContent ?? '';
  // A line break that only holds an empty line open.
  return /[^\n]/.test(text) ? text : text.slice(1);
}

/**
 * The whole book as it stands this moment. A sheet that holds all of it is read without a save, so that an author whose store refuses
 * can still carry the text away. The HTML comes element by element, for with its pictures it may be too long for one text.
 */
export async function takeTexts(withHtml = false): Promise<{ text: string; html: string[] }> {
  const editor = window.TintenkateSession?.mayCapture() ? window.EditorBridge?.getEditor() : null;
  const isWhole = editor && !window.TintenkateChapterMode?.isActive();
  if (!isWhole) await saveForExport();
  const book = bookIn(isWhole ? new LongText(editor.getBlocks()) : (window.ManuscriptCore?.toLongText() ?? ''));
  if (!isWhole) joinLists(book);
  const html = withHtml ? [...book.children].map(({ outerHTML }) => outerHTML) : [];
  return { text: textsIn(book).join('\n\n'), html };
}

async function wholeHtml(): Promise<string | LongText> {
  await saveForExport();
  const model = window.ManuscriptCore?.getState();
  const isOpen = model?.workId === activeWorkId() && model.blocks.length > 0;
  if (isOpen) return window.ManuscriptCore!.toLongText();
  const html = window.serializePages?.().join('\n') ?? '';
  if (!html.trim()) throw new Error('Kein Manuskripttext zum Exportieren gefunden.');
  return html;
}

export interface ExportChapter {
  title: string;
  /** One of the title pages before the text, which stand in no table of contents. */
  isTitlePage?: boolean;
  /** In the order of the book, its heading first. */
  elements: Element[];
}

const isHeading = (element: Element) => /^H[123]$/.test(element.tagName);
const isTitleLine = (element: Element) => element.hasAttribute('data-tk-title-line');
const startsPage = (element?: Element) => element?.getAttribute('data-tk-page-break-before') === '1';

/**
 * Cuts the book at its headings of the first three levels; two that are one title stay together. Each title page before them is a part of
 * its own; what else comes before the first one is a chapter, too, and the whole book when there is no other.
 */
export function chaptersOf(book: Element, bookTitle: string): ExportChapter[] {
  const elements = [...book.children];
  const second = secondHeadings(elements);
  const titlePages = frontPages(elements, frontElement).map(({ from, to }) => elements.slice(from, to));
  titlePages.push(...typedTitlePages(elements.slice(titlePages.flat().length), bookTitle, second));
  const chapters: ExportChapter[] = [];
  for (const element of elements.slice(titlePages.flat().length)) {
    const last = chapters.at(-1);
    if (isHeading(element)) {
      const title = plainTitle(headingText(element));
      if (last && second.has(element)) {
        const sign = /^(\d+|[IVXL]+)$/.test(last.title) ? '.' : /[.:!?…]$/.test(last.title) ? '' : ':';
        last.title = last.elements.some(isHeading) ? `${last.title}${sign} ${title}` : title;
        last.elements.push(element);
      } else chapters.push({ title: title || `Kapitel ${chapters.length + 1}`, elements: [element] });
    } else if (last) {
      last.elements.push(element);
    } else if (hasContent(element)) {
      chapters.push({ title: 'Auftakt / Prolog', elements: [element] });
    }
  }
  // A title whose words were deleted with all its text would be an empty page.
  const written = chapters.filter(({ elements }) => elements.some(hasContent));
  // Readers refuse a book whose contents lead nowhere.
  if (!written.length) written.push({ title: bookTitle, elements: [] });
  if (written.length === 1 && !written[0]!.elements.some(isHeading)) written[0]!.title = bookTitle;
  const titleOf = (page: Element[]) => headingText(page.find(hasContent)!) || 'Titelei';
  const front = titlePages.filter(page => page.some(hasContent));
  return [...front.map(page => ({ title: titleOf(page), isTitlePage: true, elements: page })), ...written];
}

function secondHeadings(elements: readonly Element[]): Set<Element> {
  const headingOf = (element: Element) =>
    isHeading(element) ? { level: Number(element.tagName[1]), text: headingText(element), isTitleLine: isTitleLine(element) } : null;
  const found = secondLines(elements, headingOf, element => {
    const kind = frontElement(element);
    return kind === 'blank' || kind === 'break' ? kind : kindOfText(element.textContent);
  });
  return new Set([...found].filter(heading => !startsPage(heading)));
}

const lettersInLine = 50;
const linesOnPage = 30;
const linesBelowTitle = 8;
const mostTitlePages = 8;
const linesOfMotto = 6;
const imprint = /©|\bISBN\b|\bImpressum\b|\bCopyright\b|\bAlle Rechte\b/;
/** As lines of title pages are, and those of poems seldom. */
const isSetApart = (element: Element) =>
  isTitleLine(element) || /text-align:\s*(center|right)/.test(element.getAttribute('style') ?? '') || imprint.test(element.textContent!);

/** Title, author and the like, which need no page break before the first chapter: its heading begins a page anyway. */
function isTitleLines(page: readonly Element[]): boolean {
  const lines = page.flatMap(linesOf);
  const isLine = (line: string) => line.length <= lettersInLine && !endsLikeText(line);
  return lines.length > 0 && lines.length <= linesBelowTitle && page.some(isSetApart) && lines.every(isLine);
}

/** The pages that the author herself has put before the first chapter: short ones, each with a page break behind it. */
function typedTitlePages(elements: readonly Element[], bookTitle: string, second: ReadonlySet<Element>): Element[][] {
  const pages: Element[][] = [[]];
  const firstHeading = elements.findIndex(element => isHeading(element) && !isTitleLine(element));
  // The author's name may stand above a title that is a heading.
  const isTitle = firstHeading >= 0 && (second.has(elements[firstHeading]!) || saysTitle([elements[firstHeading]!], bookTitle));
  const firstChapter = isTitle ? -1 : firstHeading;
  for (const [index, element] of elements.entries()) {
    pages.at(-1)!.push(element);
    const beginsText = index + 1 === firstChapter && isTitleLines(pages.at(-1)!);
    if (frontElement(element) === 'break' || startsPage(elements[index + 1]) || beginsText) pages.push([]);
  }
  const hasChapters = elements.some(isHeading);
  const isText = (page: Element[], index: number) => {
    const heading = page.find(isHeading);
    if (heading && !saysTitle([heading], bookTitle)) return true;
    const lines = page.flatMap(linesOf).reduce((sum, line) => sum + Math.ceil(line.length / lettersInLine), 0);
    // A poem or a story may be called like the book.
    if (heading && page.some(element => !isHeading(element) && linesOf(element).some(line => /[,;.]\s*$/.test(line)))) return true;
    if (lines > (heading ? linesBelowTitle : linesOnPage)) return true;
    // The first of many poems.
    if (!hasChapters && lines > linesOfMotto && !page.some(isSetApart)) return true;
    // A picture book has no chapters.
    const isPicture = page.some(element => frontElement(element) === 'picture') && !saysTitle(page, bookTitle);
    return isPicture && !pages.slice(index).flat().some(isHeading);
  };
  let text = pages.findIndex(isText);
  // Before the first long poem there may be short or centred ones.
  if (!hasChapters && text > 0 && isPoetry(pages[text]!)) while (text && isPoem(pages[text - 1]!, bookTitle)) text--;
  const titlePages = pages.slice(0, text);
  if (text >= 0 && titlePages.filter(page => page.some(hasContent)).length <= mostTitlePages) return titlePages;
  // Poems may have a page each. Only the title stands before them.
  const poems = pages.findIndex(page => page.some(hasContent) && !saysTitle(page, bookTitle));
  return pages.slice(0, Math.max(0, poems));
}

/** Whether nearly all of a text stands in short lines. */
export function isPoetry(elements: readonly Element[]): boolean {
  const letters = (lines: readonly string[]) => lines.join('').length;
  const lines = elements.flatMap(linesOf);
  return 4 * letters(lines.filter(line => !isShort(line))) < letters(lines);
}

/** Unlike the lines of a title page, verses have commas and full stops. */
function isPoem(page: readonly Element[], bookTitle: string): boolean {
  const lines = page.flatMap(linesOf);
  return (
    lines.length > 2 &&
    lines.some(line => /[,;.!?…]\s*$/.test(line)) &&
    !lines.some(line => imprint.test(line)) &&
    !saysTitle(page, bookTitle)
  );
}

const linesOf = (element: Element) => {
  const text = element.matches(breaks) ? '' : textOf(element.cloneNode(true) as Element);
  return text.split('\n').filter(line => line.trim());
};

/** Whether a page has the book's title in one line or several, alone, with "Roman" behind it or with the author's name before it. */
export function saysTitle(page: readonly Element[], bookTitle: string): boolean {
  // An imported document says itself what its title is. The work may have the name of the file.
  if (page.some(isTitleLine)) return true;
  const letters = bookTitle.match(/[\p{L}\p{N}]/gu) ?? [];
  const title = new RegExp(`(?:^|[:–—|])[^\\p{L}\\p{N}]*${letters.join('[^\\p{L}\\p{N}]*')}(?![\\p{L}\\p{N}])(.*)`, 'imu');
  const rest = title.exec(page.flatMap(linesOf).join('\n'))?.[1];
  // A motto may begin with the same words.
  return letters.length > 0 && rest !== undefined && !/^\s+(?!(?:von|oder|eine?)\s)\p{Ll}/u.test(rest);
}

/** Breaks and empty lines hold nothing. */
const hasContent = (element: Element) =>
  !element.matches(breaks) && (!!element.textContent?.trim() || element.matches('img,hr') || !!element.querySelector('img'));

/** For after an export's waits: throws when another work has been opened, whose parts would get into the file. */
export function requireOpenWork(workId: string) {
  if (activeWorkId() !== workId) throw new Error('Während des Exports wurde ein anderes Werk geöffnet. Es wurde keine Datei geschrieben.');
}

/** The title as a file name that every system takes. */
export function exportName(title: string, fallback: string, suffix: string): string {
  const stem = title
    .normalize('NFC')
    .replace(/[^A-Za-z0-9äöüÄÖÜß _-]/g, '_')
    .replace(/^ +| +$/g, '')
    .replace(/ +/g, '_');
  return (stem || fallback) + suffix;
}
