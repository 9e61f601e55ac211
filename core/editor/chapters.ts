import { isHistoryTransaction } from 'prosemirror-history';
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { type EditorState, Plugin, Selection } from 'prosemirror-state';
import { unicodeWordCount } from '../model/published';
import { isEmptyLine } from './formatting/chosen-look';
import { setInLook } from './formatting/look';
import type { ChapterEntry, ChapterRange, EditorLike } from './published';
import { scrollWindowBy } from './sheet/in-view';
import { liveSheet } from './sheet/live-sheet';
import * as plain from './sheet/plain-sheet';

type Editor = EditorLike | null | undefined;

const prologue: ChapterEntry = { title: 'Auftakt / Prolog', headingTag: 'h2', wordCount: 0 };

export function startsChapter(block: Node): boolean {
  return block.type.name === 'heading' && (block.attrs.level ?? 1) <= 3;
}

let listed: { doc: Node; chapters: readonly ChapterEntry[] } | null = null;

/** The chapters of a text with their word counts; the same list object while the document is the same. */
export function getChaptersCompat(editor?: Editor): readonly ChapterEntry[] {
  const doc = (editor ?? liveSheet())?.state?.doc;
  if (!doc) return plainChapters();
  if (listed?.doc !== doc) {
    listed = {
      doc,
      chapters: gather(doc.children, block => ({
        headingTag: startsChapter(block) ? `h${block.attrs.level ?? 2}` : null,
        text: block.textContent,
        words: blockWords(block),
      })),
    };
  }
  return listed.chapters;
}

function plainChapters(): ChapterEntry[] {
  return gather([...(plain.sheetElement()?.children ?? [])] as HTMLElement[], element => {
    // biome-ignore lint/performance/useDomNodeTextContent: list items and line breaks separate words only here.
    const text = element.innerText;
    return { headingTag: /^H[123]$/i.test(element.tagName) ? element.tagName.toLowerCase() : null, text, words: unicodeWordCount(text) };
  });
}

/** A heading opens a chapter; whatever comes before the first one is the prologue. */
function gather<T>(blocks: readonly T[], read: (block: T) => { headingTag: string | null; text: string; words: number }): ChapterEntry[] {
  const chapters: ChapterEntry[] = [];
  for (const block of blocks) {
    const { headingTag, text, words } = read(block);
    if (headingTag) chapters.push({ title: cleanTitle(text) || `Kapitel ${chapters.length + 1}`, headingTag, wordCount: 0 });
    else if (!chapters.length) chapters.push({ ...prologue });
    chapters.at(-1)!.wordCount += words;
  }
  return chapters;
}

function cleanTitle(text: string): string {
  return text.replace(/^[-\s#§]+|[-\s#§]+$/g, '');
}

const wordsOf = new WeakMap<Node, number>();

function blockWords(block: Node): number {
  let words = wordsOf.get(block);
  if (words === undefined) wordsOf.set(block, (words = unicodeWordCount(block.textBetween(0, block.content.size, '\n', '\n'))));
  return words;
}

export function findChapterRanges(editor?: Editor): ChapterRange[] {
  const doc = (editor ?? liveSheet())?.state?.doc;
  if (!doc) return [];
  const starts: number[] = [];
  doc.forEach((block, offset) => {
    if (startsChapter(block) || offset === 0) starts.push(offset);
  });
  return starts.map((from, index) => ({ index, from, to: starts[index + 1] ?? doc.content.size }));
}

/** In words. Below the title of the book or of a part stand fewer. */
const shortestChapter = 20;

/** The level of a new chapter: `usual`, unless the chapters of the book have titles of another level. */
export function chapterLevel(state: EditorState, usual: 1 | 2): number {
  const isSection = window.TintenkateChapterMode?.isActive();
  const all = isSection ? window.ManuscriptCore!.listChapters() : getChaptersCompat({ state });
  const titles = all.filter(({ title }) => title !== prologue.title);
  const chapters = titles.filter(({ wordCount }) => wordCount >= shortestChapter);
  const levels = (chapters.length ? chapters : titles.slice(-1)).map(({ headingTag }) => Number(headingTag[1]));
  // All text of a chapter may stand in its sections.
  const largest = titles.some(({ headingTag }) => headingTag === 'h2') ? 2 : 3;
  return levels.includes(usual) || !levels.length ? usual : Math.min(...levels, largest);
}

/** Adds a chapter at the end of the text and puts the caret below its heading. */
export function appendChapter(_ignored?: unknown, title?: string): boolean {
  const name = title?.trim() || 'Neues Kapitel';
  const view = liveSheet()?.view;
  if (!view) return plain.appendChapter(name);
  const { doc, schema, tr } = view.state;
  const { heading, paragraph } = schema.nodes;
  const chapter = Fragment.from([heading!.create({ level: chapterLevel(view.state, 2) }, schema.text(name)), paragraph!.create()]);
  view.dispatch(tr.insert(doc.content.size, setInLook(view.state, chapter, doc.content.size)));
  view.focus();
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
  return true;
}

/** Puts a copy right behind the chapter; its heading loses inline formatting and gains "(Kopie)". */
export function duplicateChapterByIndex(editor: Editor, index: number): boolean {
  const view = (editor ?? liveSheet())?.view;
  const range = findChapterRanges(editor)[index];
  if (!view || !range || range.from === range.to) return false;
  const blocks = [...view.state.doc.slice(range.from, range.to).content.content];
  const heading = blocks[0]!;
  if (heading.type.name === 'heading') {
    const title = `${heading.textContent.trim().replace(/\s*\(Kopie\)$/i, '')} (Kopie)`;
    const copy = heading.type.create(heading.attrs, view.state.schema.text(title), heading.marks);
    blocks[0] = setInLook(view.state, Fragment.from(copy), range.to).firstChild!;
  }
  view.dispatch(view.state.tr.insert(range.to, blocks));
  view.focus();
  return true;
}

/** Swaps two neighbouring chapters in one step. The caret stays in its sentence, and the sentence in its place in the window. */
export function moveChapterByIndex(editor: Editor, index: number, direction?: number): boolean {
  const view = (editor ?? liveSheet())?.view;
  const ranges = findChapterRanges(editor);
  const from = Number(index) || 0;
  const to = Number(direction) < 0 ? from - 1 : from + 1;
  const lower = ranges[Math.min(from, to)];
  const higher = ranges[Math.max(from, to)];
  if (!view || !lower || !higher) return false;
  const { doc, selection, tr } = view.state;
  const blocks = (range: ChapterRange) => doc.slice(range.from, range.to).content;
  // Only the chapter without the caret is taken out and put in again: what points into the other one goes on pointing there.
  const isInHigher = selection.head >= higher.from && selection.head < higher.to;
  if (isInHigher) tr.insert(higher.to, blocks(lower)).delete(lower.from, lower.to);
  else tr.delete(higher.from, higher.to).insert(lower.from, blocks(higher));
  const caretTop = () => view.coordsAtPos(view.state.selection.head).top;
  const before = caretTop();
  view.dispatch(tr);
  view.focus();
  scrollWindowBy(caretTop() - before, 'instant');
  return true;
}

/** Deletes a chapter in one undoable step; the only chapter leaves an empty paragraph. */
export function deleteChapterByIndex(editor: Editor, index: number): boolean {
  const view = (editor ?? liveSheet())?.view;
  const ranges = findChapterRanges(editor);
  const range = ranges[Number(index) || 0];
  if (!view || !range) return false;
  const { schema, tr } = view.state;
  const rest = ranges.length === 1 ? Fragment.from(schema.nodes.paragraph!.create()) : Fragment.empty;
  view.dispatch(tr.replace(range.from, range.to, new Slice(rest, 0, 0)));
  return true;
}

/**
 * Leaves an empty line where a chapter was cut or dragged out from its title to its last word. The framework keeps the title, which would be
 * a chapter without a name. Who deletes all that may want to write it anew, and keeps the title; so does the chapter with which the sheet
 * begins, because it may be the one that is open alone.
 */
export function cutChapterPlugin() {
  return new Plugin({
    appendTransaction(transactions, { selection: cut }, { doc, schema, tr }) {
      const isCut = transactions.some(each => /^(cut|drop)$/.test(each.getMeta('uiEvent'))) && !cut.$from.sameParent(cut.$to);
      if (!isCut) return null;
      const $from = doc.resolve(transactions.reduce((place, { mapping }) => mapping.map(place, -1), cut.from));
      if ($from.depth !== 1 || !$from.index(0) || !startsChapter($from.parent) || $from.parent.content.size) return null;
      const next = doc.children.slice($from.indexAfter(0)).find(block => startsChapter(block) || !isEmptyLine(block));
      return !next || startsChapter(next) ? tr.setNodeMarkup($from.before(), schema.nodes.paragraph, null) : null;
    },
  });
}

/** Who marks text up to the start of the next title has marked nothing of that. Whatever takes the place of the text leaves it a title. */
export function nextTitlePlugin() {
  return new Plugin({
    appendTransaction(transactions, { selection: { $to, from, to } }, { doc, tr }) {
      const { parent: title, parentOffset, depth } = $to;
      if (parentOffset || depth !== 1 || !startsChapter(title) || transactions.some(isHistoryTransaction)) return null;
      // A line end that is marked alone is meant to go.
      if (to - from <= 2) return null;
      const $title = doc.resolve(transactions.reduce((place, { mapping }) => mapping.map(place), $to.pos));
      if (!$title.parentOffset || !$title.nodeAfter?.isInline) return null;
      // The text may have begun in a quotation or a list, where no title belongs.
      const words = $title.parent.content.cut($title.parentOffset);
      return tr.insert($title.after(1), title.type.create(title.attrs, words)).delete($title.pos, $title.end());
    },
  });
}
