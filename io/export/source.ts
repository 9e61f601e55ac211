import {
  frontElement,
  frontLineOf,
  isEmptyLine,
  joinLists,
  longestFront,
  secondLines,
  signInText,
  titlePages,
} from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { activeWorkId } from '../../lib/store/key-value';
import { LongText } from '../../lib/store/long-text';
import { headingText, plainTitle } from '../../lib/text';
import { alignTabs, keepLinesAboveText, markCaptions } from '../../typesetting/published';
import { requireOpenWork } from '../../works/published';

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
  keepLinesAboveText(blocks);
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
  const workId = activeWorkId();
  if (!window.saveLocal || (await window.saveLocal())) return requireOpenWork(workId);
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
  /** Whether that says how the book is called. */
  saysTitle?: boolean;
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
  const pages = titlePages(elements.slice(0, longestFront).map(frontLineOf), bookTitle);
  const chapters: ExportChapter[] = [];
  for (const element of elements.slice(pages.at(-1)?.to)) {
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
  const front = pages.map(({ kind, from, to }) => ({
    title: bookTitle,
    isTitlePage: true,
    saysTitle: kind === 'title',
    elements: elements.slice(from, to),
  }));
  return [...front.filter(({ elements }) => elements.some(hasContent)), ...written];
}

function secondHeadings(elements: readonly Element[]): Set<Element> {
  const headingOf = (element: Element) =>
    isHeading(element) ? { level: Number(element.tagName[1]), text: headingText(element), isTitleLine: isTitleLine(element) } : null;
  const found = secondLines(elements, headingOf, frontElement);
  return new Set([...found].filter(heading => !startsPage(heading)));
}

/** Whether an item, a quotation or a container has paragraphs and the like in it, and not only words. */
export const holdsBlocks = (element: Element) =>
  [...element.children].some(child => /^(P|H[1-6]|UL|OL|LI|BLOCKQUOTE|PRE|HR|IMG|DIV)$/.test(child.tagName));

const hasContent = (element: Element) => !element.matches(breaks) && !isEmptyLine(element);

/** The title as a file name that every system takes. */
export function exportName(title: string, fallback: string, suffix: string): string {
  const stem = title
    .normalize('NFC')
    .replace(/[^A-Za-z0-9äöüÄÖÜß _-]/g, '_')
    .replace(/^ +| +$/g, '')
    .replace(/ +/g, '_');
  return (stem || fallback) + suffix;
}
