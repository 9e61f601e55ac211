import { endsLikeText } from '../core/editor/published';
import { roman } from '../lib/roman';

/** A block of the book, or a paragraph that has yet to be written. */
type Block = HTMLElement | { html: () => string };

/** "***" or "–". Lines to write on, "…", a heart below a signature and a bracket below a program belong to the text above. */
const sign = /^(?:[*#]|[^\p{L}\p{N}\p{Emoji}_.…?!(){}]){1,20}$/u;
/** With more empty lines below a sign the author has filled up the page. */
const mostEmptyLines = 3;
/** Letters of a paragraph that is surely text, with its marks. */
const longHtml = 400;

const picture = 'Bild';

/** The words of a short paragraph, "…" for all else in the text, and null where that is parted anyway. */
function lineOf(block: Block): string | null {
  if ('html' in block) {
    const html = block.html();
    return html.length > longHtml
      ? '…'
      : html
          .replace(/<[^>]*>|&nbsp;/g, '')
          .replace(/&\w+;/g, '&')
          .trim();
  }
  if (block.tagName === 'P') return block.textContent!.trim();
  if (block.tagName === 'IMG') return picture;
  return /^(H[1-6R]|DIV)$/.test(block.tagName) ? null : '…';
}

const numerals = Array.from({ length: 100 }, (_, number) => roman(number));

/** "7", "VII." or "– 7 –". */
function numberIn(line: string | null): number {
  const [, number = ''] = /^[-–—(\s]*(\d{1,3}|[IVXLC]+)[-–—).\s]*$/.exec(line ?? '') ?? [];
  return Number(number) || numerals.indexOf(number);
}

/** The places of numbers of which at least three count on, as those of parts do. Others may be answers. */
function countedNumbers(lines: readonly (string | null)[]): number[] {
  const rows: number[][] = [];
  let last = 0;
  for (const [index, line] of lines.entries()) {
    const number = numberIn(line);
    if (number <= 0) continue;
    if (number !== last + 1 || !rows.length) rows.push([]);
    rows.at(-1)!.push(index);
    last = number;
  }
  return rows.filter(({ length }) => length > 2).flat();
}

function keepWithNext(block: Block) {
  if ('html' in block) {
    const html = block.html();
    block.html = () => html.replace('<p', '<p data-tk-keep-next="1"');
  } else block.dataset.tkKeepNext = '1';
}

/**
 * Keeps what parts two scenes on the page of the text below it: typed signs and the numbers of parts. These are the answer, since whether one is
 * that of a part depends on others, far from it.
 */
export function keepSceneSigns(blocks: readonly Block[]): string[] {
  const lines = blocks.map(lineOf);
  const numbers = new Set(countedNumbers(lines));
  for (const [index, line] of lines.entries()) {
    const isSign = !!line && sign.test(line);
    if ((!isSign && !numbers.has(index)) || lines[index - 1] === picture) continue;
    let below = index + 1;
    while (lines[below] === '') below++;
    const text = lines[below];
    // Signs and numbers below each other are a drawing or lines to write on, and below the numbers of solutions stands no sentence.
    const isScene = !!text && !sign.test(text) && (isSign || (endsLikeText(text) && numberIn(text) < 1));
    if (isScene && below - index <= mostEmptyLines + 1) blocks.slice(index, below).forEach(keepWithNext);
  }
  return [...numbers].map(index => lines[index]!);
}
