import { el } from '../../lib/ui/dom';
import { type PageFacts, pageHeads, titleAndAuthor } from '../../typesetting/published';
import type { PreviewPage } from '../published';
import type { Piece } from './typesetter';

const stack = () => document.getElementById('pagePreviewStack');

/** The finished pages in order. */
export function previewPages(): PreviewPage[] {
  return [...(stack()?.children ?? [])].filter((page): page is PreviewPage => page.classList.contains('preview-paper'));
}

/** An empty page with the margins of its side, and its text box. */
export function emptyPage(number: number, typography: string): PreviewPage {
  const text = el('div', { class: 'page-editor preview-page-editor', style: typography, lang: 'de' });
  const page = el('article', { class: 'paper preview-paper' }, text) as PreviewPage;
  window.applyBookLayoutPageMarginsV2?.(page, number);
  return page;
}

/** The result builds empty pages. They are copies of a left and a right one, whose styles are read only once. */
export function pageMaker(typography: string): (number: number, facts: PageFacts) => PreviewPage {
  const sides = [emptyPage(2, typography), emptyPage(1, typography)];
  return (number, facts) => {
    const page = sides[number % 2]!.cloneNode(true) as PreviewPage;
    page.setAttribute('data-preview-page', String(number));
    page.setAttribute('data-book-matter', facts.matter);
    if (facts.chapterTitle) page.setAttribute('data-chapter-title', facts.chapterTitle);
    if (facts.chapterStart) page.dataset.chapterStart = '1';
    if (facts.mainTextStart) page.dataset.mainTextStart = '1';
    if (facts.isTitlePage) page.dataset.titlePage = '1';
    if (facts.intentionalBlank) page.dataset.intentionalBlank = '1';
    return page;
  };
}

export function fillPage(page: PreviewPage, content: readonly Piece[]) {
  const text = page.firstElementChild!;
  // One by one: `append` would move them all through a fragment first.
  for (const piece of content) text.appendChild(typeof piece === 'function' ? piece() : piece);
  // What stands last on a page has nothing below it to keep away from.
  for (let last = text.lastElementChild; last; last = last.lastElementChild) (last as HTMLElement).style.marginBottom = '0';
}

const factsOf = ({ dataset }: PreviewPage): PageFacts => ({
  matter: dataset.bookMatter ?? 'main',
  chapterStart: dataset.chapterStart === '1',
  chapterTitle: dataset.chapterTitle ?? '',
  mainTextStart: dataset.mainTextStart === '1',
  isTitlePage: dataset.titlePage === '1',
  intentionalBlank: dataset.intentionalBlank === '1',
});

/** Whether a margin of so many millimetres has room for a head or foot of two lines, below or above the page's number. */
const hasTwoLines = (margin: number, hasNumber: boolean) => margin >= (hasNumber ? 18 : 14);

/** Writes heads, feet and numbers into the pages' margins, and the numbers that the pages show into the contents. */
export function drawHeads() {
  const pages = previewPages();
  const { title, author } = titleAndAuthor();
  const heads = window.loadHeaderFooterSettings?.();
  const layout = window.TintenkateBookLayout?.load();
  const rules = window.TintenkateBookset?.settings;
  const matter = window.TintenkateBookMatter?.load();
  if (!heads || !layout || !rules || !matter) return;
  const drawn = pageHeads(pages.map(factsOf), { heads, layout, rules, matter, title, author });
  const margins = window.getPageMargins?.() ?? { top: 18, bottom: 18 };
  const position = heads.pageNumPosition;
  pages.forEach((page, index) => {
    const { header, footer, number } = drawn[index]!;
    const lines = (edge: 'top' | 'bottom') => (hasTwoLines(margins[edge], number !== null && position.startsWith(edge)) ? '' : 'one-line');
    draw(page, 'book-header', header, lines('top'));
    draw(page, 'book-footer', footer, lines('bottom'));
    draw(page, 'book-page-number', number, position);
  });
  const slots = stack()?.querySelectorAll('[data-v48-toc-index]');
  if (!slots?.length) return;
  const numbers = new Map<string | null, string>();
  for (const heading of stack()!.querySelectorAll('[data-v48-toc-heading]')) {
    const key = heading.getAttribute('data-v48-toc-heading');
    const physical = Number(heading.closest<PreviewPage>('.preview-paper')!.dataset.previewPage);
    if (!numbers.has(key)) numbers.set(key, drawn[physical - 1]!.plainNumber ?? String(physical));
  }
  for (const slot of slots) slot.textContent = numbers.get(slot.getAttribute('data-v48-toc-index')) ?? '';
}

/** What stands in a page's margins follows its text box, the number last, as the styles expect it; null takes it away. */
function draw(page: HTMLElement, name: string, text: string | null, more: string) {
  let element = page.firstElementChild!.nextElementSibling;
  while (element && !element.classList.contains(name)) element = element.nextElementSibling;
  if (text === null) return element?.remove();
  if (!element) {
    element = document.createElement('div');
    if (name === 'book-page-number') page.append(element);
    else page.firstElementChild!.after(element);
  }
  const className = more ? `${name} ${more}` : name;
  if (element.className !== className) element.className = className;
  if (element.textContent !== text) element.textContent = text;
}
