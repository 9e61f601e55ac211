import { frontBlock, frontPages, type ManuscriptBlock, runsText, uid } from '../../core/model/published';
import { literally } from '../../lib/text';
import { untitled } from '../../works/published';
import {
  endOfTitlePages,
  type FrontMatter,
  findLines,
  type LineName,
  lineNames,
  ownPublisher,
  textOf,
  titleLines,
  titleSets,
  unnamedAuthor,
  valuesIn,
} from './front-matter-pages';

/**
 * Brings the title pages of a book up to what the form says now; `fresh` are the form's own pages. They stay as the author has set them: in
 * the form's lines the old words are exchanged for the new ones, a field that was empty gets its line, and one that has been emptied loses
 * it. Older title pages behind them go, but for what the author has written there. `front` takes the place of all blocks before `end`.
 */
export function renewTitlePages(
  book: readonly ManuscriptBlock[],
  fresh: readonly ManuscriptBlock[],
  now: FrontMatter,
): { front: readonly ManuscriptBlock[]; end: number } {
  const [present, ...older] = titleSets(book);
  const end = endOfTitlePages(book);
  if (!present) return { front: fresh, end };
  const blocks = book.slice(0, end);
  const found = findLines(present);
  const old = valuesIn(found);
  const renew = (block: ManuscriptBlock, name: LineName) =>
    titleLines[name].fields.reduce((renewed, field) => exchange(renewed, old[field], now[field]), block);
  const renewed = new Map([...found].map(([name, block]) => [block, titleLines[name].text(now) ? [renew(block, name)] : []]));
  for (const lines of older.map(findLines)) {
    const said = valuesIn(lines);
    for (const [name, line] of lines) if (textOf(line) === titleLines[name].text(said)) renewed.set(line, []);
  }

  // A © line, which says two of them, is missing only where the author has deleted it.
  const isFilled = (name: LineName) => {
    const [field, more] = titleLines[name].fields;
    return field && !more && !old[field] && ![untitled, unnamedAuthor, ownPublisher].includes(now[field]);
  };
  for (const [name, line] of findLines(fresh)) {
    if (found.has(name) || !isFilled(name)) continue;
    const above = lineNames.slice(0, lineNames.indexOf(name)).findLast(other => found.has(other));
    if (above && titleLines[above].page === titleLines[name].page) blocks.splice(blocks.indexOf(found.get(above)!) + 1, 0, line);
    else blocks.splice(endOfTitlePages(blocks), 0, line, { ...fresh.at(-1)!, id: uid() });
    found.set(name, line);
  }
  const front = frontPages(blocks, frontBlock).flatMap(({ from, to }) => {
    const page = blocks.slice(from, to);
    const lines = page.flatMap(block => renewed.get(block) ?? block);
    // That of a dedication that has been taken back.
    const isLeftEmpty = lines.length < page.length && lines.every(block => /^(blank|break)$/.test(frontBlock(block)));
    return isLeftEmpty ? [] : lines;
  });
  return { front, end };
}

/** Puts the new words in the place of the old ones, in their formatting. A line that lacks the old ones, or has the new, stays. */
function exchange(block: ManuscriptBlock, old: string, now: string): ManuscriptBlock {
  const text = runsText(block.runs);
  const found = old && old !== now ? placeOf(text, old) : null;
  if (!found || (now.includes(old) && placeOf(text, now))) return block;
  let start = 0;
  const runs = block.runs!.map(run => {
    const [from, to] = [found.from - start, found.to - start].map(place => Math.min(Math.max(place, 0), run.text.length));
    const isFirst = found.from >= start && found.from < start + run.text.length;
    start += run.text.length;
    return { ...run, text: run.text.slice(0, from) + (isFirst ? now : '') + run.text.slice(to) };
  });
  return { ...block, runs: runs.filter(run => run.text) };
}

function placeOf(text: string, words: string): { from: number; to: number } | null {
  const pattern = words.trim().split(/\s+/).map(literally).join('\\s+');
  const found = pattern && new RegExp(`(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}])`, 'iu').exec(text);
  return found ? { from: found.index, to: found.index + found[0].length } : null;
}
