import { longestVerse } from './verses';

/** About as far apart as the stops of a browser, in em. Many authors press Tab until their columns stand below each other. */
const step = 2;

const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0;

/** About how wide a text is in the letters of a book, in em. */
const widthOf = (text = '') =>
  0.54 * text.length - 0.2 * count(text, /[ijlftrI.,:;!'’|()\s-]/g) + 0.22 * count(text, /[mw—…☐☑]|(?!I)\p{Lu}/gu);

/** Where the columns of a list begin behind the first one. A row has its cells and the tabs between them. */
function columnsOf(rows: readonly (readonly string[])[]): number[] {
  const columns: number[] = [];
  for (let tabs = 1; rows.some(row => row[tabs]); tabs += 2) {
    const start = columns.at(-1) ?? 0;
    const reached = rows.map(row => (row[tabs] ? Math.ceil(start + widthOf(row[tabs - 1])) + step * row[tabs]!.length - 1 : 0));
    columns.push(Math.max(...reached));
  }
  return columns;
}

interface Line {
  text: string;
  stops: number[];
}

/** Whether names come again, as those of speakers do. "a)" and "IV." are none, nor is what begins the rows of a table. */
function isPlay(lines: readonly Line[]): boolean {
  const names = lines.flatMap(({ text }) => /^(?!\p{L}{1,2}\)|[IVX]+\.)(\p{L}[^\t]*)\t+[^\t]+$/u.exec(text)?.[1] ?? []);
  return new Set(names).size < 0.8 * names.length;
}

function align(list: readonly Line[], width: number) {
  const isTable = list.some(({ text }) => text.trimEnd().split(/\t+/).length > 2);
  const hasEmptyCells = isTable && list.some(({ text }) => /^\t|\t\t/.test(text));
  // Unless all lines have as many tabs, nobody knows to which columns these cells belong: many authors press Tab until they fit.
  if (hasEmptyCells && new Set(list.map(({ text }) => text.split('\t').length)).size > 1) return;
  const rows = list.map(({ text }) => text.trimEnd().split(isTable ? /(\t)/ : /(\t+)/));
  // Behind bare numbers all tabs lead to the same place anyway, also those of verses that go on in lines with a tab.
  if (!isTable && rows.every(([number]) => /^\d\d?$/.test(number!))) return;
  const columns = columnsOf(rows);
  // Behind whole sentences, as the verbs of an exercise, there is none. Two for the indent of first lines.
  const room = Math.max(width / 2, width - 2 - Math.max(...rows.map(row => widthOf(row.at(-1)))));
  if (columns.at(-1)! > room) return;
  for (const [turn, row] of rows.entries()) {
    const tabs = row.filter((_, index) => index % 2);
    list[turn]!.stops = tabs.flatMap((typed, column) => [...typed].map((_, tab) => columns[column]! - step * (typed.length - 1 - tab)));
  }
}

/**
 * To where each tab of these paragraphs leads, in em from the margin: in all lines of a list to the same place. Undefined are those that stay
 * as they are: in lines that stand alone, behind whole sentences, in verses that go on in steps, and in a play. Null, for headings and
 * pictures, ends a list and a scene. A line is `width` em wide.
 */
export function tabStops(paragraphs: readonly (string | null)[], width: number): (number | undefined)[][] {
  const linesOf = (text: string) => (text.includes('\t') ? text.split('\n') : [text]);
  const lines = paragraphs.map(text => (text === null ? [] : linesOf(text)).map((text): Line => ({ text, stops: [] })));
  const scenes: Line[][][] = [[[]]];
  for (const line of lines.flatMap(paragraph => (paragraph.length ? paragraph : null))) {
    const lists = scenes.at(-1)!;
    const text = line?.text.trim();
    if (!line) scenes.push([[]]);
    else if (/\S\s*\t/.test(line.text)) lists.at(-1)!.push(line);
    // Some lines of a list have no tab: an ingredient without its amount, a letter in an index. But chords stand above their words.
    else if (text && (text.length > longestVerse || lists.at(-1)!.length < 2)) lists.push([]);
  }
  for (const lists of scenes) if (!isPlay(lists.flat())) for (const list of lists) if (list.length > 1) align(list, width);
  return lines.map(paragraph => paragraph.flatMap(({ text, stops }) => Array.from(text.matchAll(/\t/g), (_, tab) => stops[tab])));
}

/** Where a tab leads, behind the indent of first lines. */
const placeOf = (stop: number) => `calc(${stop}em + max(var(--book-indent, 0mm), var(--tk-first-line-mm, 0mm)))`;

/** Of the element around a tab that leads to a stop. */
export const tabStyle = (stop: number) => `tab-size: ${placeOf(stop)}`;

/** Of an entry with a single tab: its further lines stand below its text. A justified line would push that away from its stop. */
export const entryStyle = (stop: number) => `padding-left: ${placeOf(stop)}; text-indent: -${stop}em; text-align: left`;
