import { type EditorState, type Mark, marksAhead, type SheetNode } from '../../core/editor/published';

/** How the text looks where the author is: at the caret, or at the start of the selection. */
export interface SheetFormat {
  block: 'p' | 'h1' | 'h2' | 'h3' | 'blockquote';
  align: string | null;
  lineHeight: string | null;
  /** As the marks say it; null where the text has the sheet's own. */
  size: string | null;
  family: string | null;
  /** Marks that a click on their button would take away. */
  marks: ReadonlySet<string>;
}

const toggled = ['strong', 'em', 'underline', 'strike'];
/** A longer selection is judged by its start: it may be the whole book. */
const longest = 5000;

export function formatAtSelection(state: EditorState): SheetFormat {
  const { doc, selection, storedMarks, schema } = state;
  const { from, to, empty } = selection;
  // With everything selected, or an image, the position lies between blocks.
  const $from = selection.$from.parent.isTextblock ? selection.$from : firstTextPosition(doc, from);
  const textBlock = $from.parent.isTextblock ? $from.parent : null;
  const marks = empty ? (marksAhead(state) ?? storedMarks ?? $from.marks()) : ($from.nodeAfter?.marks ?? $from.marks());
  const markValue = (name: string, attribute: string): string | null =>
    marks.find((mark: Mark) => mark.type.name === name)?.attrs[attribute] ?? null;
  const end = Math.min(to, from + longest);
  const carries = (name: string) =>
    empty ? marks.some(mark => mark.type.name === name) : doc.rangeHasMark(from, end, schema.marks[name]!);
  const inQuote = Array.from({ length: $from.depth }, (_, depth) => $from.node(depth + 1)).some(node => node.type.name === 'blockquote');
  return {
    block: inQuote ? 'blockquote' : blockName(textBlock),
    align: textBlock?.attrs.textAlign ?? null,
    lineHeight: textBlock?.attrs.lineHeight ?? null,
    size: markValue('fontSize', 'size'),
    family: markValue('fontFamily', 'family'),
    marks: new Set(toggled.filter(carries)),
  };
}

function firstTextPosition(doc: SheetNode, from: number) {
  let found = -1;
  doc.nodesBetween(from, Math.min(doc.content.size, from + longest), (node, position) => {
    if (found < 0 && node.isTextblock) found = position + 1;
    return found < 0;
  });
  return doc.resolve(found < 0 ? from : found);
}

function blockName(node: SheetNode | null): SheetFormat['block'] {
  const level: number = node?.type.name === 'heading' ? node.attrs.level : 0;
  return level === 1 || level === 2 || level === 3 ? `h${level}` : 'p';
}

/** Whether the first texts of the selection are set in more than one family; `base` is that of text without a mark. */
export function hasMixedFamilies({ doc, selection }: EditorState, base: string, keyOf: (family: string) => string): boolean {
  const keys = new Set<string>();
  let texts = 0;
  doc.nodesBetween(selection.from, Math.min(selection.to, selection.from + longest), node => {
    if (texts >= 100 || keys.size > 1) return false;
    if (!node.isText) return true;
    texts++;
    keys.add(keyOf(node.marks.find(mark => mark.type.name === 'fontFamily')?.attrs.family ?? base));
    return false;
  });
  return keys.size > 1;
}

/** Whether what this list of the Start tab sets differs within the selection. A size is that of the running text. */
export function isMixed({ doc, selection }: EditorState, list: string): boolean {
  const found = new Set<unknown>();
  doc.nodesBetween(selection.from, selection.to, (node, _, parent) => {
    const isTitle = (node.isText ? parent! : node).type.name === 'heading';
    if (node.isTextblock && list === 'blockStyle') found.add(blockName(node));
    else if (node.isTextblock && list === 'lineHeight' && !isTitle) found.add(node.attrs.lineHeight);
    else if (node.isText && (list === 'fontFamily' || (list === 'fontSize' && !isTitle)) && !markOf(node, 'dropCap')) {
      found.add(Object.values(markOf(node, list)?.attrs ?? {})[0]);
    }
    return found.size < 2;
  });
  return found.size > 1;
}

const markOf = ({ marks }: SheetNode, name: string) => marks.find(({ type }) => type.name === name);
