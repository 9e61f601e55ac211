import { endsLikeText } from '../core/model/published';
import { roman } from '../lib/roman';
import { textInLines } from '../lib/verses';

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

const weekday = '(?:(?:Mon|Diens|Donners|Frei|Sams|Sonn)tag|Mittwoch|Sonnabend)';
const month = '(?:Jan|Jän|Feb|Mär|Apr|Mai|Jun|Jul|Aug|Sep|Okt|Nov|Dez)\\p{Ll}*\\.?';
const day = `\\d{1,2}\\. ?(?:\\d{1,2}\\.|${month})(?: ?\\d{2,4})?`;
const place = '(?:\\p{L}{2,10}\\.? |\\p{L}[\\p{L} ]+\\.?, )(?:den )?';
/** Of an entry in a diary or a letter: "Fr, 9.1.2015", "Montag, Regen", "Kiel, den 3. Mai 1945". */
const date = new RegExp(`^(?:${weekday}|(?:${place})?${day})(?:(?:,| [(–-])[^!?…]{0,30}[^.!?…])?$`, 'u');

/** Whether a text begins below this date. One that stands nearer to the text above ends a letter or a poem, and one below a photo's name is its own. */
function isDateAbove(lines: readonly (string | null)[], index: number): boolean {
  if (!date.test(lines[index] ?? '')) return false;
  let above = index - 1;
  let below = index + 1;
  while (lines[above] === '' && lines[below] === '') {
    above--;
    below++;
  }
  const before = lines[above];
  return !before || (lines[below] === picture ? endsLikeText(before) : lines[below] !== '');
}

const hasLines = (block: Block) => textInLines('html' in block ? block.html() : block.innerHTML).includes('\n');

function keepWithNext(block: Block) {
  if ('html' in block) {
    const html = block.html();
    block.html = () => html.replace('<p', '<p data-tk-keep-next="1"');
  } else block.dataset.tkKeepNext = '1';
}

/**
 * Keeps what parts two scenes on the page of the text below it: typed signs, dates and the numbers of parts. These numbers are the answer, since
 * whether one is that of a part depends on others, far from it.
 */
export function keepSceneSigns(blocks: readonly Block[]): string[] {
  const lines = blocks.map(lineOf);
  const numbers = new Set(countedNumbers(lines));
  /** Verses seldom end as sentences do, but seldom stand alone. */
  const isStanza = (place: number) =>
    hasLines(blocks[place]!) || (lines[place] !== picture && !!lines[place + 1] && numberIn(lines[place + 1]!) < 1);
  for (const [index, line] of lines.entries()) {
    const isSign = !!line && sign.test(line);
    const isDate = isDateAbove(lines, index);
    if (!(isSign || isDate || numbers.has(index)) || lines[index - 1] === picture) continue;
    let below = index + 1;
    while (lines[below] === '') below++;
    const text = lines[below];
    // Signs and numbers below each other are a drawing or lines to write on, and below the number of a solution stands one word.
    const isText = isDate
      ? (line: string) => !date.test(line)
      : (line: string) => isSign || (numberIn(line) < 1 && (endsLikeText(line) || isStanza(below)));
    const isScene = !!text && !sign.test(text) && isText(text);
    if (isScene && below - index <= mostEmptyLines + 1) blocks.slice(index, below).forEach(keepWithNext);
  }
  return [...numbers].map(index => lines[index]!);
}
