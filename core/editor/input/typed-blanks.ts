import { endsSentence, longestVerse } from '../../model/published';

const linesIn = ({ innerHTML }: Element) => innerHTML.split('<br>').map(line => line.replace(/<[^>]*>/g, ''));
const isLong = (line: string) => line.trim().length > longestVerse;
/** In blanks. */
const startOf = (line: string) => /^\s*/.exec(line)![0].replaceAll('\t', '    ').length;

/**
 * Whether each line begins at another place than the one above, or most do at more than two places. What stands in the middle of a page begins
 * nowhere at its margin.
 */
function areSteps(lines: readonly string[]): boolean {
  const starts = lines.map(startOf);
  const steps = starts.filter((start, index) => index && Math.abs(start - starts[index - 1]!) > 1).length;
  const repeated = lines.length - 1 - steps;
  return starts.includes(0) && steps > repeated && (!repeated || new Set(starts).size > 2);
}

/** The paragraphs that follow each other without an empty line, in each passage between longer ones and headings. */
function stanzasByPassage(blocks: readonly HTMLElement[]): HTMLElement[][][] {
  const passages: HTMLElement[][][] = [[[]]];
  for (const block of blocks) {
    if (block.nodeName !== 'P' || linesIn(block).some(isLong)) passages.push([[]]);
    else if (/\p{L}/u.test(block.textContent)) passages.at(-1)!.at(-1)!.push(block);
    else passages.at(-1)!.push([]);
  }
  return passages;
}

/** The paragraphs of verses that begin in steps. */
function steppedVerses(blocks: readonly HTMLElement[]): HTMLElement[] {
  const prose = blocks.flatMap(linesIn).filter(line => isLong(line) && endsSentence(line));
  const indents = new Set(prose.map(startOf).filter(Boolean));
  const isStepped = (stanza: readonly HTMLElement[]) => {
    const lines = stanza.flatMap(linesIn).filter(line => line.trim());
    return areSteps(lines) && !lines.some(line => indents.has(startOf(line)));
  };
  const verses = stanzasByPassage(blocks).map(stanzas => stanzas.filter(isStepped).flat());
  // Two lines alone may be a title and the first sentence of a story.
  return verses.filter(passage => passage.flatMap(linesIn).length > 2).flat();
}

/**
 * LibreOffice writes blanks and tabs as they were typed, which a browser drops. They are the steps of verses and the columns of lists; before
 * other lines they set in the first one or put a title in the middle, as the book does by itself. In lists, tables and sections the markup
 * itself is set in by tabs.
 */
export function keepTypedBlanks(container: HTMLElement) {
  const blocks = [...container.children] as HTMLElement[];
  const rows = blocks.filter(block => block.nodeName === 'P' && linesIn(block).some(line => line.trim().includes('\t')));
  for (const paragraph of new Set([...rows, ...steppedVerses(blocks)])) {
    paragraph.innerHTML = paragraph.innerHTML.replaceAll('\n', ' ');
    paragraph.style.whiteSpace = 'pre';
  }
}
