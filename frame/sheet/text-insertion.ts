import {
  chapterLevel,
  type EditorState,
  inBookQuotes,
  liveEditor,
  type SheetNode,
  setInLook,
  showEndOf,
} from '../../core/editor/published';
import { cleanHtml } from '../../lib/clean-html';
import { endClick } from '../../lib/ui/second-click';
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
  const state = liveEditor()?.state;
  const at = state && (chapter === undefined ? endOfSheet(state) : endOfChapter(state.doc, chapter));
  if (at === undefined && chapter !== undefined) return false;
  const level = state && chapterLevel(state, 2);
  const inQuotes = () => (state ? inBookQuotes(trimmed, state.doc.resolve(at!)) : trimmed);
  const html = asHtml && trimmed.includes('<p>') ? trimmed : textToBlocks(inQuotes(), level);
  const isFollowed = !isWriting() && (!isLate || (chapter === undefined && restsAtEnd()));
  const last = at === undefined ? appendToPlainSheet(html, isFollowed) : insertIntoEditor(html, isFollowed, at);
  if (!last) return false;
  endClick();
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

/** Where the text of one of the sheet's chapters ends; undefined without that chapter. */
function endOfChapter(doc: SheetNode, chapter: number): number | undefined {
  const end = window.EditorBridge?.findChapterRanges()[chapter]?.to;
  return end && beforeBreak(doc, end);
}

/** Where the text of the sheet goes on. In chapter mode that is not behind the break that leads to the next chapter, unless the author is there. */
export function endOfSheet({ doc, selection }: EditorState): number {
  const mode = window.TintenkateChapterMode;
  const end = doc.content.size;
  if (!mode?.isActive() || mode.chapters().at(-1)?.key === mode.activeKey()) return end;
  const before = beforeBreak(doc, end);
  return selection.from > before ? end : before;
}

/** The place before a page break that leads to the next chapter, also where empty lines stand behind it. */
function beforeBreak(doc: SheetNode, end: number): number {
  let place = end;
  for (let at = end; ; ) {
    const last = doc.resolve(at).nodeBefore;
    const isBreak = last?.type.name === 'pageBreak';
    if (!last || !(isBreak || (last.type.name === 'paragraph' && !last.content.size))) return place;
    at -= last.nodeSize;
    if (isBreak) place = at;
  }
}

/** Inserts between two blocks of the live sheet, or at its end; the answer is what the author should see then. */
function insertIntoEditor(html: string, isFollowed: boolean, start: number): Element {
  const editor = liveEditor()!;
  const content = setInLook(editor.state, editor._parseHtml(html).content, start);
  const end = start + content.size;
  // What is typed just before or after it is undone by itself.
  const newStep = () => window.EditorKit?.closeHistory(editor.state.tr) ?? editor.state.tr;
  editor.view.dispatch(newStep().insert(start, content));
  editor.view.dispatch(newStep());
  window.TintenkateLargeBookStage2?.suspend();
  if (isFollowed) {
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
