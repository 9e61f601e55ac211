import { showEndOf } from '../../core/editor/published';
import { cleanHtml } from '../../lib/clean-html';
import { isWriting } from '../../lib/ui/writing-pause';
import { saveChange } from '../input/save-change';
import { setCaretEnd } from './caret';
import { editors } from './elements';
import { textToBlocks } from './text-insertion-markup';

/** `insertTextIntoManuscript` of the window. */
export function insertText(text: string, asHtml = false, isLate = false): boolean {
  const trimmed = String(text ?? '').trim();
  // An editor takes transactions on a read-only sheet too, so only the session keeps late answers out of the wrong work.
  if (!trimmed || !window.TintenkateSession?.mayCapture()) return false;
  const html = asHtml && trimmed.includes('<p>') ? trimmed : textToBlocks(trimmed);
  const isFollowed = !isWriting() && (!isLate || restsAtEnd());
  const last = appendToEditor(html, isFollowed) ?? appendToPlainSheet(html, isFollowed);
  if (!last) return false;
  void saveChange();
  window.scanChapters?.();
  if (isFollowed) showEndOf(last);
  return true;
}

/** Whether the caret stands behind the last word, and takes the keys. */
function restsAtEnd(): boolean {
  const view = window.EditorBridge?.getEditor()?.view;
  if (!view) return editors().at(-1)?.contains(document.activeElement) ?? false;
  const { selection, doc } = view.state;
  return view.hasFocus() && selection.empty && !doc.textBetween(selection.to, doc.content.size).trim();
}

/** Appends to the live sheet; the answer is what the author should see then. */
function appendToEditor(html: string, isFollowed: boolean): Element | null {
  const editor = window.EditorBridge?.getEditor();
  if (!editor) return null;
  // What is typed just before or after it is undone by itself.
  const newStep = () => window.EditorKit?.closeHistory(editor.state.tr) ?? editor.state.tr;
  editor.view.dispatch(newStep().insert(editor.state.doc.content.size, editor._parseHtml(html).content));
  editor.view.dispatch(newStep());
  window.TintenkateLargeBookStage2?.suspend();
  if (isFollowed) editor.commands.focus('end');
  return editor.view.dom.lastElementChild ?? editor.view.dom;
}

function appendToPlainSheet(html: string, isFollowed: boolean): Element | null {
  const target = editors().at(-1);
  if (!target) return null;
  target.append(...[...cleanHtml(html).childNodes].map(node => document.importNode(node, true)));
  if (isFollowed) {
    window.setActive?.(target);
    setCaretEnd(target);
  }
  return target.lastElementChild ?? target;
}

export function installTextInsertion() {
  window.insertTextIntoManuscript = insertText;
}
