import { scrollWindowBy } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { activeWorkId, readJson, writeJson } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { plainTitle } from '../../lib/text';
import { isAnythingOpen } from '../../lib/ui/layers';
import { textBefore, textPlaceAt } from '../../lib/ui/text-place';
import { sectionTitle } from '../chapter-mode/sections';
import { findWork } from '../library/library';
import { onWorkOpened } from '../opening/open-work';
import type { WorkRecord } from '../published';
import { session } from '../session';
import { showPositionMarker } from './marker';
import { showWelcomeBack } from './welcome-back';

/** Where the author was in a work. Block borders and pictures count no characters. */
interface WritingPosition {
  pageIndex: number;
  characterOffset: number;
  savedAt: number;
}

const positionKey = workKeys.lastPosition.key;
const isPosition = (value: unknown): value is WritingPosition => typeof value === 'object' && value !== null;

/** The work in which the caret was moved last; what is stored later belongs to it and to no other. */
let movedIn: string | null = null;
const soon = new Debounce(() => {
  if (movedIn !== null && session.workId === movedIn && session.mayCapture()) savePosition(movedIn);
});

function onMoved() {
  movedIn = session.workId;
  soon.start(350);
}

function savePosition(workId: string) {
  const selection = getSelection();
  if (!selection?.rangeCount) return;
  const { startContainer, startOffset } = selection.getRangeAt(0);
  const editors = window.editors?.() ?? [];
  const pageIndex = editors.findIndex(editor => editor.contains(startContainer));
  if (pageIndex < 0) return;
  const characterOffset = textBefore(editors[pageIndex]!, startContainer, startOffset);
  writeJson(positionKey(workId), { pageIndex, characterOffset, savedAt: Date.now() } satisfies WritingPosition);
}

interface Place {
  editor: HTMLElement;
  /** Null in a sheet without any text. */
  text: Text | null;
  offset: number;
}

/** Where the stored position lies in the sheet, or null when there is none. */
function storedPlace(workId: string): Place | null {
  const stored = readJson(positionKey(workId), isPosition);
  const editor = stored.state === 'found' && window.editors?.()[stored.value.pageIndex];
  if (!editor) return null;
  const place = textPlaceAt(editor, Math.max(0, Number(stored.value.characterOffset) || 0));
  return { editor, text: place?.text ?? null, offset: Math.min(place?.offset ?? 0, place?.text.length ?? 0) };
}

/** Whether the author is in a dialog or a field: what is typed there must not end up in the book. */
const isElsewhere = () => isAnythingOpen() || !!document.activeElement?.matches('input,textarea,select');

/** Puts the caret back and brings it to the middle of the window. */
function goTo({ editor, text, offset }: Place) {
  window.TintenkateLargeBookStage2?.suspend();
  const live = window.EditorBridge?.getEditor();
  const kit = window.EditorKit;
  if (text && live && kit) {
    const { tr, doc } = live.state;
    live.view.dispatch(tr.setSelection(kit.Selection.near(doc.resolve(live.view.posAtDOM(text, offset)))));
  }
  const isFree = !isElsewhere();
  // Focused by itself, its element would first put the caret at the start.
  if (isFree && live) live.view.focus();
  else if (isFree) editor.focus({ preventScroll: true });
  if (!text) return;
  if (isFree && !live) getSelection()?.collapse(text, offset);
  const { top, height } = caretBox(text, offset);
  scrollWindowBy(top + height / 2 - innerHeight / 2);
}

function caretBox(text: Text, offset: number): DOMRect {
  const caret = document.createRange();
  caret.setStart(text, offset);
  const box = caret.getBoundingClientRect();
  return box.width || box.height ? box : text.parentElement!.getBoundingClientRect();
}

/** The title of the chapter in which the place lies. */
function chapterAt({ editor, text }: Place): string | null {
  let block: Node | null = text;
  while (block && block.parentNode !== editor) block = block.parentNode;
  for (; block; block = block.previousSibling) {
    if (/^H[123]$/.test(block.nodeName)) return plainTitle(block.textContent!) || null;
  }
  // A part of a chapter has no heading of its own.
  const mode = window.TintenkateChapterMode;
  const section = mode?.isActive() && mode.chapters().find(({ key }) => key === mode.activeKey());
  return section ? sectionTitle(section) : null;
}

/** Gives a book without a stored place its caret: below the title where there is nothing else, otherwise at its start. */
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
  if (!isElsewhere()) live.view.focus();
}

/** Whether the work was made a moment ago, so that nobody can come back to it yet. */
const isBrandNew = (work: WorkRecord) => Date.now() - work.createdAt < 20_000;

/** Whether the author has clicked or pressed a key in the sheet since its text stands there. */
let isBegun = false;

function welcomeBack(workId: string) {
  // The caret belongs to whoever writes already: moving it now would tear the sentence apart.
  if (isBegun) return;
  const work = findWork(workId);
  const place = storedPlace(workId);
  if (place) goTo(place);
  else beginBook();
  if (work && (place || !isBrandNew(work))) showWelcomeBack(work, place && chapterAt(place), place !== null);
  if (!place) return;
  setTimeout(() => {
    if (activeWorkId() === workId && session.workId === workId && !session.lockedBy) showPositionMarker();
  }, 650);
}

let installed = false;

/** Remembers the caret of each work and returns to it when the work is opened. */
export function installWritingPosition() {
  if (installed) return;
  installed = true;
  const inSheet = (target: EventTarget | null) => target instanceof Element && !!target.closest('#pagesStack .page-editor');
  document.addEventListener('selectionchange', () => {
    if (inSheet(document.activeElement)) onMoved();
  });
  document.addEventListener('input', event => {
    if (inSheet(event.target)) onMoved();
  });
  session.onChange(({ phase }) => {
    if (phase === 'loading') isBegun = false;
  });
  for (const deed of ['pointerdown', 'keydown', 'beforeinput']) {
    document.addEventListener(
      deed,
      event => {
        if (session.phase !== 'loading' && inSheet(event.target)) isBegun = true;
      },
      true,
    );
  }
  onWorkOpened(welcomeBack);
}
