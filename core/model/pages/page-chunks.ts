import { isAtom } from '../blocks/read-blocks';
import { RunBuilder } from '../blocks/read-inline';
import { renderBlock } from '../blocks/write-block';
import { countsForBlock } from '../count';
import { type ManuscriptBlock, uid } from '../records';

/**
 * Cuts a text of more than the given number of words into parts of exactly that many; the first part may get another number.
 * Headings stay whole.
 */
export function splitBlockByWords(block: ManuscriptBlock, target: number, first = target): ManuscriptBlock[] {
  if (countsForBlock(block).words <= target || isAtom(block) || /^(image|h\d)$/.test(block.type)) return [block];
  const parts: ManuscriptBlock[] = [];
  const { legacyPageEnd, ...rest } = block;
  let runs = new RunBuilder();
  let words = 0;
  // A word may go on in the next run: "Silben<em>trennung</em>".
  let isInWord = false;
  const close = () => {
    parts.push({ ...rest, id: parts.length ? uid() : block.id, runs: runs.take() });
    runs = new RunBuilder();
    words = 0;
  };
  for (const run of block.runs ?? []) {
    for (const token of run.text.match(/\S+\s*|\s+/g) ?? []) {
      const isWord = !isInWord && /\S/.test(token);
      isInWord = /\S$/.test(token);
      if (isWord && words >= (parts.length ? target : first)) close();
      runs.add(token, run.marks);
      if (isWord) words++;
    }
  }
  close();
  if (legacyPageEnd) parts.push({ ...parts.pop()!, legacyPageEnd });
  return parts;
}

/** Cuts a book into pieces of HTML of about so many words, and at every page break, blank page and old page end. */
export function pageChunks(blocks: readonly ManuscriptBlock[], targetWords?: number): string[] {
  const target = Math.max(120, Number(targetWords) || 300);
  const chunks: string[] = [];
  let html = '';
  let words = 0;
  const close = () => {
    if (html) chunks.push(html);
    html = '';
    words = 0;
  };
  for (const block of blocks) {
    if (block.type === 'page-break' || block.type === 'blank-page') close();
    if (block.type === 'page-break') continue;
    for (const part of splitBlockByWords(block, target)) {
      const own = countsForBlock(part).words;
      if (words + own > target) close();
      html += renderBlock(part);
      words += own;
      if (part.legacyPageEnd || words >= target || part.type === 'blank-page') close();
    }
  }
  close();
  return chunks.length ? chunks : ['<p><br></p>'];
}
