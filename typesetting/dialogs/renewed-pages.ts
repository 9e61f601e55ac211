import { frontBlock, type ManuscriptBlock, runsText, uid } from '../../core/model/published';
import { literally } from '../../lib/text';
import { untitled } from '../../works/published';
import {
  blocksOf,
  type FrontMatter,
  findLines,
  type LineName,
  lineNames,
  ownPublisher,
  type PageName,
  pageNames,
  textOf,
  titleLines,
  titleSets,
  unnamedAuthor,
  valuesIn,
} from './front-matter-pages';

/**
 * Brings the title pages of a book up to what the form says now; `fresh` are the form's own lines. Every line that says something else
 * than the form would is the author's. It stays in its place, and of what has changed in the form only the words themselves are
 * exchanged in it. `front` takes the place of all blocks before `end`.
 */
export function renewTitlePages(
  book: readonly ManuscriptBlock[],
  fresh: readonly ManuscriptBlock[],
  now: FrontMatter,
): { front: ManuscriptBlock[]; end: number } {
  const newLines = findLines(fresh);
  const newBreak = (): ManuscriptBlock => ({ ...fresh.at(-1)!, id: uid() });
  /** Each line of the form with what the author has put around it. */
  const lines = new Map<LineName, ManuscriptBlock[]>();
  /** Her own pages, by the title page before them. */
  const ownPages = new Map<PageName | undefined, ManuscriptBlock[]>();
  const contents: ManuscriptBlock[] = [];
  const order: LineName[] = [];
  const sets = titleSets(book);

  for (const set of sets.length ? sets : [[]]) {
    const { nameOf, renew } = renewal(blocksOf(book, set), newLines, set === sets[0] ? now : null);
    let lastPage: PageName | undefined;
    const isDedicationNew = newLines.has('dedication') && ![...nameOf.values()].includes('dedication');
    const addPage = (...blocks: ManuscriptBlock[]) => listIn(ownPages, lastPage).push(...blocks);
    for (const { kind, from, to } of set) {
      const page = book.slice(from, to);
      if (isDedicationNew && to === sets.at(-1)!.at(-1)!.to)
        listIn(ownPages, 'dedication').push(...page.splice(startOfChapter(page, nameOf)));
      const end = page.at(-1)!;
      if (kind === 'contents') contents.push(...page);
      else if (kind === 'own') {
        if (page.some(isOwn)) addPage(...page, ...(frontBlock(end) === 'break' ? [] : [newBreak()]));
      } else {
        const waiting: ManuscriptBlock[] = [];
        let around = waiting;
        let blank: ManuscriptBlock[] = [];
        for (const block of page) {
          const name = nameOf.get(block);
          if (name) {
            around = listIn(lines, name);
            const renewed = renew(name, block);
            around.push(...waiting.splice(0), ...(renewed.length ? blank : []), ...renewed);
            lastPage = titleLines[name].page;
          } else if (isWritten(block)) around.push(...blank, block);
          // Those before a line are its distance from the one above.
          blank = name || isWritten(block) || set !== sets[0] ? [] : [...blank, block];
        }
        if (waiting.length) addPage(...waiting, newBreak());
        if (end.type === 'blank-page') addPage(end);
      }
    }
    // An old set behind the present one only adds what the author has written there.
    if (order.length) continue;
    order.push(...inHerOrder([...lines.keys()]));
    for (const [name, line] of newLines) if (!lines.has(name)) lines.set(name, [line]);
  }

  const pages = pageNames.flatMap(page => {
    const written = order.filter(name => titleLines[name].page === page).flatMap(name => lines.get(name) ?? []);
    return [...(written.length ? [...written, newBreak()] : []), ...listIn(ownPages, page)];
  });
  return { front: [...listIn(ownPages, undefined), ...pages, ...contents], end: sets.at(-1)?.at(-1)?.to ?? 0 };
}

/** Where the first chapter begins that follows the last line without heading and page break; a title page holds less than that. */
function startOfChapter(page: readonly ManuscriptBlock[], nameOf: ReadonlyMap<ManuscriptBlock, LineName>): number {
  const start = page.findLastIndex(block => nameOf.has(block)) + 1;
  const own = page.slice(start).filter(isWritten);
  const isLong = own.length > 25 || own.reduce((length, block) => length + textOf(block).length, 0) > 5000;
  return start && isLong ? start : page.length;
}

/** All lines of the form, those that were found as the author has put them, each other one behind the line that it follows. */
function inHerOrder(found: readonly LineName[]): LineName[] {
  const order = [...found];
  for (const [index, name] of lineNames.entries()) {
    if (!order.includes(name)) order.splice(order.indexOf(lineNames[index - 1]!) + 1, 0, name);
  }
  return order;
}

function listIn<Key, Value>(lists: Map<Key, Value[]>, key: Key): Value[] {
  if (!lists.has(key)) lists.set(key, []);
  return lists.get(key)!;
}

const isWritten = (block: ManuscriptBlock) =>
  /^(text|picture)$/.test(frontBlock(block)) || (frontBlock(block) === 'title' && !!textOf(block));
/** Two page breaks with nothing between them are no page that the author wants. */
const isOwn = (block: ManuscriptBlock) => isWritten(block) || block.type === 'blank-page';

/** How the lines of one set of title pages are renewed. Without new values it is an old set behind the present one, which goes. */
function renewal(blocks: readonly ManuscriptBlock[], newLines: ReadonlyMap<LineName, ManuscriptBlock>, now: FrontMatter | null) {
  const found = findLines(blocks);
  const old = valuesIn(found);
  const [halfTitle, imprintTitle] = (['halfTitle', 'imprintTitle'] as const).map(name => found.get(name));
  // The title page may have been corrected by hand and the other two not, a stand-in on one page and not on the next.
  const known = [
    old,
    ...(now ? [now] : []),
    { ...old, title: untitled },
    { ...old, author: unnamedAuthor },
    { ...old, publisher: ownPublisher },
    ...(halfTitle && imprintTitle && isSame(textOf(halfTitle), textOf(imprintTitle)) ? [{ ...old, title: textOf(halfTitle) }] : []),
  ];
  const isForms = (name: LineName, text: string) => known.some(values => isSame(titleLines[name].text(values), text));

  function renew(name: LineName, block: ManuscriptBlock): ManuscriptBlock[] {
    const { fields, isSource } = titleLines[name];
    const line = newLines.get(name);
    // What she has emptied gets no stand-in.
    if (now && line && !textOf(block) && [untitled, unnamedAuthor, ownPublisher].includes(textOf(line))) return [block];
    const isOld = isForms(name, textOf(block)) || (isSource && old[fields[0]!] !== now?.[fields[0]!]);
    const changed = now ? fields.reduce((changed, field) => exchange(changed, old[field], now[field]), block) : block;
    if (!isOld) return [changed];
    return now && line ? [inFormatOf(changed, line)] : [];
  }
  return { nameOf: new Map([...findLines(blocks, isForms)].map(([name, block]) => [block, name])), renew };
}

/** What the form's line says, as the author has set the earlier one. One that has lost its layout gets it back. */
function inFormatOf(earlier: ManuscriptBlock, line: ManuscriptBlock): ManuscriptBlock {
  const [first] = earlier.runs ?? [];
  if (!first || (earlier.frontMatterGapMm === undefined && !earlier.lineHeight)) return line;
  // "Block" over the whole book once took the title pages along.
  const block = earlier.align === 'justify' && line.align === 'center' ? { ...earlier, align: line.align } : earlier;
  const text = runsText(line.runs);
  return runsText(earlier.runs) === text ? block : { ...block, runs: [{ ...first, text }] };
}

/** Blanks don't count, but a line break is one that the author has set. */
const isSame = (one: string, other: string) => withoutBlanks(one) === withoutBlanks(other);
const withoutBlanks = (text: string) => text.trim().replace(/[^\S\n]+/g, '');

/** Puts the new words in the place of the old ones, in their formatting. A line that lacks the old ones, or has the new, stays. */
function exchange(block: ManuscriptBlock, old: string, now: string): ManuscriptBlock {
  const text = runsText(block.runs);
  const found = old && old !== now ? placeOf(text, old) : null;
  if (!found || placeOf(text, now)) return block;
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
