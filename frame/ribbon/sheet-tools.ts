import { asUndoStep, liveEditor } from '../../core/editor/published';
import { saveChange } from '../input/save-change';
import { rememberSelection, runPlainCommand, stylePlainBlocks, stylePlainText } from '../plain-sheet/tools';

/** What every tool of the ribbon shares: which sheet it works on, and how its change is kept. */

export const sheetHasChanged =
  'Das Schreibblatt wurde inzwischen neu geöffnet. Bitte setze den Cursor noch einmal an die gewünschte Stelle.';

/** Takes over the selection that the author has just made, before a control acts on it or takes the focus. */
export function keepSelection() {
  if (liveEditor()) window.EditorBridge?.syncSelectionFromDOM();
  else rememberSelection();
}

/** Keeps the focus, and with it the visible selection, in the sheet while a button is pressed. */
export function keepFocus(event: Event) {
  keepSelection();
  if ((event.target as Element).closest('button')) event.preventDefault();
}

/** The alignment that each of these commands stands for. */
export const alignments: Record<string, string> = {
  justifyLeft: 'left',
  justifyCenter: 'center',
  justifyRight: 'right',
  justifyFull: 'justify',
};

/** Runs a ribbon command by its name, once, on the selection. */
export function runCommand(command: string, value?: string) {
  if (liveEditor()) asUndoStep(() => window.EditorBridge?.ribbonCommand(command, value));
  else if (alignments[command]) stylePlainBlocks('text-align', alignments[command]);
  else runPlainCommand(command, value);
}

export function applyBlockFormat(tag: string) {
  if (!liveEditor()) runPlainCommand('formatBlock', tag);
  else {
    asUndoStep(() => {
      window.EditorBridge?.applyBlockFormatPm(tag);
      if (tag === 'h1') raiseGivenTitle();
    });
  }
  // Headings divide the book into chapters.
  setTimeout(() => window.scanChapters?.(), 500);
}

/**
 * A new book begins with a title of level 2. The second one, which the author makes from the list, is of level 1: the given one becomes like it,
 * unless that is the title of a part. In chapter mode the sheet doesn't hold the others.
 */
function raiseGivenTitle() {
  const { state, view } = liveEditor()!;
  const { doc, schema, tr } = state;
  const [given, next, ...more] = doc.children.filter(({ type }) => type.name === 'heading');
  if (given !== doc.firstChild || given?.attrs.level !== 2 || next?.attrs.level !== 1 || more.length) return;
  if (/\bTeil\b/i.test(next.textContent) || window.TintenkateChapterMode?.isActive()) return;
  tr.removeMark(0, doc.content.size, schema.marks.dropCap).setNodeAttribute(0, 'level', 1);
  view.dispatch(tr.setMeta('appendedTransaction', state.tr));
}

export function applyFontFamily(family: string) {
  if (liveEditor()) asUndoStep(() => window.EditorBridge?.setFontFamily(family));
  else runPlainCommand('fontName', family);
}

/** Points, or any length with its unit. */
export function applyFontSize(size: string) {
  if (liveEditor()) asUndoStep(() => window.EditorBridge?.setFontSize(size));
  else stylePlainText('font-size', /pt|px|em/i.test(size) ? size : `${size}pt`);
}

export function applyTextColour(colour: string) {
  if (!liveEditor()) return runPlainCommand('foreColor', colour);
  asUndoStep(() => window.EditorBridge?.setTextColor(colour));
  void saveChange();
}

/** "transparent" takes the marker away. */
export function applyMarker(colour: string) {
  if (!liveEditor()) return runPlainCommand('hiliteColor', colour);
  asUndoStep(() => window.EditorBridge?.setHighlight(colour));
  void saveChange();
}

export function applyLineHeight(value: string) {
  if (!liveEditor()) stylePlainBlocks('line-height', value);
  else if (asUndoStep(() => window.EditorBridge?.setLineHeight(value, false))) {
    void saveChange();
    window.updateContinuousPageGuides?.();
  } else console.warn('[Tintenkate] Zeilenabstand konnte nicht gesetzt werden:', value);
}
