import { endsLikeText, type FrontLine, isSetApart, longestFront, mainTextStart } from '../../core/editor/published';
import { frontElement } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { textInLines } from '../../lib/verses';
import { isChapter, isPageBreak, isTitleLine, matterOf } from './page-start';
import { inFront, type SourceBlock } from './source';

/** Letters of a paragraph that is surely text, and of a page with mottos. A prologue may be in italics, too, but has more. */
const longText = 250;
const longestMotto = 500;
/** More pages with words, or ones that end with a sentence, are poems. */
const mostTitlePages = 5;
const mostMottos = 2;

/** Only in front of a story or a play. */
const listOfPersons = /^(?:die )?(?:(?:handelnden?|auftretenden?) )?(?:personen|figuren|dramatis personae)(?:verzeichnis)?:?$/i;

const elementOf = (block: SourceBlock) => ('html' in block ? (parseInert(block.html()).firstElementChild as HTMLElement) : block);
const placeOf = (block: SourceBlock) => Number('html' in block ? block.index : block.dataset.tk2DocIndex);
const wordsOf = (block: SourceBlock) => elementOf(block).textContent!.trim();
const lettersOf = (block: SourceBlock) => wordsOf(block).length;

/** How many of these pages end with a sentence. Names and years end without a sign. */
function countSentences(lines: readonly FrontLine[]): number {
  const filled = lines.filter(({ kind }) => kind !== 'blank');
  return filled.filter(({ text }, index) => endsLikeText(text) && filled[index + 1]?.kind === 'break').length;
}

/**
 * Where the title pages, mottos and maps end that the author has set by hand in front of the first chapter: the place of the next block in
 * the manuscript. 0 without any, and where poems follow or no chapter, since they may be pages of the book itself.
 */
export function endOfTitlePages(blocks: readonly SourceBlock[]): number {
  const from = blocks.findIndex(block => matterOf(elementOf(block)) === 'main');
  const front = blocks.slice(from, from + longestFront);
  const headings = front.filter(block => block instanceof HTMLElement && isChapter(block));
  // The title of an imported document is a heading, too.
  const first = headings.find(heading => !isTitleLine(elementOf(heading))) ?? headings[0];
  if (from < 0 || !first) return 0;
  const chapter = front.indexOf(first);
  const lines: FrontLine[] = [];
  let letters = 0;
  const read = (block: SourceBlock) => {
    const element = elementOf(block);
    const text = element.textContent!;
    const isTitle = block !== first && isTitleLine(element);
    const kind = isTitle ? 'text' : frontElement(element);
    letters = kind === 'break' ? 0 : letters + text.length;
    const italic = [...element.querySelectorAll('em')].map(({ textContent }) => textContent).join('');
    const isShort = text.length <= longText && letters <= longestMotto;
    const isApart = isShort && (isTitle || text === italic || isSetApart(element.style.textAlign));
    lines.push({ kind, text, isApart });
    return lines.at(-1)!;
  };
  const end = mainTextStart(front, read, mostTitlePages);
  if (!end || countSentences(lines.slice(0, end)) > mostMottos) return 0;
  const below = front.slice(end, chapter).filter(lettersOf);
  const isNamed = !!below[0] && listOfPersons.test(wordsOf(below[0]));
  if (end === chapter || isNamed || below.some(block => lettersOf(block) > longText)) return placeOf(front[end]!);
  // Short pages may be poems as well as persons and abbreviations. Above them only a centred title without sentences is sure.
  const titleEnd = lines.findIndex(({ kind }) => kind === 'break') + 1;
  const title = lines.slice(0, titleEnd).filter(({ text }) => text.trim());
  const isTitle = !from && title.some(({ isApart }) => isApart) && !title.some(({ text }) => endsLikeText(text));
  return isTitle ? placeOf(front[titleEnd]!) : 0;
}

const isPart = (block: SourceBlock, kinds: RegExp) => block instanceof HTMLElement && kinds.test(block.dataset.v48Kind ?? '');
/** How a title or a name ends, and hardly a motto. */
const endOfTitle = /[\p{L}\p{N})?!]$/u;
const endOfVerse = /[,;]$/;

/** Whether the first page with words is a title page for sure: with the book's title or centred lines, and without verses. */
function hasTitle(pages: readonly SourceBlock[], bookTitle: string): boolean {
  const from = pages.findIndex(lettersOf);
  const first = pages[from];
  if (!first || !endOfTitle.test(wordsOf(first))) return false;
  const lines = pages.slice(from).map(elementOf);
  const end = lines.findIndex(isPageBreak);
  const page = end < 0 ? lines : lines.slice(0, end);
  const texts = page.flatMap(line => textInLines(line.innerHTML).split('\n'));
  const isNamed = texts.some(text => text.trim().toLowerCase() === bookTitle.toLowerCase());
  const isCentred = page.some(line => isTitleLine(line) || isSetApart(line.style.textAlign));
  return (isNamed || isCentred) && !texts.some(text => endOfVerse.test(text));
}

/**
 * Has the contents, and what stands with them before the text, follow the title pages that the author has set by hand, as they follow the
 * studio's own: the main text begins behind both. Where her pages may be mottos or poems they stay where they are. Answers `endOfTitlePages`.
 */
export function placeContents(blocks: SourceBlock[], bookTitle: string): number {
  const start = blocks.findIndex(block => !isPart(block, /^(imprint|dedication|toc)$/));
  const parts = blocks.slice(0, start);
  const contents = parts.find(part => isPart(part, /^toc$/));
  if (!contents) return endOfTitlePages(blocks);
  const text = blocks.slice(start);
  const end = endOfTitlePages(text);
  const pages = text.slice(0, end && text.findIndex(block => placeOf(block) === end));
  if (!hasTitle(pages, bookTitle)) return endOfTitlePages(blocks);
  blocks.splice(0, start + pages.length, ...pages.map(inFront), ...parts);
  // The title of an imported document is a heading, too.
  for (const page of pages.map(elementOf)) {
    elementOf(contents).querySelector(`[data-v48-toc-index="${page.dataset.v48TocHeading}"]`)?.closest('p')?.remove();
  }
  return end;
}
