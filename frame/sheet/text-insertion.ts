import { chapterLevel, liveEditor, setInLook, showEndOf } from '../../core/editor/published';
import { cleanHtml } from '../../lib/clean-html';
import { isWriting } from '../../lib/ui/writing-pause';
import { saveChange } from '../input/save-change';
import { setCaretEnd } from './caret';
import { editors } from './elements';
import { textToBlocks } from './text-insertion-markup';

/** `insertTextIntoManuscript` of the window. */
export function insertText(text: string, asHtml = false, isLate = false, chapter?: number): boolean {
  const trimmed = String(text ?? '').trim();
  // An editor takes transactions on a read-only sheet too, so only the session keeps late answers out of the wrong work.
  if (!trimmed || !window.TintenkateSession?.mayCapture()) return false;
  const at = chapter === undefined ? undefined : endOfChapter(chapter);
  if (at === null) return false;
  const state = liveEditor()?.state;
  const level = state && chapterLevel(state, at ?? state.doc.content.size, 2);
  const html = asHtml && trimmed.includes('<p>') ? trimmed : textToBlocks(trimmed, level);
  const isFollowed = !isWriting() && (!isLate || (at === undefined && restsAtEnd()));
  const last = insertIntoEditor(html, isFollowed, at) ?? appendToPlainSheet(html, isFollowed);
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

/** Where the text of one of the sheet's chapters ends, before a page break that leads to the next one; null without that chapter. */
function endOfChapter(chapter: number): number | null {
  const doc = liveEditor()?.state.doc;
  let end = window.EditorBridge?.findChapterRanges()[chapter]?.to;
  if (!doc || end === undefined) return null;
  for (let last = doc.resolve(end).nodeBefore; last?.type.name === 'pageBreak'; last = doc.resolve(end).nodeBefore) end -= last.nodeSize;
  return end;
}

/** Inserts between two blocks of the live sheet, or at its end; the answer is what the author should see then. */
function insertIntoEditor(html: string, isFollowed: boolean, at?: number): Element | null {
  const editor = liveEditor();
  if (!editor) return null;
  const start = at ?? editor.state.doc.content.size;
  const content = setInLook(editor.state, editor._parseHtml(html).content, start);
  const end = start + content.size;
  // What is typed just before or after it is undone by itself.
  const newStep = () => window.EditorKit?.closeHistory(editor.state.tr) ?? editor.state.tr;
  editor.view.dispatch(newStep().insert(start, content));
  editor.view.dispatch(newStep());
  window.TintenkateLargeBookStage2?.suspend();
  if (isFollowed && at === undefined) editor.commands.focus('end');
  else if (isFollowed) {
    const { doc, tr } = editor.state;
    editor.view.dispatch(tr.setSelection(window.EditorKit!.Selection.near(doc.resolve(end), -1)));
    editor.view.focus();
  }
  return editor.view.dom.children[editor.state.doc.resolve(end).index() - 1] ?? editor.view.dom;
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
