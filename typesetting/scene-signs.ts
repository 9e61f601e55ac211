import { endsSentence } from '../core/model/published';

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

/** Of a part: "7", "VII." or "– 7 –". */
const number = /^[-–—(\s]*(?:\d{1,3}|[IVXLC]+)[-–—).\s]*$/;
const isSign = (line: string) => sign.test(line) || number.test(line);

const weekday = '(?:(?:Mon|Diens|Donners|Frei|Sams|Sonn)tag|Mittwoch|Sonnabend)';
const month = '(?:Jan|Jän|Feb|Mär|Apr|Mai|Jun|Jul|Aug|Sep|Okt|Nov|Dez)\\p{Ll}*\\.?';
const day = `\\d{1,2}\\. ?(?:\\d{1,2}\\.|${month})(?: ?\\d{2,4})?`;
const place = '(?:\\p{L}{2,10}\\.? |\\p{L}[\\p{L} ]+\\.?, )(?:den )?';
/** Of an entry in a diary or a letter: "Fr, 9.1.2015", "Montag, Regen", "Kiel, den 3. Mai 1945". */
const date = new RegExp(`^(?:${weekday}|(?:${place})?${day})(?:(?:,| [(–-])[^!?…]{0,30}[^.!?…])?$`, 'u');
export const isDate = (line: string) => date.test(line);

/** Whether a text begins below this date. One that stands nearer to the text above ends a letter or a poem, and one below a photo's name is its own. */
function isDateAbove(lines: readonly (string | null)[], index: number): boolean {
  if (!isDate(lines[index] ?? '')) return false;
  let above = index - 1;
  let below = index + 1;
  while (lines[above] === '' && lines[below] === '') {
    above--;
    below++;
  }
  const before = lines[above];
  return !before || (lines[below] === picture ? endsSentence(before) : lines[below] !== '');
}

function keepWithNext(block: Block) {
  if ('html' in block) {
    const html = block.html();
    block.html = () => html.replace('<p', '<p data-tk-keep-next="1"');
  } else block.dataset.tkKeepNext = '1';
}

/** Keeps what parts two scenes on the page of the text below it: typed signs, dates and the numbers of parts. */
export function keepSceneSigns(blocks: readonly Block[]) {
  const lines = blocks.map(lineOf);
  for (const [index, line] of lines.entries()) {
    if (!line || lines[index - 1] === picture || !(isSign(line) || isDateAbove(lines, index))) continue;
    let below = index + 1;
    while (lines[below] === '') below++;
    const text = lines[below];
    // Numbers and dates below each other are lists, and the number above a photo is that of the one before.
    const isList = !text || isSign(text) || (!sign.test(line) && (isDate(text) || (number.test(line) && text === picture)));
    if (!isList && below - index <= mostEmptyLines + 1) blocks.slice(index, below).forEach(keepWithNext);
  }
}
