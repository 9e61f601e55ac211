import { frontLineOf, longestFront, titlePages } from '../../core/model/published';
import { matterOf } from './page-start';
import type { SourceBlock } from './source';

const isPart = ({ dataset }: HTMLElement, kinds: RegExp) => kinds.test(dataset.v48Kind ?? '');

/**
 * Where the title pages, mottos and maps end that the author has set by hand in front of the text: the place of the next block in the
 * manuscript, 0 without any. The contents, and what stands with them before the text, follow her pages as they follow the studio's own: the
 * main text begins behind both.
 */
export function placeContents(blocks: SourceBlock[], bookTitle: string): number {
  const first = blocks.slice(0, longestFront).filter(block => block instanceof HTMLElement);
  const parts = first.filter(block => matterOf(block) === 'front');
  const text = first.slice(parts.length);
  const length = titlePages(text.map(frontLineOf), bookTitle).at(-1)?.to;
  if (!length) return 0;
  const end = Number(text[length]!.dataset.tk2DocIndex);
  const front = text.slice(0, length);
  const contents = parts.find(part => isPart(part, /^toc$/));
  // The title of an imported document is a heading, too.
  for (const { dataset } of front) contents?.querySelector(`[data-v48-toc-index="${dataset.v48TocHeading}"]`)?.closest('p')?.remove();
  // A title page of the studio's own stands before hers, and so does all that goes with it.
  if (!contents || !parts.every(part => isPart(part, /^(imprint|dedication|toc)$/))) return end;
  blocks.splice(0, parts.length + length, ...front, ...parts);
  for (const { dataset } of front) dataset.v48Matter = 'front';
  return end;
}
