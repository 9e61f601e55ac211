import { Fragment, type Mark, type Node, type ResolvedPos } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { Transform } from 'prosemirror-transform';
import { mostCommon } from '../../../lib/most-common';
import { endsSentence } from '../../model/published';
import { chosenLook, isEmptyLine, isFont, isSetApart, type Look, plainLook } from './chosen-look';
import { linesNear } from './lines-near';
import { points } from './text-size';

export type { Look } from './chosen-look';

// How does text look here? Whatever brings text into the book asks this file, and nothing else guesses: a paragraph looks like most of those near
// it, a heading like the nearest one of its level.

/** In paragraphs. A letter in its own font is shorter, and a chapter that was set differently is further away. */
const near = 25;

/** How a new paragraph, or a heading of this level, looks at this place. A book without text has the look that was chosen in its empty line. */
export function lookAt(state: EditorState, position: number, level?: number): Look {
  const $place = state.doc.resolve(position);
  if (level) return titleLook(state, $place, level);
  const lines: Node[] = [];
  for (const line of linesNear($place)) if (lines.push(line) === near) break;
  // At the start of a chapter or scene, a few centred lines are those of title pages and mottos. A book of poems has more.
  const areFew = lines.length < near && beginsScene($place) && !isSetApart($place.parent);
  const text = areFew ? lines.filter(line => !isSetApart(line)) : lines;
  return areTitle(text) ? withoutTitle(chosenLook(state)) : lookOf(text);
}

const beginsScene = ($place: ResolvedPos) =>
  /^(heading|sceneDivider)$/.test($place.doc.children.slice(0, $place.index(0)).findLast(block => !isEmptyLine(block))?.type.name ?? '');

/** The first heading of its level has the font of the others, or else that of the text. */
function titleLook(state: EditorState, $place: ResolvedPos, level: number): Look {
  const [same] = linesNear($place, new RegExp(`^h${level}$`));
  if (same) return lookOf([same]);
  const [other] = linesNear($place, /^h\d$/);
  const { marks } = other ? lookOf([other]) : lookAt(state, $place.pos);
  return { ...plainLook, marks: marks.filter(({ type }) => type.name === 'fontFamily') };
}

/** Letters of more than 14 points. */
const isLarge = ({ attrs }: Mark) => points(attrs.size ?? '') > 14;

/** Whether these lines are no text yet, but a title, a dedication or a motto: few words that are set apart, or large without a sentence. */
function areTitle(lines: readonly Node[]): boolean {
  const sentences = lines.filter(({ textContent }) => endsSentence(textContent));
  const letters = lines.reduce((sum, { content }) => sum + content.size, 0);
  const isTitle = (line: Node) => isSetApart(line) || (!sentences.includes(line) && line.children.some(({ marks }) => marks.some(isLarge)));
  return letters < 100 && sentences.length < 3 && lines.every(isTitle);
}

/** What was chosen for a title that comes first is not meant for the text below, except for its font. */
const withoutTitle = (look: Look): Look => ({
  ...look,
  marks: look.marks.filter(mark => !isLarge(mark)),
  textAlign: isSetApart({ attrs: look }) ? null : look.textAlign,
});

/** That of what the author types next. */
export function lookAtCaret(state: EditorState): Look {
  const { parent, pos } = state.selection.$from;
  return lookAt(state, pos, parent.type.name === 'heading' ? parent.attrs.level : undefined);
}

/** What most letters of these lines have. */
function lookOf(lines: readonly Node[]): Look {
  const texts = lines.flatMap(line => line.children.map(text => ({ line, text })));
  const most = (read: (line: Node, text: Node) => string | null): string | null =>
    mostCommon(texts.map(({ line, text }) => [read(line, text), text.nodeSize] as const)) ?? null;
  const { fontFamily, fontSize } = lines[0]!.type.schema.marks;
  const family = most((_, { marks }) => fontFamily!.isInSet(marks)?.attrs.family ?? null);
  const size = most((_, { marks }) => fontSize!.isInSet(marks)?.attrs.size ?? null);
  return {
    marks: [...(family ? [fontFamily!.create({ family })] : []), ...(size ? [fontSize!.create({ size })] : [])],
    textAlign: most(({ attrs }) => attrs.textAlign),
    lineHeight: most(({ attrs }) => attrs.lineHeight),
  };
}

/** Whether the caret stands in a paragraph or heading that waits for its first words. */
export const isAtFirstWords = ({ parent }: ResolvedPos) => isEmptyLine(parent) || (parent.type.name === 'heading' && !parent.content.size);

/** The marks of what is typed next into the empty line at the caret; null anywhere else, and where some have been chosen. */
export function marksAhead(state: EditorState): readonly Mark[] | null {
  const { $from, empty } = state.selection;
  return empty && !state.storedMarks && isAtFirstWords($from) ? lookAtCaret(state).marks : null;
}

/** Whether a text begins here instead of going on: nothing but empty lines stands between this paragraph and something else. */
export function beginsText($from: ResolvedPos): boolean {
  const { doc, parent, depth } = $from;
  if (depth !== 1 || parent.type.name !== 'paragraph' || parent.attrs.textbox) return false;
  const above = doc.children.slice(0, $from.index(0)).findLast(block => !isEmptyLine(block));
  return above?.type.name !== 'paragraph' || above.attrs.textbox;
}

/**
 * Text from elsewhere as it looks at this place, or at the selection: words like those around them, paragraphs like the text there, headings like
 * the others. Bold, italics and whatever it has of its own stay. Not for text that was copied from a sheet.
 */
export function setInLook(state: EditorState, content: Fragment, position?: number): Fragment {
  const place = position ?? state.selection.from;
  const text = lookAround(state, content.childCount > 1, position);
  const set = (node: Node, look: Look): Node => {
    if (node.isText) return node.mark(withMissing(node.marks, look.marks));
    if (node.type.spec.code) return node;
    const own = node.type.name === 'heading' ? lookAt(state, place, node.attrs.level) : look;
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
export function layOut(tr: Transform, $from: ResolvedPos, look: Omit<Look, 'marks'>) {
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

/** Words look like those around them, or as was chosen for them, and paragraphs like the text near. */
function lookAround(state: EditorState, isWhole: boolean, position?: number): Look {
  const { selection, storedMarks, doc } = state;
  const $place = position === undefined ? selection.$from : doc.resolve(position);
  const chosen = position === undefined ? storedMarks : null;
  const { parent } = $place;
  if (isWhole || !parent.isTextblock || (isAtFirstWords($place) && !chosen)) return lookAt(state, $place.pos);
  // A selected passage may begin with a larger word.
  const marks = chosen ?? (position === undefined ? selection.$to : $place).marks();
  return { marks: marks.filter(isFont), textAlign: parent.attrs.textAlign, lineHeight: parent.attrs.lineHeight };
}
