/** What the assistants read of the book. It comes from the editor's document or the manuscript, never from the page's elements. */
import { liveEditor, type SheetNode } from '../core/editor/published';
import { type ManuscriptBlock, runsText } from '../core/model/published';
import { sentenceEnd } from '../lib/text';

const behindSentence = new RegExp(`${sentenceEnd}\\s+(?=\\S)|\\n\\s*(?=\\S)`);

/** The blocks of the whole book with its last typed words; none while a work is being switched. */
export const bookBlocks = (): readonly ManuscriptBlock[] => window.ManuscriptCore?.syncFromEditor()?.blocks ?? [];

/** The text of a block of the sheet, or of a stretch of it, with an empty line between paragraphs. */
export const textOf = (node: SheetNode, from = 0, to = node.content.size) =>
  node.textBetween(from, to, '\n\n', leaf => (leaf.isInline ? '\n' : ''));

/**
 * The last characters of a text, from the beginning of a sentence on: a model that reads the end of a word goes on with it. A sentence
 * that would take more than half of them begins at a word.
 */
export function endOfText(text: string, length: number): string {
  if (text.length <= length) return text;
  const end = text.slice(-length);
  if (/\s$/.test(text.slice(0, -length)) && /^["„“»«(–]*\p{Lu}/u.test(end)) return end;
  const sentence = behindSentence.exec(end);
  const from = sentence && sentence.index < length / 2 ? sentence.index + sentence[0].length : end.search(/\s/);
  return end.slice(Math.max(0, from)).trimStart();
}

function endOf<Block>(blocks: readonly Block[], textIn: (block: Block) => string, length: number): string {
  let text = '';
  // One character more shows whether the text begins earlier.
  for (let index = blocks.length - 1; index >= 0 && text.length <= length; index--) {
    text = `${textIn(blocks[index]!)}\n\n${text}`.trimEnd();
  }
  return endOfText(text.trimStart(), length);
}

/** The last sentences of these blocks, up to this length, with an empty line between them; only as many are read as that takes. */
export const blocksEnd = (blocks: readonly ManuscriptBlock[], length: number) => endOf(blocks, ({ runs }) => runsText(runs), length);

/** The same of the text on the sheet; without a live one, of the book. */
export function manuscriptEnd(length: number): string {
  const doc = liveEditor()?.state.doc;
  return doc ? endOf(doc.children, textOf, length) : blocksEnd(bookBlocks(), length);
}

/** Whether a block is text of the story, and no heading. */
export const isProse = ({ type, runs }: ManuscriptBlock) => !/^h\d$/.test(type) && /\p{L}/u.test(runsText(runs));

/** A passage for a prompt, between two lines of three quotation marks. */
export const quoted = (passage: string) => `"""\n${passage}\n"""`;
