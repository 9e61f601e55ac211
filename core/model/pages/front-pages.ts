import { isEmptyBlock, isEmptyLine } from '../lines/empty-lines';
import type { ManuscriptBlock } from '../records';

/** What a block says about the first pages of a book: a line of the inserted title pages or contents, the end of a page, or neither. */
export type FrontBlock = 'title' | 'contents' | 'break' | 'heading' | 'blank' | 'picture' | 'text';

/** The blocks from `from` up to, not including, `to`, with the break that ends the page. */
export interface FrontPage {
  /** `own` is a page that the author has put between the title pages. */
  kind: 'title' | 'contents' | 'own';
  from: number;
  to: number;
}

/**
 * The title pages and the contents that the studio has inserted at the beginning of a text, one after the other from its first block
 * on. Behind the last one the main text begins. None when the text begins with words of the author.
 */
export function frontPages<Block>(book: readonly Block[], kindOf: (block: Block) => FrontBlock): FrontPage[] {
  return pagesOf(beforeChapters(book, kindOf));
}

/** No title page stands behind the first heading, so a long novel is not read any further. */
function beforeChapters<Block>(book: readonly Block[], kindOf: (block: Block) => FrontBlock): FrontBlock[] {
  const kinds: FrontBlock[] = [];
  for (let index = 0; index < book.length && kinds.at(-1) !== 'heading'; index++) kinds.push(kindOf(book[index]!));
  return kinds;
}

function pagesOf(blocks: readonly FrontBlock[]): FrontPage[] {
  const pages: FrontPage[] = [];
  for (let from = 0; from < blocks.length && blocks[from] !== 'heading'; from = pages.at(-1)!.to) pages.push(pageAt(blocks, from));
  // A cover or frontispiece may stand before the title pages.
  const hasWords = ({ from, to }: FrontPage) => blocks.slice(from, to).some(block => !/^(blank|break|picture)$/.test(block));
  if (pages.find(hasWords)?.kind === 'own') return [];
  let count = pages.findLastIndex(({ kind }) => kind === 'title') + 1;
  while (pages[count]?.kind === 'contents') count++;
  return pages.slice(0, count);
}

function pageAt(blocks: readonly FrontBlock[], from: number): FrontPage {
  const start = skipBlank(blocks, from);
  if (blocks[start] === 'contents') {
    let to = start;
    while (blocks[to] === 'contents') to++;
    const end = skipBlank(blocks, to);
    return { kind: 'contents', from, to: blocks[end] === 'break' ? end + 1 : to };
  }
  let to = start;
  while (to < blocks.length && !/^(break|heading|contents)$/.test(blocks[to]!)) to++;
  const lastLine = blocks.slice(0, to).lastIndexOf('title');
  const kind = lastLine >= from ? 'title' : 'own';
  if (blocks[to] === 'break') return { kind, from, to: to + 1 };
  // Without a break, what follows the last line may be the first chapter.
  return { kind, from, to: kind === 'title' ? lastLine + 1 : Math.max(to, from + 1) };
}

function skipBlank(blocks: readonly FrontBlock[], from: number): number {
  let index = from;
  while (blocks[index] === 'blank') index++;
  return index;
}

/** Whether these blocks are nothing but title pages and contents, and no chapter. */
export function isFrontMatter<Block>(book: readonly Block[], kindOf: (block: Block) => FrontBlock): boolean {
  const end = frontPages(book, kindOf).at(-1)?.to;
  return !!end && book.slice(end).every(block => /^(blank|break)$/.test(kindOf(block)));
}

/** Whether a title page with these lines is the imprint. */
const isImprint = (lines: readonly string[]) => lines[0] === 'Impressum';

/**
 * Which blocks at the beginning of a book are there to be seen and not to be read aloud: the imprint, and the half title, whose words the
 * title page says again.
 */
export function silentFrontBlocks<Block>(
  book: readonly Block[],
  kindOf: (block: Block) => FrontBlock,
  textOf: (block: Block) => string,
): Set<number> {
  const pages = frontPages(book, kindOf).map(({ from, to }) => {
    // A break has a label.
    const texts = book.slice(from, to).map(block => (kindOf(block) === 'break' ? '' : textOf(block).trim()));
    return { from, to, lines: texts.filter(Boolean) };
  });
  const isSaidAgain = (title: string | undefined) => pages.some(({ lines }) => lines.length > 1 && lines[0] === title);
  const silent = pages.filter(({ lines }) => isImprint(lines) || (lines.length === 1 && isSaidAgain(lines[0])));
  return new Set(silent.flatMap(({ from, to }) => Array.from({ length: to - from }, (_, index) => from + index)));
}

export function frontBlock(block: ManuscriptBlock): FrontBlock {
  const { type, frontMatterGapMm, tocRole, within } = block;
  if (tocRole) return 'contents';
  if (frontMatterGapMm !== undefined) return 'title';
  if (type === 'page-break' || type === 'blank-page') return 'break';
  if (/^h[123]$/.test(type)) return 'heading';
  if (type === 'image' && !within) return 'picture';
  return isEmptyBlock(block) ? 'blank' : 'text';
}

/** The same for a top-level element of the manuscript's HTML. */
export function frontElement(element: Element): FrontBlock {
  if (element.hasAttribute('data-tk-toc-role')) return 'contents';
  if (element.hasAttribute('data-tk-frontmatter-gap-mm')) return 'title';
  if (element.matches('[data-manual-page-break], [data-intentional-blank]')) return 'break';
  if (/^H[123]$/.test(element.tagName)) return 'heading';
  if (isEmptyLine(element)) return 'blank';
  if (!/^(P|IMG)$/.test(element.tagName) || element.textContent!.trim()) return 'text';
  return element.matches('img') || element.querySelector('img') ? 'picture' : 'text';
}
