import type { LongText } from '../../../lib/store/long-text';
import { lineHeights } from '../blocks/inline-css';
import { keepUnchanged } from '../blocks/keep-unchanged';
import { blocksFromHtml, blocksFromHtmlSmart, uniqueIds } from '../blocks/read-blocks';
import { commentsOn, type ManuscriptBlock } from '../records';
import { keepHeadingFirst } from './sections';

/**
 * Puts edited HTML in the place of some blocks of a book. What has not changed keeps its object and id, the first block
 * keeps its id in any case. Null when nothing has changed.
 */
export function replaceRange(
  blocks: readonly ManuscriptBlock[],
  start: number,
  end: number,
  html: string | LongText,
): ManuscriptBlock[] | null {
  const old = blocks.slice(start, end);
  const read = keepHeadingFirst(old, blocksFromHtmlSmart(html, old).blocks);
  const fresh = keepUnchanged(old, read);
  if (fresh[0]!.id !== old[0]!.id) fresh[0] = { ...fresh[0]!, id: old[0]!.id };
  if (fresh.length === old.length && fresh.every((block, index) => block === old[index])) return null;
  const around = [...blocks.slice(0, start), ...blocks.slice(end)];
  return [
    ...blocks.slice(0, start),
    ...uniqueIds(
      fresh,
      around.map(block => block.id),
    ),
    ...blocks.slice(end),
  ];
}

/** Reads front matter; throws when it is none. */
export function readFrontMatter(html: string, blocks: readonly ManuscriptBlock[]): ManuscriptBlock[] {
  if (!html?.trim() || html.length > 80000) throw new Error('Ungültige Titelei');
  const read = blocksFromHtml(html);
  const hasText = read.some(block => block.runs?.some(run => /\S/.test(run.text)));
  if (read.length > 150 || !hasText) throw new Error('Es konnten keine gültigen Titelei-Blöcke erzeugt werden');
  return uniqueIds(
    read,
    blocks.map(block => block.id),
  );
}

/** Applies a change to every block; null when it changed none. */
function changeEach(blocks: readonly ManuscriptBlock[], change: (block: ManuscriptBlock) => ManuscriptBlock): ManuscriptBlock[] | null {
  const changed = blocks.map(change);
  return changed.some((block, index) => block !== blocks[index]) ? changed : null;
}

/** The allowed line height that a value means, if any. */
export function toLineHeight(value: string | number): string | undefined {
  return lineHeights.find(known => known === String(value ?? '').trim());
}

/** Sets the line height of all paragraphs, headings and preformatted texts. */
export function withLineHeight(blocks: readonly ManuscriptBlock[], lineHeight: string): ManuscriptBlock[] | null {
  return changeEach(blocks, block =>
    /^(paragraph|h\d|pre)$/.test(block.type) && block.lineHeight !== lineHeight ? { ...block, lineHeight } : block,
  );
}

/** Takes a comment's anchors out of the text, which stays as it is. */
export function withoutComment(blocks: readonly ManuscriptBlock[], commentId: string): ManuscriptBlock[] | null {
  return changeEach(blocks, block => {
    if (!block.runs?.some(run => commentsOn(run.marks).includes(commentId))) return block;
    const runs = block.runs.map(run => {
      const all = commentsOn(run.marks);
      if (!all.includes(commentId)) return run;
      const { commentId: _, ...marks } = run.marks;
      const others = all.filter(id => id !== commentId).join(' ');
      return { ...run, marks: others ? { ...marks, commentId: others } : marks };
    });
    return { ...block, runs };
  });
}
