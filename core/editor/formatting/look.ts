import { Fragment, type Mark, type Node, type ResolvedPos, type Schema } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { Transform } from 'prosemirror-transform';
import { mostCommon } from '../../../lib/most-common';
import { isSetApart } from '../../model/published';
import { chosenLook, isEmptyLine, isFont, type Look, plainLook } from './chosen-look';
import { areText, type Line, type LineKind, largestText, linesAbove, linesBelow, type Run, sheetLine } from './lines-near';
import { points } from './text-size';

export type { Look } from './chosen-look';

// How does text look here? Whatever brings text into the book asks this file, and nothing else guesses. A new line looks like the nearest lines
// of its own kind, above it or else below. A title page, a small note and a motto are kinds of their own, which set the look of nothing else.

/** How far text is read, in blocks: further than a letter in its own font goes, and not into chapters that were set differently. */
const near = 60;

/** The same for titles: further than a chapter goes. */
const far = 1000;

/** In points; that of the book where these marks tell none. */
export const sizeIn = (marks: readonly Mark[]) => points(marks.find(({ type }) => type.name === 'fontSize')?.attrs.size ?? '') || 12;

/**
 * How a new line of this kind looks at this place, in a text block or between two blocks. Where the sheet holds only a section, the rest of the
 * book counts too. A book without text has the look that was chosen in its empty line.
 */
export function lookAt(state: EditorState, position: number, kind: LineKind = 'text'): Look {
  const { doc, schema } = state;
  const $place = doc.resolve(position);
  const index = $place.index(0);
  const isTitle = kind.startsWith('h');
  const item = isTitle ? null : itemBeside($place);
  if (item) return lookOf([item], schema);
  const above = linesAbove(doc, index);
  const below = linesBelow(doc, $place.depth ? index + 1 : index);
  const found = isTitle
    ? titleLook(above, below, kind, schema)
    : (textLook(above, kind, schema) ?? pictureBookLook(state, index, kind) ?? textLook(below, kind, schema));
  if (found) return found;
  return isTitle ? inFontOf(lookAt(state, position)) : lookBeforeText(state, index);
}

/** That of what the author types next. */
export const lookAtCaret = (state: EditorState): Look => lookAt(state, state.selection.from, kindAt(state.selection.$from));

function kindAt({ parent }: ResolvedPos): LineKind {
  if (parent.type.name === 'heading') return `h${parent.attrs.level}`;
  return isSetApart(parent.attrs.textAlign) ? 'verse' : 'text';
}

/** An item of a list looks like its neighbour, whatever the text around has. */
function itemBeside($place: ResolvedPos): Line | null {
  if ($place.depth < 3 || $place.node(-1).type.name !== 'list_item') return null;
  const list = $place.node(-2);
  const index = $place.index(-2);
  const lineIn = (item: Node | null) => item && sheetLine(item.firstChild!);
  return lineIn(list.maybeChild(index - 1)) ?? lineIn(list.maybeChild(index + 1));
}

function nearest(lines: Iterable<Line | null>, count: number): Line[] {
  const found: Line[] = [];
  let left = count;
  for (const line of lines) {
    if (line) found.push(line);
    if (!--left) break;
  }
  return found;
}

/** In letters. */
const longestNote = 60;

/** What most of the running text has: a letter in small type is no other book. */
function textLook(lines: Iterable<Line | null>, kind: LineKind, schema: Schema): Look | null {
  const found = nearest(lines, near);
  const text = found.filter(line => line.kind === 'text');
  const verses = found.filter(line => line.kind === 'verse');
  const length = (some: readonly Line[]) => some.reduce((sum, { words }) => sum + words.length, 0);
  if (length(verses) >= 2 * length(text) && verses.length) {
    const look = lookOf(verses, schema);
    if (kind === 'verse') return look;
    // Between centred poems the short lines in small letters of their own are notes. But a motto above the first sentences is no poem.
    const areNotes = text.length > 0 && text.every(({ words, runs }) => words.length <= longestNote && runs.some(({ size }) => size));
    if (areNotes && sizeIn(lookOf(text, schema).marks) < sizeIn(look.marks)) return { ...look, textAlign: null };
  }
  return text.length ? lookOf(text, schema) : null;
}

/**
 * The first pages of a picture book can't be told from title pages with a motto, but they have more sentences. One more centred line looks like
 * those, and any line where they are too large for a motto.
 */
function pictureBookLook({ doc, schema }: EditorState, index: number, kind: LineKind): Look | null {
  const sentences = nearest(linesAbove(doc, index, true), near).filter(line => line.kind === 'verse' && areText(line.words));
  if (sentences.length < 3) return null;
  const look = lookOf(sentences, schema);
  return kind === 'verse' || sizeIn(look.marks) > largestText ? look : null;
}

const levelOf = (kind: LineKind) => Number(kind.slice(1));

/** More letters than stand on a title page, also without a sentence. */
const textLength = 100;

/**
 * The titles of this level and above among the lines, at least those of chapters, and whether text stands below them: the book and its parts
 * have titles of their own, with none.
 */
function* titlesIn(lines: Iterable<Line | null>, level = 2): Generator<{ title: Line; hasText: boolean }> {
  let length = 0;
  let left = far;
  for (const line of lines) {
    if (!left--) return;
    if (!line) continue;
    if (!line.kind.startsWith('h')) length += areText(line.words) ? textLength : line.words.length;
    else if (levelOf(line.kind) <= Math.max(2, level)) {
      yield { title: line, hasText: length >= textLength };
      length = 0;
    }
  }
}

/** The look of the nearest chapter title of this level, above or else below, or at least the font of another one. */
function titleLook(above: Iterable<Line | null>, below: Iterable<Line | null>, kind: LineKind, schema: Schema): Look | null {
  const titles = [...titlesIn(above, levelOf(kind))];
  const chapters = titles.filter(({ hasText }) => hasText);
  if (!chapters.some(({ title }) => title.kind === kind)) chapters.push(...titlesIn(below, levelOf(kind)));
  const same = chapters.find(({ title }) => title.kind === kind);
  if (same) return lookOf([same.title], schema);
  const [other] = chapters.length ? chapters : titles;
  return other ? inFontOf(lookOf([other.title], schema)) : null;
}

const inFontOf = ({ marks }: Look): Look => ({ ...plainLook, marks: marks.filter(({ type }) => type.name === 'fontFamily') });

/** What most of these lines have. */
function lookOf(lines: readonly Line[], schema: Schema): Look {
  const most = <Value>(pick: (line: Line, run: Run) => Value): Value =>
    mostCommon(lines.flatMap(line => line.runs.map(run => [pick(line, run), run.length] as const)))!;
  const { fontFamily, fontSize } = schema.marks;
  const family = most((_, run) => run.family);
  const size = most((_, run) => run.size);
  return {
    marks: [...(family ? [fontFamily!.create({ family })] : []), ...(size ? [fontSize!.create({ size })] : [])],
    textAlign: most(({ textAlign }) => textAlign),
    lineHeight: most(({ lineHeight }) => lineHeight),
  };
}

function lookBeforeText(state: EditorState, index: number): Look {
  const { marks, textAlign, lineHeight } = chosenLook(state);
  // A line height for the whole book is also that of its headings.
  const heading = state.doc.children.slice(0, index).findLast(({ type, attrs }) => type.name === 'heading' && attrs.lineHeight);
  return {
    marks: marks.filter(({ attrs }) => !(points(attrs.size ?? '') > largestText)),
    textAlign: isSetApart(textAlign) ? null : textAlign,
    lineHeight: lineHeight ?? heading?.attrs.lineHeight ?? null,
  };
}

/** Whether the caret stands in a paragraph or heading that waits for its first words. */
export const isAtFirstWords = ({ parent }: ResolvedPos) => isEmptyLine(parent) || (parent.type.name === 'heading' && !parent.content.size);

/** The level of a new chapter at this place: `usual`, unless those above have another, or else the next one below. */
export function chapterLevel({ doc }: EditorState, position: number, usual: 1 | 2): 1 | 2 | 3 {
  const index = doc.resolve(position).index(0);
  const titles = [...titlesIn(linesAbove(doc, index))];
  // Diaries and poems may have small titles alone.
  if (!titles.length) titles.push(...titlesIn(linesAbove(doc, index), 3));
  const chapters = titles.filter(({ hasText }) => hasText);
  const [next] = chapters.length ? [] : titlesIn(linesBelow(doc, index));
  if (next) chapters.push(next);
  const levels = (chapters.length ? chapters : titles).map(({ title }) => levelOf(title.kind));
  return levels.includes(usual) || !levels.length ? usual : (Math.min(...levels) as 1 | 2 | 3);
}

/** The marks of what is typed next into the empty line at the caret; null anywhere else, and where some have been chosen. */
export function marksAhead(state: EditorState): readonly Mark[] | null {
  const { $from, empty } = state.selection;
  return empty && !state.storedMarks && isAtFirstWords($from) ? lookAtCaret(state).marks : null;
}

/**
 * Whether a text begins here instead of going on: nothing but empty lines stands between this paragraph and something else. In a list each
 * item does.
 */
export function beginsText(doc: Node, $from: ResolvedPos): boolean {
  if ($from.parent.type.name !== 'paragraph') return false;
  if ($from.depth !== 1) return $from.node(-1).type.name === 'list_item';
  if ($from.parent.attrs.textbox) return false;
  let above = $from.index(0) - 1;
  while (above > 0 && isEmptyLine(doc.child(above))) above--;
  return above < 0 || doc.child(above).type.name !== 'paragraph' || doc.child(above).attrs.textbox;
}

/**
 * Text from elsewhere as it looks at this place, or at the selection: words like those around them, paragraphs like the text there, headings like
 * the others. Bold, italics and whatever it has of its own stay. Not for text that was copied from a sheet.
 */
export function setInLook(state: EditorState, content: Fragment, position?: number): Fragment {
  const place = position ?? state.selection.from;
  const text = lookAround(state, content.childCount > 1, position);
  const titles = new Map<number, Look>();
  const titleOf = (level: number) => {
    if (!titles.has(level)) titles.set(level, lookAt(state, place, `h${level}`));
    return titles.get(level)!;
  };
  const set = (node: Node, look: Look): Node => {
    if (node.isText) return node.mark(withMissing(node.marks, look.marks));
    if (node.type.spec.code) return node;
    const own = node.type.name === 'heading' ? titleOf(node.attrs.level) : look;
    const inside = Fragment.from(node.children.map(child => set(child, own)));
    if (!/^(paragraph|heading)$/.test(node.type.name)) return node.copy(inside);
    const { textAlign, lineHeight } = node.attrs;
    return node.type.create(
      { ...node.attrs, textAlign: textAlign ?? own.textAlign, lineHeight: lineHeight ?? own.lineHeight },
      inside,
      node.marks,
    );
  };
  return Fragment.from(content.content.map(node => set(node, text)));
}

/** Those marks and the ones of `others` of which it has none. */
export const withMissing = (marks: readonly Mark[], others: readonly Mark[]): readonly Mark[] =>
  others.reduce((own, mark) => (mark.type.isInSet(own) ? own : mark.addToSet(own)), marks);

/** Gives the paragraph at the caret what it has not got of its own. */
export function layOut(tr: Transform, $from: ResolvedPos, look: Look) {
  for (const name of ['textAlign', 'lineHeight'] as const) {
    if (look[name] && !$from.parent.attrs[name]) tr.setNodeAttribute($from.before(), name, look[name]);
  }
}

/** Gives the text of the block at this place those marks of which it has no other. */
export function addMissing(tr: Transform, position: number, marks: readonly Mark[]) {
  tr.doc.nodeAt(position)!.forEach((text, offset) => {
    const start = position + 1 + offset;
    for (const mark of marks) if (!mark.type.isInSet(text.marks)) tr.addMark(start, start + text.nodeSize, mark);
  });
}

/** Words look like those around them. `isWhole` says that paragraphs come: they are running text also where a title stands. */
function lookAround(state: EditorState, isWhole: boolean, position?: number): Look {
  const { selection, storedMarks, doc } = state;
  const $from = position === undefined ? selection.$from : doc.resolve(position);
  // A selected passage may begin with a larger word.
  const $to = position === undefined ? selection.$to : $from;
  const { type, attrs, isTextblock } = $from.parent;
  const ahead = lookAt(state, $from.pos, kindAt($from));
  if (!isTextblock) return ahead;
  const isEmpty = isAtFirstWords($from);
  const chosen = position === undefined && selection.empty ? storedMarks : null;
  const marks = (chosen ?? (isEmpty ? ahead.marks : $to.marks())).filter(isFont);
  const isHeading = type.name === 'heading';
  if (isHeading && isWhole) return lookAt(state, $from.pos);
  if (!isHeading && (isWhole || isEmpty) && sizeIn(marks) > largestText) return ahead;
  if (isSetApart(attrs.textAlign)) return { ...ahead, marks };
  const given = isEmpty ? ahead : plainLook;
  return { marks, textAlign: attrs.textAlign ?? given.textAlign, lineHeight: attrs.lineHeight ?? given.lineHeight };
}
