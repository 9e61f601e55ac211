import { sentenceEnd } from '../../lib/text';

/** How much text has to come again, and how often, before it counts as a loop. No refrain does. */
const REPEATED_LENGTH = 150;
const TIMES = 3;

const wholeSentences = new RegExp(`^.*(?:${sentenceEnd}\\s|\\n)`, 's');

/**
 * Where a text that ends in a loop begins to repeat itself; its length when it doesn't. Counting on ("Ereignis 7", "Ereignis 8") makes no
 * difference, and neither does a last word that is not whole. What comes before ends with a sentence or line, if it has one.
 */
export function repetitionStart(text: string): number {
  const words = [...text.matchAll(/\S+/g)].slice(0, -1);
  const backwards = words.map(([word]) => word.toLowerCase().replace(/\d+/g, '0')).reverse();
  // For each stretch at the end its longest border, hence its shortest period.
  const borders = [0];
  let start = text.length;
  for (let length = 2, border = 0; length <= backwards.length; length++) {
    while (border && backwards[border] !== backwards[length - 1]) border = borders[border - 1]!;
    if (backwards[border] === backwards[length - 1]) border++;
    borders.push(border);
    const period = length - border;
    if (length < TIMES * period) continue;
    const again = words[words.length - border]!.index;
    if (text.length - again >= REPEATED_LENGTH) start = again;
  }
  return start < text.length ? (wholeSentences.exec(text.slice(0, start))?.[0].length ?? start) : start;
}
