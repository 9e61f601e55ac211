/** A block of the book, or a paragraph that has yet to be written. */
export type Block = HTMLElement | { html: string };

/** The markup of a paragraph, and none of another block. */
export function paragraphOf(block: Block | undefined): string {
  if (!block) return '';
  if ('html' in block) return block.html;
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

type Kind = 'empty' | 'aside' | 'sign' | 'number' | 'date' | 'title' | 'text' | 'picture' | 'end';

/** What a short line is, by its words. */
const kinds: readonly (readonly [Kind, RegExp])[] = [
  ['empty', /^$/],
  // "(leise)", which doesn't part a speaker's name from her words.
  ['aside', /^\(.*\)$/],
  // Between scenes: "***" or "–". Lines to write on belong to the text above.
  ['sign', /^[^\p{L}\p{N}_]{1,20}$/u],
  // Of parts and poems: "7", "VII." or "– 7 –". "L." signs a letter.
  ['number', /^[-–—(\s]*(?:\d{1,3}|[IVX]+)[-–—).\s]*$/],
  // Of an entry in a diary or a letter: "Fr 9.1.2015", "Montag, Regen", "Kiel, den 3. Mai 1945".
  ['date', date],
  // The speakers and scenes of a play: "GROßMUTTER (leise)".
  ['title', /^(?=\P{Ll}*\p{Lu}{2})[\p{Lu}\d][\P{Ll}ß]*[\p{Lu}\d]( ?\(.*\))?$/u],
];

/** Letters of a paragraph that is surely text, with its marks. */
const longHtml = 400;

function kindOf(block: Block): Kind {
  const html = paragraphOf(block);
  if (!html) return kindOfOther((block as HTMLElement).tagName);
  if (html.length > longHtml) return 'text';
  const text = textOf(html);
  return kinds.find(([, pattern]) => pattern.test(text))?.[0] ?? (isBold(html) ? 'title' : 'text');
}

function kindOfOther(tagName: string): Kind {
  if (tagName === 'IMG') return 'picture';
  if (tagName === 'HR') return 'sign';
  // With a heading, a page break or a sign between scenes another text begins.
  return /^(H[1-6]|DIV)$/.test(tagName) ? 'end' : 'text';
}

/** `markCaptions` says so. */
const isCaptioned = (block: Block | undefined) => !!block && 'dataset' in block && !!block.dataset.captioned;

/** With more empty lines below it the author has filled up the page. */
const mostEmptyLines = 3;

/**
 * Keeps what stands above a text on its page, in print and in the Word document: what parts two scenes, also a drawn line, the numbers of parts,
 * the dates of a diary, questions and subheadings in bold letters, and the names of speakers. Where one of them is kept for nothing, the page
 * above is a line shorter.
 */
export function keepLinesAboveText(blocks: readonly Block[], { signs = true, titles = true } = {}) {
  const all = blocks.map(kindOf);
  const lines = all.flatMap((kind, index) => (/^(empty|aside)$/.test(kind) ? [] : { kind, index }));
  for (const [place, { kind, index }] of lines.entries()) {
    const [above, below, next] = [lines[place - 1], lines[place + 1], lines[place + 2]];
    if (!below || below.kind === 'end' || below.index - index > mostEmptyLines + 1) continue;
    if (!(kind === 'title' ? titles : signs && /^(sign|number|date)$/.test(kind))) continue;
    // Of persons or solutions: kept together, it would leave a page that has room.
    const isList = below.kind === kind && [above, next].some(line => line?.kind === kind);
    // The date or signature of a letter, the last line of a refrain.
    const endsText = kind !== 'sign' && above?.index === index - 1 && above.kind !== 'end' && all[index + 1] === 'empty';
    // The name or number of a photo, which may have two lines.
    const isCaption = isCaptioned(blocks[index - 1]) || (below.kind === 'picture' && lines[place - 2]?.kind === 'picture');
    if (!isList && !endsText && !isCaption) blocks.slice(index, below.index).forEach(keepWithNext);
  }
}

export function keepWithNext(block: Block) {
  if ('html' in block) block.html = block.html.replace('<p', '<p data-tk-keep-next="1"');
  else block.dataset.tkKeepNext = '1';
}
