import { holdSheet } from '../../core/editor/published';
import { reasonOf } from '../../lib/text';
import { nativeAlert } from '../../lib/ui/native-box';
import { connectedEditor } from '../desk/sheet-text';
import { anchorInEditor, anchorInPlainSheet } from './anchors';
import { activePage } from './place';
import { type CommentList, comments, saveComments, without } from './store';

/** A note that could not be kept is offered again, so that nobody has to type it twice. */
let unsaved: { workId: string; text: string } | null = null;

async function askNote({ workId }: CommentList, title: string, message: string, kicker: string): Promise<string | undefined> {
  const text = (await window.customPrompt?.(title, message, unsaved?.workId === workId ? unsaved.text : 'TODO: ', kicker))?.trim();
  unsaved = text ? { workId, text } : null;
  return text;
}

function add(list: CommentList, id: string, text: string, snippet: string): boolean {
  return saveComments(list, all => [{ id, text, snippet, page: activePage(), resolved: false, createdAt: Date.now() }, ...all]);
}

interface HeldPassage {
  text: string;
  /** Whether its place in the sheet is still what it was. */
  isUnchanged(): boolean;
  anchor(id: string): void;
}

/** What is selected in the sheet now. Taken before the question opens, which ends the page's selection. */
function captureCurrentSelection(): HeldPassage | null {
  const isSameSheet = holdSheet();
  const view = connectedEditor();
  if (view) {
    window.EditorBridge?.syncSelectionFromDOM();
    const { doc, selection } = view.state;
    const { from, to } = selection;
    return {
      text: doc.textBetween(from, to, '\n', leaf => (leaf.isInline ? '\n' : '')),
      isUnchanged: () => isSameSheet() && view.state.doc === doc,
      anchor: id => anchorInEditor(view, from, to, id),
    };
  }
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null;
  if (!range || !window.editors?.().some(editor => editor.contains(range.startContainer))) return null;
  const text = range.toString();
  return { text, isUnchanged: () => isSameSheet() && range.toString() === text, anchor: id => anchorInPlainSheet(range, id) };
}

/** Asks for a note and pins it to the selected passage. False when there is no new comment; the author knows why. */
export async function createCommentFromSelection(): Promise<boolean> {
  const list = comments.of();
  const passage = captureCurrentSelection();
  const snippet = passage?.text.trim();
  try {
    if (!passage || !snippet) throw new Error('Bitte markiere zuerst eine Textstelle im Schreibblatt.');
    const beginning = passage.text.slice(0, 45).replace(/[\ud800-\udbff]$/, '');
    const text = await askNote(list, 'Kommentar / TODO anheften', `Aufgabe für die markierte Textstelle:\n„${beginning}…“`, 'KOMMENTARE');
    if (!text) return false;
    if (!list.isActive()) throw new Error('Das Werk wurde gewechselt. Bitte Text erneut markieren.');
    if (!passage.isUnchanged()) throw new Error('Die Textstelle hat sich seit dem Öffnen des Dialogs verändert. Bitte erneut markieren.');
    // The list comes first: an anchor that had to be taken out again would come back with an undo.
    const id = `cm_${crypto.randomUUID()}`;
    if (!add(list, id, text, snippet)) return false;
    try {
      passage.anchor(id);
    } catch (error) {
      saveComments(list, without(id));
      throw error;
    }
  } catch (error) {
    await nativeAlert(reasonOf(error));
    return false;
  }
  unsaved = null;
  void window.saveLocal?.();
  return true;
}

/** Asks for a task of the whole work. False when there is no new one. */
export async function createGeneralTask(): Promise<boolean> {
  const list = comments.of();
  const text = await askNote(list, 'Neue Buch-Aufgabe', 'Allgemeine Aufgabe / TODO für das Werk:', 'AUFGABEN');
  if (!text || !add(list, `cm_${Date.now()}`, text, '')) return false;
  unsaved = null;
  return true;
}
