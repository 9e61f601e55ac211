import { frontElement, frontPages, joinLists } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { activeWorkId } from '../../lib/store/key-value';
import { headingText, plainTitle } from '../../lib/text';

/** What belongs to the window and not to the book. */
const marks = '.rep-inline-mark,.spell-inline-mark,.manuscript-comment-mark';
const aids = '.continuous-page-guide,.continuous-page-guides,script,style,iframe,button';

/** Their labels are no text of the book. */
const breaks = '[data-manual-page-break],[data-intentional-blank],[data-book-section-break]';

/**
 * The whole manuscript of the active work, after it was saved: one element for each paragraph, picture and break, lists and quotations
 * whole. Rejects with a sentence for the author.
 */
export async function takeManuscript(): Promise<HTMLElement> {
  const book = bookIn(await wholeHtml());
  joinLists(book);
  return book;
}

function bookIn(html: string): HTMLElement {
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
    return [`${'    '.repeat(depth)}${list.tagName === 'OL' ? `${start + index}.` : '•'} ${first}`, ...more];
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
 * can still carry the text away.
 */
export async function takeTexts(): Promise<{ text: string; html: string }> {
  const editor = window.TintenkateSession?.mayCapture() ? window.EditorBridge?.getEditor() : null;
  const isWhole = editor && !window.TintenkateChapterMode?.isActive();
  if (!isWhole) await saveForExport();
  const book = bookIn(isWhole ? editor.getHTML() : (window.ManuscriptCore?.toContinuousHtml() ?? ''));
  if (!isWhole) joinLists(book);
  const html = book.innerHTML;
  return { text: textsIn(book).join('\n\n'), html };
}

async function wholeHtml(): Promise<string> {
  await saveForExport();
  const model = window.ManuscriptCore?.getState();
  const isOpen = model?.workId === activeWorkId() && model.blocks.length > 0;
  const html = isOpen ? window.ManuscriptCore!.toContinuousHtml() : (window.serializePages?.().join('\n') ?? '');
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

/**
 * Cuts the book at its headings of the first three levels. Each title page before them is a part of its own; what else comes before the
 * first one is a chapter, too.
 */
export function chaptersOf(book: Element): ExportChapter[] {
  const elements = [...book.children];
  const pages = frontPages(elements, frontElement);
  const titlePages = pages.map(({ from, to }) => elements.slice(from, to)).filter(page => page.some(hasContent));
  const chapters: ExportChapter[] = [];
  for (const element of elements.slice(pages.at(-1)?.to ?? 0)) {
    if (/^H[123]$/.test(element.tagName)) {
      const title = plainTitle(headingText(element)) || `Kapitel ${chapters.length + 1}`;
      chapters.push({ title, elements: [element] });
    } else if (chapters.length) {
      chapters.at(-1)!.elements.push(element);
    } else if (hasContent(element)) {
      chapters.push({ title: 'Auftakt / Prolog', elements: [element] });
    }
  }
  const titleOf = (page: Element[]) => headingText(page.find(hasContent)!) || 'Titelei';
  return [...titlePages.map(page => ({ title: titleOf(page), isTitlePage: true, elements: page })), ...chapters];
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
