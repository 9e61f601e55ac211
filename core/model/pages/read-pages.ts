import { whenIdle } from '../../../lib/async/pause';
import { parseInert } from '../../../lib/clean-html';
import { BlockReader, blocksFromHtml, isAtom, uniqueIds } from '../blocks/read-blocks';
import { RunBuilder } from '../blocks/read-inline';
import type { NodeProgress, PageProgress } from '../published';
import { emptyParagraph, type ManuscriptBlock, plainMarks, runsText, type TextRun } from '../records';

/** How many top-level nodes are read before the window gets its turn. */
const sliceLength = 200;

/** The number that the first block of a page has in this attribute. */
const firstNumber = (page: string, attribute: string) =>
  new RegExp(`^\\s*(?:<[uo]l\\b[^>]*>\\s*)?<\\w+\\b[^>]*\\s${attribute}="(\\d+)"`).exec(page)?.[1];

/** Reads old page HTML; the last block of each page but the last remembers that its page ended there. */
export function blocksFromPages(pages: readonly string[]): ManuscriptBlock[] {
  return joinPages(
    pages,
    pages.map(page => blocksFromHtml(page)),
  );
}

/** Puts the blocks that were read from pages behind each other. A paragraph, letter or list that a page end has cut is one again. */
export function joinPages(pages: readonly string[], read: readonly (readonly ManuscriptBlock[])[]): ManuscriptBlock[] {
  const blocks: ManuscriptBlock[] = [];
  for (const [index, page] of read.entries()) {
    const before = blocks.at(-1);
    const isCut = isText(before) && isText(page[0]) && firstNumber(pages[index]!, 'data-import-continuation') === '1';
    if (isCut) blocks[blocks.length - 1] = { ...before, runs: joinRuns(before.runs, page[0]!.runs!) };
    else if (before) blocks[blocks.length - 1] = { ...before, legacyPageEnd: true };
    const joins = firstNumber(pages[index]!, 'data-tk-joins');
    const first = joins ? { ...page[0]!, joins: Number(joins) } : page[0]!;
    blocks.push(...(isCut ? [] : [first]), ...page.slice(1));
  }
  return blocks.length ? uniqueIds(blocks) : [emptyParagraph()];
}

const isText = (block: ManuscriptBlock | undefined): block is ManuscriptBlock & { runs: readonly TextRun[] } =>
  !!block?.runs && !isAtom(block);

function joinRuns(before: readonly TextRun[], after: readonly TextRun[]): TextRun[] {
  const runs = new RunBuilder();
  for (const { text, marks } of before) runs.add(text, marks);
  if (!/\s$/.test(runsText(before)) && !/^\s/.test(runsText(after))) runs.add(' ', before.at(-1)?.marks ?? plainMarks);
  for (const { text, marks } of after) runs.add(text, marks);
  return runs.take();
}

/** Waits for an idle moment whenever the work since the last one has lasted long enough; a short page needs none. */
function idleTurns(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < 12) return;
    await new Promise<void>(resolve => whenIdle(resolve, 200));
    since = performance.now();
  };
}

export async function blocksFromHtmlAsync(html: string, progress?: NodeProgress, turn = idleTurns()): Promise<ManuscriptBlock[]> {
  const reader = new BlockReader();
  const nodes = [...parseInert(html).childNodes];
  for (let done = 0; done < nodes.length; ) {
    for (const node of nodes.slice(done, done + sliceLength)) reader.visit(node);
    done = Math.min(nodes.length, done + sliceLength);
    progress?.(done, nodes.length);
    await turn();
  }
  return uniqueIds(reader.take());
}

export async function blocksFromPagesAsync(pages: readonly string[], progress?: PageProgress): Promise<ManuscriptBlock[]> {
  const read: ManuscriptBlock[][] = [];
  const turn = idleTurns();
  for (const [index, page] of pages.entries()) {
    read.push(await blocksFromHtmlAsync(page ?? '', (done, all) => progress?.(index, pages.length, done, all), turn));
  }
  return joinPages(pages, read);
}
