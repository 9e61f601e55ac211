import type { BookMatterSettings, BooksetSettings } from '../../typesetting/published';

export type PageRules = Pick<
  BooksetSettings,
  | 'chapterNewPage'
  | 'chapterRightPage'
  | 'avoidWidowsOrphans'
  | 'keepHeadingWithNext'
  | 'keepHeadingMinLines'
  | 'keepChapterHeadingOffBottom'
  | 'keepSceneDividerWithNext'
> &
  Pick<BookMatterSettings, 'mainTextStartsRight'>;

export const isPageBreak = (block: Element) => block.hasAttribute('data-manual-page-break');
export const isBlankPage = (block: Element) => block.hasAttribute('data-intentional-blank');
export const isChapter = (block: Element) => /^H[123]$/.test(block.tagName);
/** Whether a heading is the title or subtitle of an imported document, or a copy of it. */
export const isTitleLine = (block: Element) => block.hasAttribute('data-tk-title-line');
/** Whether a heading goes on with the one right above it, as a chapter's name below its number. The build says so. */
export const isSecondLine = (block: Element) => block.hasAttribute('data-second-line');
export const matterOf = (block: Element) => (block.getAttribute('data-v48-matter') ?? 'main') as 'front' | 'main' | 'back';

/** Whether a block begins a new page although the one before it has room left. */
export function startsPage(block: Element, before: Element, rules: PageRules): boolean {
  return (
    isPageBreak(block) ||
    isBlankPage(block) ||
    block.getAttribute('data-tk-page-break-before') === '1' ||
    block.getAttribute('data-v48-force-page') === '1' ||
    matterOf(block) !== matterOf(before) ||
    (rules.chapterNewPage && isChapter(block) && !isSecondLine(block))
  );
}

/** Whether the author has begun a new page before or with this block, where an empty one may be meant. */
export const isOwnBreak = (block: Element) =>
  isPageBreak(block) || isBlankPage(block) || (block.getAttribute('data-tk-page-break-before') === '1' && !isChapter(block));

/** Whether the page that a block begins has to be a right-hand one. */
export function needsRightPage(block: Element, mainTextStarts: boolean, rules: PageRules): boolean {
  return (mainTextStarts && rules.mainTextStartsRight) || (rules.chapterNewPage && rules.chapterRightPage && isChapter(block));
}

/** How many lines have to follow a block on its page by what it is, whatever stands around it. */
export function linesToFollow(block: Element, rules: PageRules): number {
  if (block.getAttribute('data-tk-keep-next') === '1') return 2;
  if (/^H[1-6]$/.test(block.tagName)) {
    if (rules.keepHeadingMinLines) return 2;
    return rules.keepHeadingWithNext || rules.keepChapterHeadingOffBottom ? 1 : 0;
  }
  return rules.keepSceneDividerWithNext && block.classList.contains('scene-divider') ? 1 : 0;
}

/** Whether a paragraph keeps at least two lines on either side of a page break. */
export function controlsLines(paragraph: Element | null, rules: PageRules): boolean {
  const own = paragraph?.closest('[data-tk-widow-control]')?.getAttribute('data-tk-widow-control');
  if (own === 'on' || own === 'off') return own === 'on';
  return rules.avoidWidowsOrphans && !!paragraph?.closest('p, li, blockquote');
}
