import { frontBlock, type ManuscriptBlock, runsText, uid } from '../../core/model/published';
import { literally } from '../../lib/text';
import { untitled } from '../../works/published';
import {
  blocksOf,
  type FrontMatter,
  findLines,
  type LineName,
  namesOn,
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
  const sets = titleSets(book);

  for (const set of sets) {
    const { nameOf, renew } = renewal(blocksOf(book, set), newLines, set === sets[0] ? now : null);
    let lastPage: PageName | undefined;
    const addPage = (...blocks: ManuscriptBlock[]) => listIn(ownPages, lastPage).push(...blocks);
    for (const { kind, from, to } of set) {
      const page = book.slice(from, to);
      const end = page.at(-1)!;
      if (kind === 'contents') contents.push(...page);
      else if (kind === 'own') {
        if (page.some(isOwn)) addPage(...page, ...(frontBlock(end) === 'break' ? [] : [newBreak()]));
      } else {
        const waiting: ManuscriptBlock[] = [];
        let around = waiting;
        page.forEach((block, index) => {
          const name = nameOf.get(block);
          const next = page[index + 1];
          if (name) {
            around = listIn(lines, name);
            around.push(...waiting.splice(0), ...renew(name, block));
            lastPage = titleLines[name].page;
          } else if (isWritten(block) || (next && frontBlock(block) !== 'break' && isWritten(next) && !nameOf.has(next)))
            around.push(block);
        });
        if (waiting.length) addPage(...waiting, newBreak());
        if (end.type === 'blank-page') addPage(end);
      }
    }
  }

  const pages = pageNames.flatMap(page => {
    const written = namesOn(page).flatMap(name => lines.get(name) ?? newLines.get(name) ?? []);
    return [...(written.length ? [...written, newBreak()] : []), ...listIn(ownPages, page)];
  });
  return { front: [...listIn(ownPages, undefined), ...pages, ...contents], end: sets.at(-1)?.at(-1)?.to ?? 0 };
}

function listIn<Key, Value>(lists: Map<Key, Value[]>, key: Key): Value[] {
  if (!lists.has(key)) lists.set(key, []);
  return lists.get(key)!;
}

const isWritten = (block: ManuscriptBlock) => frontBlock(block) === 'text' || (frontBlock(block) === 'title' && !!textOf(block));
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
    const isOld = isForms(name, textOf(block)) || (isSource && old[fields[0]!] !== now?.[fields[0]!]);
    if (isOld) return now && line ? [line] : [];
    return [now ? fields.reduce((changed, field) => exchange(changed, old[field], now[field]), block) : block];
  }
  return { nameOf: new Map([...findLines(blocks, isForms)].map(([name, block]) => [block, name])), renew };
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
