import { isEmptyLine } from '../../core/model/published';

const isBesideText = (block: Element | null): block is HTMLElement =>
  /^(left|right)$/.test((block as HTMLElement)?.dataset.imageLayout ?? '');

/**
 * Tells the styles what stands around a picture with text beside it. On the writing sheet they ask for themselves, which for all paragraphs
 * of a book would take too long.
 */
export function markAround(block: HTMLElement) {
  const above = block.previousElementSibling;
  if (!above) return;
  if (block.tagName === 'IMG') {
    if (!isBesideText(block)) return;
    above.classList.add(`above-${block.dataset.imageLayout}`);
    // As wide as pictures come: two of them leave no room for text between them.
    above.classList.toggle('above-usual', block.style.width === '45%');
  } else if (above.tagName === 'IMG' && isBesideText(above) && !isEmptyLine(block)) block.classList.add('below-picture');
}

export function areSideBySide(one: HTMLElement, other: HTMLElement): boolean {
  if (one.tagName !== 'IMG' || other.tagName !== 'IMG') return false;
  return Math.abs(one.getBoundingClientRect().top - other.getBoundingClientRect().top) < 1;
}

/** Whether the block below a picture says what it shows, and stands below it and not beside. */
export const isCaptionOf = (block: HTMLElement, picture: HTMLElement) =>
  !!picture.dataset.captioned && block.getBoundingClientRect().bottom > picture.getBoundingClientRect().bottom;

/** Whether a picture is as high as the page allows. */
export const fillsPage = (picture: HTMLElement) =>
  picture.getBoundingClientRect().height >= Number.parseFloat(getComputedStyle(picture).maxHeight) - 1;

/** Makes a row of pictures smaller, so that their caption fits below. Declines when they would lose more than this share of their height. */
export function makeRoom(pictures: readonly HTMLElement[], missing: number, share: number): boolean {
  const height = Math.max(...pictures.map(picture => picture.getBoundingClientRect().height));
  if (missing > height * share) return false;
  for (const picture of pictures) picture.style.maxHeight = `${height - missing}px`;
  return true;
}

/** The space below a picture beside the text may reach over the edge of the page, where it has no use. */
export function keepMarginOnPage(picture: HTMLElement, limit: number) {
  const margin = Number.parseFloat(getComputedStyle(picture).marginBottom);
  if (picture.getBoundingClientRect().bottom + margin > limit) picture.style.marginBottom = '0';
}
