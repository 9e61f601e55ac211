import { frontLineOf, longestFront, titlePages } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { matterOf } from './page-start';
import { inFront, type SourceBlock } from './source';

const elementOf = (block: SourceBlock) => ('html' in block ? (parseInert(block.html()).firstElementChild as HTMLElement) : block);
const placeOf = (block: SourceBlock) => Number('html' in block ? block.index : block.dataset.tk2DocIndex);

const isPart = (block: SourceBlock, kinds: RegExp) => block instanceof HTMLElement && kinds.test(block.dataset.v48Kind ?? '');

/**
 * Where the title pages, mottos and maps end that the author has set by hand in front of the text: the place of the next block in the
 * manuscript, 0 without any. The contents, and what stands with them before the text, follow her pages as they follow the studio's own: the
 * main text begins behind both.
 */
export function placeContents(blocks: SourceBlock[], bookTitle: string): number {
  const start = blocks.findIndex(block => matterOf(elementOf(block)) === 'main');
  const text = blocks.slice(Math.max(0, start)).slice(0, longestFront);
  const length = titlePages(text.map(elementOf).map(frontLineOf), bookTitle).at(-1)?.to;
  if (!length) return 0;
  const end = placeOf(text[length]!);
  const parts = blocks.slice(0, start);
  const contents = parts.find(part => isPart(part, /^toc$/));
  if (!contents || !parts.every(part => isPart(part, /^(imprint|dedication|toc)$/))) return end;
  const front = text.slice(0, length);
  blocks.splice(0, start + length, ...front.map(inFront), ...parts);
  // The title of an imported document is a heading, too.
  for (const page of front.map(elementOf)) {
    elementOf(contents).querySelector(`[data-v48-toc-index="${page.dataset.v48TocHeading}"]`)?.closest('p')?.remove();
  }
  return end;
}
