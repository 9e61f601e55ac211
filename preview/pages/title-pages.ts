import { endsLikeText, type FrontLine, isSetApart, longestFront, mainTextStart } from '../../core/editor/published';
import { frontElement } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { isChapter, isTitleLine, matterOf } from './page-start';
import type { SourceBlock } from './source';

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
const lettersOf = (block: SourceBlock) => elementOf(block).textContent!.trim().length;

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
  const isNamed = !!below[0] && listOfPersons.test(elementOf(below[0]).textContent!.trim());
  if (end === chapter || isNamed || below.some(block => lettersOf(block) > longText)) return placeOf(front[end]!);
  // Short pages may be poems as well as persons and abbreviations. Above them only a centred title without sentences is sure.
  const titleEnd = lines.findIndex(({ kind }) => kind === 'break') + 1;
  const title = lines.slice(0, titleEnd).filter(({ text }) => text.trim());
  const isTitle = !from && title.some(({ isApart }) => isApart) && !title.some(({ text }) => endsLikeText(text));
  return isTitle ? placeOf(front[titleEnd]!) : 0;
}
