import { headingText } from '../../lib/text';
import type { PageFacts } from '../../typesetting/published';
import type { PreviewPage } from '../published';
import { isBlankPage, isChapter, isPageBreak, isSecondLine, matterOf, needsRightPage, type PageRules } from './page-start';
import { pageMaker } from './pages';
import type { Piece, Typesetter } from './typesetter';

/** Where a page begins and which block its beginning depended on last, by their place in the manuscript. */
export interface PageOrigin {
  block: number;
  last: number;
}

export interface PagesSoFar {
  count: number;
  matter: PageFacts['matter'];
  chapterTitle: string;
  mainTextStarted: boolean;
  /** The place of the first block behind the title pages that she has set by hand. */
  titlePagesEnd: number;
  /** The author's page breaks and blank pages right before the next page. */
  breaks: readonly HTMLElement[];
}

export interface MadePage {
  page: PreviewPage;
  /** What has yet to be put on it. */
  content: readonly Piece[];
  origin: PageOrigin | null;
}

/** Makes one page after another, with the blank ones that bring a chapter or the main text to the right-hand side. */
export function* paginate(
  typesetter: Typesetter,
  rules: PageRules,
  typography: string,
  { count, matter, chapterTitle, mainTextStarted, titlePagesEnd, breaks }: PagesSoFar,
): Generator<MadePage> {
  let lastSeen: HTMLElement | undefined;
  const makePage = pageMaker(typography);
  const page = (facts: Partial<PageFacts>) =>
    makePage(++count, { matter, chapterTitle, chapterStart: false, mainTextStart: false, intentionalBlank: false, ...facts });

  /** The block that decided whether the page begins with empty lines. */
  let decisive = 0;
  const next = () => {
    // With two breaks in a row she has asked for an empty page. Its line stands behind the second.
    const isAskedFor = breaks.length > 1 && breaks.slice(-2).every(isPageBreak);
    decisive = typesetter.skipEmptyLines(breaks.length > 0 || !count, isAskedFor);
    return typesetter.first;
  };
  for (let block = next(); block || !count; block = next()) {
    breaks = block && (isPageBreak(block) || isBlankPage(block)) ? [...breaks, block] : [];
    if (block && isPageBreak(block)) {
      typesetter.skip();
      continue;
    }
    if (block && isBlankPage(block)) {
      typesetter.skip();
      const blank = page({ intentionalBlank: true });
      blank.classList.add('intentional-blank-paper');
      yield { page: blank, content: [], origin: null };
      continue;
    }
    const isRest = typesetter.isRest;
    const mainTextStart = !mainTextStarted && !!block && matterOf(block) === 'main';
    if (block && !isRest && count % 2 && needsRightPage(block, mainTextStart, rules)) {
      yield { page: page({ intentionalBlank: true }), content: [], origin: null };
    }

    const origin = isRest ? null : originOf(block, lastSeen, decisive);
    const { content, seen } = typesetter.takePage();
    lastSeen = seen;
    const chapters = content.filter(
      (piece, index): piece is HTMLElement => piece instanceof HTMLElement && isChapter(piece) && !(isRest && index === 0),
    );
    const chapter = chapters.at(-1);
    if (chapter) chapterTitle = headingText(chapter);
    if (block) matter = matterOf(block);
    // The last chapter must not be named over the acknowledgements.
    if (matter === 'back') chapterTitle = '';
    mainTextStarted ||= mainTextStart;
    const isTitlePage = matter === 'main' && Number(block?.dataset.tk2DocIndex) < titlePagesEnd;
    const made = page({ chapterStart: !!chapter, mainTextStart, isTitlePage });
    const part = block?.dataset.v48Kind;
    if (part) made.dataset.bookPart = part;
    if (chapter && isSecondLine(chapter)) {
      const first = chapters.findLastIndex(heading => !isSecondLine(heading));
      made.dataset.chapterLines = chapters.slice(Math.max(0, first)).map(headingText).join(' ');
    }
    yield { page: made, content, origin };
  }
}

function originOf(block: HTMLElement | undefined, last: HTMLElement | undefined, decisive: number): PageOrigin | null {
  const index = block?.dataset.tk2DocIndex;
  const lastIndex = last ? last.dataset.tk2DocIndex : index;
  return index && lastIndex ? { block: Number(index), last: Math.max(Number(lastIndex), decisive) } : null;
}
