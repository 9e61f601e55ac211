import { asUndoStep, type EditorFacade, liveEditor, type SheetNode } from '../../core/editor/published';
import { saveChange, sheetAround } from '../../frame/published';
import { escapeXml } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import type { ParkedText } from '../published';

// Taking text out of the sheet and putting it back. With a live editor each is one transaction; only a plain sheet is cut by hand.

/** What is selected, and the way to take it out. */
export interface Passage {
  text: string;
  /** See `ParkedText`. */
  verses?: number[];
  /** Whether it still stands where it was selected, and nothing may have changed it. */
  isCurrent(): boolean;
  /** False or an exception when the text is still there. `id` is that of its item; `onTurn` is that of `insertParkedTextAtCaret`. */
  cut(id: string, onTurn: (isInBook: boolean) => void): boolean;
}

const isTestMode = () => !!window.TintenkateEditor2?.isEnabled();

/** Where the test mode has cut last. It holds only while the document is this very one. */
let lastPlace: { id: string; doc: WeakRef<SheetNode>; position: number } | null = null;

/** The last selection or caret on a plain sheet, which has no editor to keep it while the focus is elsewhere. */
let remembered: Range | null = null;

/** Keeps the selection of a plain sheet; one that lies elsewhere changes nothing. */
export function rememberEditorSelection() {
  const selection = liveEditor() ? null : getSelection();
  if (selection?.rangeCount && sheetAround(selection.getRangeAt(0).commonAncestorContainer))
    remembered = selection.getRangeAt(0).cloneRange();
}

/** Null when nothing is selected in the sheet. */
export function selectedPassage(): Passage | null {
  const editor = liveEditor();
  if (editor) return passageOfEditor(editor);
  rememberEditorSelection();
  const range = remembered;
  const sheet = range && sheetAround(range.commonAncestorContainer);
  if (!sheet || range.collapsed) return null;
  const copy = el('div', {}, range.cloneContents());
  for (const end of copy.querySelectorAll('br,p,h1,h2,h3,h4,h5,h6,pre')) end.after('\n');
  const before = range.toString();
  return {
    text: copy.textContent.trim(),
    isCurrent: () => sheet.isConnected && range.toString() === before,
    cut() {
      const pictures = [...sheet.querySelectorAll('img')].filter(picture => range.intersectsNode(picture));
      const { startContainer, startOffset } = range;
      range.deleteContents();
      for (const picture of pictures.reverse()) if (!picture.isConnected) range.insertNode(picture);
      getSelection()?.collapse(startContainer, startOffset);
      rememberEditorSelection();
      sheet.normalize();
      return true;
    },
  };
}

function passageOfEditor(editor: EditorFacade): Passage | null {
  window.EditorBridge?.syncSelectionFromDOM();
  const { doc, selection, tr } = editor.state;
  const { from, to } = selection;
  if (selection.empty) return null;
  // The drawer holds only text, so a picture stays where it is and the text around it goes.
  const stretches = [{ from, to }];
  doc.nodesBetween(from, to, (node, position) => {
    if (node.type.name !== 'image') return;
    stretches[0]!.to = position;
    stretches.unshift({ from: position + node.nodeSize, to });
  });
  const verse = '\u2028';
  const leaves: Record<string, string> = { hard_break: verse, image: '' };
  const text = doc.textBetween(from, to, '\n', ({ type }) => leaves[type.name] ?? '\n').trim();
  return {
    text: text.replaceAll(verse, '\n'),
    verses: [...text.matchAll(/[\n\u2028]/g)].flatMap(([sign], index) => (sign === verse ? index + 1 : [])),
    isCurrent: () => liveEditor() === editor && editor.state.doc === doc,
    cut(id, onTurn) {
      if (stretches.length === 1) tr.deleteSelection();
      else {
        for (const stretch of stretches) tr.deleteRange(stretch.from, stretch.to);
        const { Selection } = window.EditorKit!;
        const $start = tr.doc.resolve(tr.mapping.map(from, -1));
        // A picture that stayed selected would give way to the next letter.
        tr.setSelection(Selection.findFrom($start, -1, true) ?? Selection.findFrom($start, 1, true) ?? Selection.near($start));
      }
      asUndoStep(
        () => editor.view.dispatch(tr.scrollIntoView()),
        isCut => onTurn(!isCut),
      );
      const left = editor.state.doc;
      if (left === doc) return false;
      lastPlace = isTestMode() ? { id, doc: new WeakRef(left), position: Math.min(from, left.content.size) } : null;
      return true;
    },
  };
}

/**
 * Puts text in place of the selection, in the test mode at its old place while nothing has changed since. False when it did not go in.
 * `onTurn` hears whenever undo takes it out again (false) or redo puts it in (true).
 */
export function insertParkedTextAtCaret({ text, id, verses = [] }: ParkedText, onTurn: (isInBook: boolean) => void): boolean {
  if (!text) return false;
  const lines = text.split(/\r\n?|\n/);
  const editor = liveEditor();
  try {
    if (!editor) return insertByHand(lines);
    window.TintenkateLargeBookStage2?.suspend();
    stepOffPicture(editor);
    const before = editor.state.doc;
    const position = isTestMode() && lastPlace?.id === id && lastPlace.doc.deref() === before ? lastPlace.position : undefined;
    const html = lines.map((line, index) => (verses.includes(index) ? '<br>' : index ? '</p><p>' : '') + escapeXml(line)).join('');
    // Paragraphs would part program code.
    const isInCode = position === undefined && editor.state.selection.$from.parent.type.spec.code;
    const put = () =>
      isInCode
        ? window.EditorBridge?.insertTextAtSelection(lines.join('\n'))
        : window.EditorBridge?.insertHtmlAtSelection(`<p>${html}</p>`, { position });
    if (!asUndoStep(put, onTurn)) return false;
    lastPlace = null;
    return true;
  } catch (error) {
    console.error('Kofferraum: Text konnte nicht zurückgesetzt werden', error);
    return false;
  }
}

/** A picture or break that was only clicked on must not give way to the text. */
function stepOffPicture({ view, state: { selection, tr } }: EditorFacade) {
  const { NodeSelection, Selection } = window.EditorKit!;
  if (!(selection instanceof NodeSelection)) return;
  const caret = Selection.findFrom(selection.$to, 1, true) ?? Selection.findFrom(selection.$from, -1, true);
  if (caret) view.dispatch(tr.setSelection(caret));
}

function insertByHand(lines: readonly string[]): boolean {
  rememberEditorSelection();
  let range = remembered;
  const sheet = (range && sheetAround(range.commonAncestorContainer)) ?? window.editors?.().at(-1);
  if (!sheet) return false;
  if (!range || !sheetAround(range.commonAncestorContainer)) {
    range = document.createRange();
    range.selectNodeContents(sheet.querySelector(':scope > p:last-child') ?? sheet);
    range.collapse(false);
  }
  const inserted = document.createDocumentFragment();
  for (const [index, line] of lines.entries()) inserted.append(...(index ? [el('br')] : []), line);
  range.deleteContents();
  range.insertNode(inserted);
  range.collapse(false);
  sheet.normalize();
  sheet.focus({ preventScroll: true });
  getSelection()?.collapse(range.endContainer, range.endOffset);
  getSelection()?.focusNode?.parentElement?.scrollIntoView({ block: 'nearest' });
  return true;
}

/** Counts, checks and saves the text after a change. True once the store has it. */
export function syncAfterKofferraum(): Promise<boolean> {
  const saved = saveChange();
  window.scheduleLiveWatchers?.();
  return saved;
}
