import type { EditorFacade } from '../core/editor/published';
import { byId } from '../lib/ui/dom';

/** What the session needs of the sheet in the page. */
export interface SheetOnPage {
  /** Whether a live editor, or editable elements without one, are there. */
  has(kind: 'live' | 'plain'): boolean;
  /** Keeps input out of the sheet, or lets it in again. Called at every change, also when nothing changes for the sheet. */
  setReadOnly(on: boolean): void;
}

/** The sheet that was there when input was locked out. */
let frozen: { editor: EditorFacade | null; focused: boolean } | null = null;

export const sheetOnPage: SheetOnPage = {
  has: kind => (kind === 'live' ? !!window.EditorBridge?.getEditor() : plainEditors().length > 0),

  setReadOnly(on) {
    // A sheet that is mounted meanwhile stays open to input: what is typed there belongs to it. Changing a long sheet back and
    // forth would also have the window lay it out again each time.
    if (on === !!frozen) return;
    const editor = window.EditorBridge?.getEditor() ?? null;
    if (on) {
      frozen = { editor, focused: !!editor?.view.hasFocus() };
      editor?.setEditable(false);
    } else {
      const { editor: earlier, focused } = frozen!;
      frozen = null;
      if (earlier && earlier === editor) editor.setEditable(true);
      // The author was writing when the sheet was taken; nothing else has asked for the focus since.
      if (focused && document.activeElement === document.body) editor?.view.focus();
    }
    // Not `contenteditable`: that attribute tells text from a failure notice.
    if (!editor) for (const element of plainEditors()) element.inert = on;
  },
};

/** The editable elements of a sheet without editor. A failure notice has the same class but can't be edited. */
function plainEditors(): HTMLElement[] {
  return [...(byId('pagesStack')?.querySelectorAll<HTMLElement>('.page-editor[contenteditable]') ?? [])].filter(
    element => element.getAttribute('contenteditable') !== 'false' && !element.querySelector('.page-editor'),
  );
}
