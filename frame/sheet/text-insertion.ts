import { showEndOf } from '../../core/editor/published';
import { cleanHtml } from '../../lib/clean-html';
import { isWriting } from '../../lib/ui/writing-pause';
import { setCaretEnd } from './caret';
import { editors } from './elements';
import { textToBlocks } from './text-insertion-markup';

/** `insertTextIntoManuscript` of the window. */
export function insertText(text: string, asHtml = false): boolean {
  const trimmed = String(text ?? '').trim();
  // An editor takes transactions on a read-only sheet too, so only the session keeps late answers out of the wrong work.
  if (!trimmed || !window.TintenkateSession?.mayCapture()) return false;
  const html = asHtml && trimmed.includes('<p>') ? trimmed : textToBlocks(trimmed);
  const last = appendToEditor(html) ?? appendToPlainSheet(html);
  if (!last) return false;
  window.stats?.();
  void window.saveLocal?.();
  window.captureHistorySnapshot?.();
  window.syncCurrentEditorToActiveWork?.();
  window.scanChapters?.();
  // A dictated sentence may come while the author writes elsewhere.
  if (!isWriting()) showEndOf(last);
  return true;
}

/** Appends to the live sheet; the answer is what the author should see then. */
function appendToEditor(html: string): Element | null {
  const editor = window.EditorBridge?.getEditor();
  if (!editor) return null;
  // What is typed just before or after it is undone by itself.
  const newStep = () => window.EditorKit?.closeHistory(editor.state.tr) ?? editor.state.tr;
  editor.view.dispatch(newStep().insert(editor.state.doc.content.size, editor._parseHtml(html).content));
  editor.view.dispatch(newStep());
  window.TintenkateLargeBookStage2?.suspend();
  if (!isWriting()) editor.commands.focus('end');
  return editor.view.dom.lastElementChild ?? editor.view.dom;
}

function appendToPlainSheet(html: string): Element | null {
  const target = editors().at(-1);
  if (!target) return null;
  target.append(...[...cleanHtml(html).childNodes].map(node => document.importNode(node, true)));
  window.setActive?.(target);
  setCaretEnd(target);
  return target.lastElementChild ?? target;
}

export function installTextInsertion() {
  window.insertTextIntoManuscript = insertText;
}
