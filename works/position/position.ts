import { liveEditor, scrollWindowBy } from '../../core/editor/published';
import { sheetAround } from '../../frame/published';
import { Debounce } from '../../lib/async/clock';
import { activeWorkId } from '../../lib/store/key-value';
import { headingText, plainTitle } from '../../lib/text';
import { isAnythingOpen } from '../../lib/ui/layers';
import { textBefore, textPlaceAt } from '../../lib/ui/text-place';
import { sectionTitle } from '../chapter-mode/sections';
import { findWork } from '../library/library';
import { onWorkOpened } from '../opening/open-work';
import type { WorkRecord } from '../published';
import { session } from '../session';
import { caretPlace, leaveTitle, putCaret } from './caret';
import { showPositionMarker } from './marker';
import { recounted } from './place';
import { readPosition, writePosition } from './record';
import { showWelcomeBack } from './welcome-back';

/** The work in which the caret was moved last; what is stored later belongs to it and to no other. */
let movedIn: string | null = null;
const soon = new Debounce(() => {
  if (movedIn !== null && session.workId === movedIn && session.mayCapture()) savePosition(movedIn);
});

/** For a switch that begins and for a save, the last one before the window closes: neither waits for the timer. */
function saveAtOnce() {
  if (!soon.waiting) return;
  soon.cancel();
  if (movedIn !== null && session.workId === movedIn && activeWorkId() === movedIn) savePosition(movedIn);
}

function onMoved() {
  movedIn = session.workId;
  soon.start(350);
}

/** The first block of the section that the sheet holds; null for the whole book. */
function mountedSection(): string | null {
  const mode = window.TintenkateChapterMode;
  return mode?.isActive() ? mode.activeKey() : null;
}

function savePosition(workId: string) {
  const place = caretPlace();
  if (place) {
    const { characters: characterOffset, breaks } = place;
    const sectionKey = mountedSection();
    const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
    const lastBlock = sectionKey === null ? undefined : window.TintenkateChapterMode?.mountedBlocks()?.at(-1);
    const sectionEnd = lastBlock ? (blocks[blocks.indexOf(lastBlock) + 1]?.id ?? null) : null;
    return writePosition(workId, { pageIndex: 0, characterOffset, breaks, sectionKey, sectionEnd });
  }
  const selection = getSelection();
  if (!selection?.rangeCount) return;
  const { startContainer, startOffset } = selection.getRangeAt(0);
  const editors = window.editors?.() ?? [];
  const pageIndex = editors.findIndex(editor => editor.contains(startContainer));
  if (pageIndex < 0) return;
  writePosition(workId, { pageIndex, characterOffset: textBefore(editors[pageIndex]!, startContainer, startOffset) });
}

/** Puts the caret back to where the author was in the work, and brings it to the middle of the window. False without such a place. */
function restorePosition(workId: string): boolean {
  const mounted = mountedSection();
  const stored = readPosition(workId, mounted);
  if (!stored) return false;
  window.TintenkateLargeBookStage2?.suspend();
  const live = liveEditor();
  if (live) {
    const place = recounted(window.ManuscriptCore?.getState()?.blocks ?? [], stored, stored.sectionKey, mounted);
    if (!place) return false;
    // Focused by itself, its element would first put the caret at the start.
    putCaret(place);
    if (!isElsewhere()) live.view.focus();
    return true;
  }
  const editor = window.editors?.()[stored.pageIndex];
  if (!editor) return false;
  if (!isElsewhere()) editor.focus({ preventScroll: true });
  const found = textPlaceAt(editor, stored.characters);
  if (!found) return true;
  const { text } = found;
  const offset = Math.min(found.offset, text.length);
  if (!isElsewhere()) getSelection()?.collapse(text, offset);
  const { top, height } = caretBox(text, offset);
  scrollWindowBy(top + height / 2 - innerHeight / 2);
  return true;
}

/** Whether the author is in a dialog or a field: what is typed there must not end up in the book. */
const isElsewhere = () => isAnythingOpen() || !!document.activeElement?.matches('input,textarea,select');

function caretBox(text: Text, offset: number): DOMRect {
  const caret = document.createRange();
  caret.setStart(text, offset);
  const box = caret.getBoundingClientRect();
  return box.width || box.height ? box : text.parentElement!.getBoundingClientRect();
}

/** The title of the chapter in which the caret stands. */
function currentChapter(): string | null {
  const view = liveEditor()?.view;
  let block: Node | null = view ? view.domAtPos(view.state.selection.head).node : (getSelection()?.focusNode ?? null);
  while (block && !block.parentElement?.matches('.page-editor')) block = block.parentNode;
  for (; block; block = block.previousSibling) {
    if (/^H[123]$/.test(block.nodeName)) return plainTitle(headingText(block as Element)) || null;
  }
  // A part of a chapter has no heading of its own.
  const key = mountedSection();
  const section = key && window.TintenkateChapterMode?.chapters().find(section => section.key === key);
  return section ? sectionTitle(section) : null;
}

/** Gives a book without a stored place its caret: below the title with which it begins, otherwise at its start. */
export function beginBook() {
  const live = window.EditorBridge?.getEditor();
  const kit = window.EditorKit;
  if (!live || !kit) return;
  const { tr, doc, selection } = live.state;
  if (doc.childCount === 2 && !doc.lastChild!.content.size) live.view.dispatch(tr.setSelection(kit.Selection.atEnd(doc)));
  // A picture at the start is selected, and the first letter would replace it.
  else if (!selection.empty && selection.from === 0) {
    const caret = kit.Selection.findFrom(selection.$from, 1, true);
    if (!caret) return;
    live.view.dispatch(tr.setSelection(caret));
  }
  leaveTitle();
  if (!isElsewhere()) live.view.focus();
}

/** Whether the work was made a moment ago, so that nobody can come back to it yet. */
const isBrandNew = (work: WorkRecord) => Date.now() - work.createdAt < 20_000;

/** Whether the author has clicked or pressed a key in the sheet since its text stands there. */
let isBegun = false;

/** The editor that the load brought. Another one holds what the author has chosen since. */
let loaded = liveEditor();

function welcomeBack(workId: string) {
  // The caret belongs to whoever writes already or has gone to another place: moving it now would tear the sentence apart.
  if (isBegun || liveEditor() !== loaded) return;
  const work = findWork(workId);
  const isRestored = restorePosition(workId);
  if (!isRestored) beginBook();
  if (work && (isRestored || !isBrandNew(work))) showWelcomeBack(work, isRestored ? currentChapter() : null, isRestored);
  if (!isRestored) return;
  setTimeout(() => {
    if (activeWorkId() === workId && session.workId === workId && !session.lockedBy) showPositionMarker();
  }, 650);
}

/** Remembers the caret of each work and returns to it when the work is opened. */
export function installWritingPosition() {
  document.addEventListener('selectionchange', () => {
    if (sheetAround(document.activeElement)) onMoved();
  });
  document.addEventListener('input', event => {
    if (sheetAround(event.target)) onMoved();
  });
  let before = session.phase;
  session.onChange(({ phase }) => {
    if (phase === 'loading') isBegun = false;
    else if (before === 'loading') loaded = liveEditor();
    before = phase;
    if (session.lockedBy) saveAtOnce();
  });
  window.addEventListener('tintenkate:saved', saveAtOnce);
  for (const deed of ['pointerdown', 'keydown', 'beforeinput']) {
    document.addEventListener(
      deed,
      event => {
        if (session.phase !== 'loading' && sheetAround(event.target)) isBegun = true;
      },
      true,
    );
  }
  onWorkOpened(welcomeBack);
  window.returnToPosition = workId => {
    const isRestored = restorePosition(workId);
    if (!isRestored) beginBook();
    return isRestored;
  };
}
