import { el } from '../lib/ui/dom';
import { type PageFacts, pageHeads, titleAndAuthor } from '../typesetting/published';
import type { PreviewPage } from './published';
import type { Piece } from './typesetter';

const stack = () => document.getElementById('pagePreviewStack');

/** The finished pages in order. */
export function previewPages(): PreviewPage[] {
  return [...(stack()?.children ?? [])].filter((page): page is PreviewPage => page.classList.contains('preview-paper'));
}

/** Builds a page with an empty text box. */
export function makePage(number: number, typography: string, facts: PageFacts): PreviewPage {
  const text = el('div', { class: 'page-editor preview-page-editor', style: typography, lang: 'de', 'aria-readonly': 'true' });
  const page = el('article', { class: 'paper preview-paper' }, text) as PreviewPage;
  page.dataset.previewPage = String(number);
  page.dataset.bookMatter = facts.matter;
  if (facts.chapterTitle) page.dataset.chapterTitle = facts.chapterTitle;
  if (facts.chapterStart) page.dataset.chapterStart = '1';
  if (facts.mainTextStart) page.dataset.mainTextStart = '1';
  if (facts.intentionalBlank) page.dataset.intentionalBlank = '1';
  window.applyBookLayoutPageMarginsV2?.(page, number);
  return page;
}

export function fillPage(page: PreviewPage, content: readonly Piece[]) {
  const pieces = content.map(piece => (typeof piece === 'function' ? piece() : piece));
  page.firstElementChild!.append(...pieces);
  // What stands last on a page has nothing below it to keep away from.
  for (let last = pieces.at(-1); last; last = last.lastElementChild as HTMLElement | undefined) last.style.marginBottom = '0';
}

const factsOf = ({ dataset }: PreviewPage): PageFacts => ({
  matter: dataset.bookMatter ?? 'main',
  chapterStart: dataset.chapterStart === '1',
  chapterTitle: dataset.chapterTitle ?? '',
  mainTextStart: dataset.mainTextStart === '1',
  intentionalBlank: dataset.intentionalBlank === '1',
});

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
  const numbers = new Map<string, string>();
  pages.forEach((page, index) => {
    const { header, footer, number, plainNumber } = drawn[index]!;
    draw(page, 'book-header', header);
    draw(page, 'book-footer', footer);
    draw(page, 'book-page-number', number, heads.pageNumPosition);
    for (const heading of page.querySelectorAll('[data-v48-toc-heading]')) {
      const key = heading.getAttribute('data-v48-toc-heading')!;
      if (!numbers.has(key)) numbers.set(key, plainNumber ?? String(index + 1));
    }
  });
  for (const slot of stack()?.querySelectorAll('[data-v48-toc-index]') ?? []) {
    slot.textContent = numbers.get(slot.getAttribute('data-v48-toc-index')!) ?? '';
  }
}

function draw(page: HTMLElement, name: string, text: string | null, position = '') {
  let element = page.querySelector<HTMLElement>(`:scope > .${name}`);
  if (!element) page.append((element = el('div', { class: name })));
  if (position) element.className = `${name} ${position}`;
  element.hidden = text === null;
  if (element.textContent !== (text ?? '')) element.textContent = text;
}
