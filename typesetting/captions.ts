import { endsSentence } from '../core/model/published';
import { type Block, isDate, keepWithNext, paragraphOf, textOf, withoutBold } from './lines-above-text';

/** In letters. */
const longestCaption = 240;
/** "Abb. 4: Apfelkuchen", also in bold letters, which else make a heading of the text below. */
const numbered = /^(?:Abb(?:ildung|\.)|Bild|Foto)\s?\d+\b.*\p{L}{2}/u;

const isPicture = (block: Block | undefined): block is HTMLElement => !!block && 'tagName' in block && block.tagName === 'IMG';

/** The markup of a short paragraph that is no heading. */
function lineOf(block: Block | undefined): string {
  const html = paragraphOf(block);
  const text = textOf(html);
  const isHeading = html.includes('data-tk-keep-next="1"') || !withoutBold(html);
  return text.length > longestCaption || (isHeading && !numbered.test(text)) ? '' : html;
}

/** Alignment, slant, font and size, by the marks at its start. */
const lookOf = (html: string) => /^(?:<[^>]*>)*/.exec(html)![0].replace(/ (?!style)[\w-]+="[^"]*"/g, '');

/** Whether a line looks like the paragraph below it and begins a letter, a list or a diary's entry. */
function isBeginning(line: string, below: string): boolean {
  const text = textOf(line);
  return lookOf(line) === lookOf(below) && (/[,:]$/.test(text) || isDate(text));
}

/**
 * Finds the pictures whose caption follows, a short paragraph right below, and notes on each how many letters that has. Where each picture has
 * its title above, that stays with it instead.
 */
export function markCaptions(blocks: readonly Block[]): HTMLElement[] {
  // Pictures and lines in turn; `lastOfAlbum` is the place of their last picture.
  let lastOfAlbum = -1;
  return blocks.flatMap((block, index) => {
    if (!isPicture(block)) return [];
    if (index > lastOfAlbum) {
      for (lastOfAlbum = index; isPicture(blocks[lastOfAlbum + 2]) && lineOf(blocks[lastOfAlbum + 1]); ) lastOfAlbum += 2;
      const title = textOf(lineOf(blocks[index - 1]));
      // Below a sentence of the text the last picture has no caption.
      const areTitled = lastOfAlbum > index && title && !endsSentence(title) && !lineOf(blocks[lastOfAlbum + 1]);
      for (let place = index; areTitled && place <= lastOfAlbum; place += 2) keepWithNext(blocks[place - 1]!);
    }
    const line = lineOf(blocks[index + 1]);
    if (!line || isBeginning(line, paragraphOf(blocks[index + 2]))) return [];
    block.dataset.captioned = String(textOf(line).length);
    return block;
  });
}
