import { endsSentence } from '../core/model/published';

/** A block of the book, or a paragraph that has yet to be written. */
export type Block = HTMLElement | { html: () => string };

/** The markup of a paragraph, and none of another block. */
export function paragraphOf(block: Block | undefined): string {
  if (!block) return '';
  if ('html' in block) return block.html();
  return block.tagName === 'P' ? block.outerHTML : '';
}

export const textOf = (html: string) =>
  html
    .replace(/<[^>]*>|&nbsp;/g, '')
    .replace(/&\w+;/g, '&')
    .trim();

export const withoutBold = (html: string) => textOf(html.replace(/<(strong|b)>.*?<\/\1>/gs, ''));
/** Also with "(leise)" behind the name in bold letters. */
const isBold = (html: string) => /<(strong|b)>/.test(html) && /^(\(.*\))?$/.test(withoutBold(html));

const weekday = '(?:(?:Mon|Diens|Donners|Frei|Sams|Sonn)tag|Mittwoch|Sonnabend)';
const month = '(?:Jan|Jän|Feb|Mär|Apr|Mai|Jun|Jul|Aug|Sep|Okt|Nov|Dez)\\p{Ll}*\\.?';
const day = `\\d{1,2}\\. ?(?:\\d{1,2}\\.|${month})(?: ?\\d{2,4})?`;
const place = '(?:\\p{L}{2,10}\\.? |\\p{L}[\\p{L} ]+\\.?, )(?:den )?';
const date = new RegExp(`^(?:${weekday}|(?:${place})?${day})(?:(?:,| [(–-])[^!?…]{0,30}[^.!?…])?$`, 'u');
export const isDate = (line: string) => date.test(line);

type Kind = 'sign' | 'number' | 'date' | 'title' | 'drawn line' | 'text' | 'empty' | 'picture' | 'end';

interface Line {
  kind: Kind;
  /** "…" for a long one. */
  text: string;
}

/** Letters of a paragraph that is surely text, with its marks. */
const longHtml = 400;

function lineOf(block: Block): Line {
  const html = paragraphOf(block);
  if (!html) return otherLine((block as HTMLElement).tagName);
  return html.length > longHtml ? { kind: 'text', text: '…' } : kindOf(textOf(html), html);
}

function otherLine(tagName: string): Line {
  if (tagName === 'IMG') return { kind: 'picture', text: '' };
  if (tagName === 'HR') return { kind: 'drawn line', text: '' };
  return /^(H[1-6]|DIV)$/.test(tagName) ? { kind: 'end', text: '' } : { kind: 'text', text: '…' };
}

/** What a short line is, by its words. */
const kinds: readonly (readonly [Kind, RegExp])[] = [
  ['empty', /^$/],
  // Also a speaker's name with a stage direction of several lines, which would leave a gap on the page above.
  ['text', /^.{250}/s],
  // Between scenes: "***" or "–". Lines to write on, "…", a heart below a signature and a bracket below a program belong to the text above.
  ['sign', /^(?:[*#]|[^\p{L}\p{N}\p{Emoji}_.…?!(){}]){1,20}$/u],
  // Of parts and poems: "7", "VII." or "– 7 –".
  ['number', /^[-–—(\s]*(?:\d{1,3}|[IVXLC]+)[-–—).\s]*$/],
  // Of an entry in a diary or a letter: "Fr, 9.1.2015", "Montag, Regen", "Kiel, den 3. Mai 1945".
  ['date', date],
  // The speakers and scenes of a play: "GROßMUTTER (leise)".
  ['title', /^(?=\P{Ll}*\p{Lu}{2})[\p{Lu}\d][\P{Ll}ß]*[\p{Lu}\d]( ?\(.*\))?$/u],
];

function kindOf(text: string, html: string): Line {
  const known = kinds.find(([, pattern]) => pattern.test(text));
  return { kind: known?.[0] ?? (isBold(html) ? 'title' : 'text'), text };
}

/** In a script, "(leise)" below a speaker's name doesn't part that from her words. */
const isBetween = (line: Line | undefined) => line?.kind === 'empty' || (line?.kind === 'text' && /^\(.*\)$/.test(line.text));

/** The place of the next line that says something. */
function beyond(lines: readonly Line[], index: number, step: 1 | -1): number {
  let place = index + step;
  while (isBetween(lines[place])) place += step;
  return place;
}

/** Whether a line ends the text above: the date or signature of a letter, the last line of a refrain, the name or number of a photo. */
function endsText(lines: readonly Line[], index: number): boolean {
  const above = lines[index - 1];
  const below = lines[index + 1];
  if (!above || /^(empty|end)$/.test(above.kind)) return false;
  return above.kind === 'picture' || below?.kind === 'empty' || (below?.kind === 'picture' && !endsSentence(above.text));
}

const asks = ({ text }: Line) => /[?:]$/.test(text);

/** Whether a line belongs to the one below it. Persons, solutions and dates of a calendar are lists, which would leave a page that has room. */
function isAbove(lines: readonly Line[], index: number, below: Line): boolean {
  const { kind } = lines[index]!;
  const above = lines[beyond(lines, index, -1)];
  if (/^(sign|number|drawn line|end)$/.test(below.kind)) return false;
  if (kind === 'sign') return true;
  // Above notes or between scenes. In a workbook it is there to be written on, below a question or "Name:".
  if (kind === 'drawn line') return above?.kind === 'text' && !asks(above) && !asks(below) && endsSentence(below.text);
  // The place of a scene may stand above a speaker.
  const isList = below.kind === kind && (kind !== 'title' || above?.kind === kind);
  return !isList && !endsText(lines, index);
}

/** With more empty lines below it the author has filled up the page. */
const mostEmptyLines = 3;

/**
 * Keeps what stands above a text on its page, in print and in the Word document: what parts two scenes, also a drawn line, the numbers of parts,
 * the dates of a diary, questions and subheadings in bold letters, and the names of speakers.
 */
export function keepLinesAboveText(blocks: readonly Block[], { signs = true, titles = true } = {}) {
  const lines = blocks.map(lineOf);
  for (const [index, { kind }] of lines.entries()) {
    if (!(kind === 'title' ? titles : signs && /^(sign|number|date|drawn line)$/.test(kind))) continue;
    const below = beyond(lines, index, 1);
    const isNear = lines[below] && below - index <= mostEmptyLines + 1;
    if (isNear && isAbove(lines, index, lines[below]!)) blocks.slice(index, below).forEach(keepWithNext);
  }
}

function keepWithNext(block: Block) {
  if ('html' in block) {
    const html = block.html();
    block.html = () => html.replace('<p', '<p data-tk-keep-next="1"');
  } else block.dataset.tkKeepNext = '1';
}
