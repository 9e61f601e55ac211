import { parseInert } from '../../lib/clean-html';
import { whenIdle } from '../../lib/pause';
import type { NodeProgress, PageProgress } from './published';
import { BlockReader, blocksFromHtml, uniqueIds } from './read-blocks';
import { emptyParagraph, type ManuscriptBlock } from './records';

/** How many top-level nodes are read before the window gets its turn. */
const sliceLength = 200;

/** Reads old page HTML; the last block of each page but the last remembers that its page ended there. */
export function blocksFromPages(pages: readonly string[]): ManuscriptBlock[] {
  return joinPages(pages.map(page => blocksFromHtml(page)));
}

/** Puts the blocks of pages behind each other. */
export function joinPages(pages: readonly (readonly ManuscriptBlock[])[]): ManuscriptBlock[] {
  const blocks = pages.flatMap((page, index) =>
    index < pages.length - 1 ? [...page.slice(0, -1), { ...page.at(-1)!, legacyPageEnd: true } as const] : page,
  );
  return blocks.length ? uniqueIds(blocks) : [emptyParagraph()];
}

export async function blocksFromHtmlAsync(html: string, progress?: NodeProgress): Promise<ManuscriptBlock[]> {
  const reader = new BlockReader();
  const nodes = [...parseInert(html).childNodes];
  for (let done = 0; done < nodes.length; ) {
    for (const node of nodes.slice(done, done + sliceLength)) reader.visit(node);
    done = Math.min(nodes.length, done + sliceLength);
    progress?.(done, nodes.length);
    await new Promise<void>(resolve => whenIdle(resolve, 200));
  }
  return uniqueIds(reader.take());
}

export async function blocksFromPagesAsync(pages: readonly string[], progress?: PageProgress): Promise<ManuscriptBlock[]> {
  const read: ManuscriptBlock[][] = [];
  for (const [index, page] of pages.entries()) {
    read.push(await blocksFromHtmlAsync(page ?? '', (done, all) => progress?.(index, pages.length, done, all)));
  }
  return joinPages(read);
}
