import { frontElement, frontPages } from '../core/model/published';
import { activeWorkId, jsonOr } from '../lib/store/key-value';
import { workKeys } from '../lib/store/stored-keys';
import { headingText } from '../lib/text';
import { el } from '../lib/ui/dom';
import { getWorkTitleAndAuthor } from '../works/published';
import { ownPublisher, readTitlePages, sheetTones, unnamedAuthor } from './dialogs/front-matter-pages';
import type { BookMatterSettings } from './published';
import { loadBookMatter } from './records';

/** Adds the active work's other parts to a copy of its text. */
export function applyBookMatter(source: HTMLElement | null) {
  if (source) addBookMatter(source, loadBookMatter(), titleAndAuthor());
}

/** The author of the parts' own record comes first; the library, the cover and the title pages in the text may know one too. */
export function titleAndAuthor(): { title: string; author: string } {
  const { title, author } = getWorkTitleAndAuthor();
  const onCover = jsonOr<{ author?: unknown }>(workKeys.cover.key(activeWorkId()), {}).author;
  const known = [loadBookMatter().author, author, onCover].filter(each => typeof each === 'string').map(each => each.trim());
  return { title: title.trim() || 'Unbenanntes Werk', author: known.find(Boolean) ?? authorInText() };
}

function authorInText(): string {
  const author = titlePagesInText()?.author ?? '';
  return author === unnamedAuthor ? '' : author;
}

function titlePagesInText() {
  const model = window.ManuscriptCore?.getState();
  return model?.workId === activeWorkId() ? readTitlePages(model.blocks) : null;
}

/** Empty for an author who has named none. */
export function publisherOfBook(): string {
  const publisher = loadBookMatter().publisher.trim() || titlePagesInText()?.publisher || '';
  return publisher === ownPublisher ? '' : publisher;
}

/**
 * Puts title pages, imprint, contents and so on before and after the blocks of a text, each as one section. Title pages that stand in
 * the text itself are front matter, too, and the contents follow them. Headings and contents lines get the same number, so that the
 * page numbers can be written in once the pages stand.
 */
export function addBookMatter(source: HTMLElement, record: BookMatterSettings, { title, author }: { title: string; author: string }) {
  const blocks = [...source.children];
  const mainStart = frontPages(blocks, frontElement).at(-1)?.to ?? 0;
  for (const [index, block] of blocks.entries()) {
    block.setAttribute('data-v48-matter', block.getAttribute('data-v48-matter') ?? (index < mainStart ? 'front' : 'main'));
    if (index < mainStart) printBlack(block);
  }
  const headings = [...source.children].filter(block => /^H[123]$/.test(block.tagName) && block.textContent?.trim());
  headings.forEach((heading, index) => {
    heading.setAttribute('data-v48-toc-heading', String(index));
  });

  const front: HTMLElement[] = [];
  const subtitle = record.subtitle.trim();
  const publisher = record.publisher.trim();
  if (record.halfTitleEnabled) front.push(section('front', 'half-title', el('p', { class: 'v48-title' }, title)));
  if (record.titlePageEnabled) {
    const lines = [
      el('p', { class: 'v48-title' }, title),
      subtitle && el('p', { class: 'v48-subtitle' }, subtitle),
      author && el('p', { class: 'v48-author' }, author),
      publisher && el('p', { class: 'v48-publisher' }, publisher),
    ];
    front.push(section('front', 'title-page', ...lines));
  }
  if (record.imprintEnabled) {
    const standard = `© ${new Date().getFullYear()} ${author || 'Autorin / Autor'}\n\nAlle Rechte vorbehalten.`;
    front.push(section('front', 'imprint', el('h2', {}, 'Impressum'), ...paragraphs(record.imprintText.trim() || standard)));
  }
  if (record.dedicationEnabled && record.dedicationText.trim()) {
    front.push(section('front', 'dedication', ...paragraphs(record.dedicationText)));
  }
  // A contents table that the author keeps in the text itself is enough. Of one that she has deleted, an empty line may be left.
  const hasContents = [...source.querySelectorAll('p[data-tk-toc-role]')].some(line => line.textContent!.trim());
  if (record.tocEnabled && headings.length && !hasContents) {
    const list = el('div', { class: 'v48-toc-list' }, ...headings.map(contentsLine));
    source.insertBefore(section('front', 'toc', el('h2', {}, 'Inhaltsverzeichnis'), list), blocks[mainStart] ?? null);
  }

  const back: HTMLElement[] = [];
  const addBack = (kind: string, enabled: boolean, heading: string, text: string) => {
    if (enabled && text.trim()) back.push(section('back', kind, el('h2', {}, heading), ...paragraphs(text)));
  };
  addBack('acknowledgements', record.acknowledgementsEnabled, 'Danksagung', record.acknowledgementsText);
  addBack('about-author', record.aboutAuthorEnabled, 'Über die Autorin / den Autor', record.aboutAuthorText);
  addBack('other-books', record.otherBooksEnabled, 'Weitere Bücher', record.otherBooksText);

  // Title pages in the text don't begin on the last of the generated ones.
  if (front.length && mainStart) blocks[0]!.setAttribute('data-v48-force-page', '1');
  source.prepend(...front);
  source.append(...back);
}

/** As the browser writes a colour. */
const inRgb = (hex: string) => `rgb(${[1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16)).join(', ')})`;
const tones = new Set(Object.values(sheetTones).map(inRgb));

/** Prints in black what the title pages have in brown on the sheet, but not a colour that the author has chosen. */
export function printBlack(block: Element) {
  for (const part of block.querySelectorAll<HTMLElement>('[style*="color"]')) if (tones.has(part.style.color)) part.style.color = '';
}

function section(matter: 'front' | 'back', kind: string, ...children: (Node | string)[]): HTMLElement {
  return el(
    'section',
    {
      class: `v48-book-matter v48-book-matter-${kind}`,
      'data-v48-matter': matter,
      'data-v48-kind': kind,
      'data-v48-force-page': '1',
      contenteditable: 'false',
    },
    ...children.filter(child => child !== ''),
  );
}

function contentsLine(heading: Element, index: number): HTMLElement {
  return el('p', { class: 'v48-toc-line' }, headingText(heading), el('i', {}), el('b', { 'data-v48-toc-index': index }));
}

/** A blank line begins a new paragraph; single line breaks stay. */
export function paragraphs(text: string): HTMLElement[] {
  return text
    .replaceAll('\r\n', '\n')
    .split(/\n{2,}/)
    .map(part => el('p', {}, ...part.split('\n').flatMap((line, index) => (index ? [el('br'), line] : [line]))));
}
