import { liveEditor, typeText } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { takeFirstKeys } from '../../lib/first-keys';
import { isFocusIdle } from '../../lib/ui/focus';
import { isShortcut, writesText } from '../../lib/ui/keys';
import { isAnythingOpen } from '../../lib/ui/layers';
import { isWriting } from '../../lib/ui/writing-pause';
import { session } from '../session';

/** What is on its way into the sheet, up to the moment when its caret stands. A chapter that is `there` gets its caret in the same turn. */
let expected: 'book' | 'chapter' | 'there' | null = 'book';
let typed = '';
/** Whether the focus came by the mouse. Chromium shows a button as reached by keys from the first key on that is pressed on it. */
let isMouseWork = true;

/** Nobody tells of the caret when an opening was overtaken by something else. But a book that has only just come gets its caret within this time. */
const late = new Debounce(() => whenFree(() => stillFree.start(300)));
const stillFree = new Debounce(() => whenFree(writeTyped));

function whenFree(act: () => void) {
  if (expected !== 'book') return;
  if (session.mayCapture()) act();
  else if (typed) late.start(1000);
}

/** Ends the wait for a chapter. */
const chapterSoon = new Debounce(writeTyped);
/** A save that takes this long may never end, and what is typed has to be seen. */
const longestSave = 5000;

/** Keeps what the author types while no book is open yet: it belongs into the one that comes. Call before anything else starts. */
export function keepEarlyKeys() {
  for (const key of takeFirstKeys()) onKey(key);
  addEventListener('keydown', onKey, true);
}

/** A book is being opened. What is typed from now on belongs into it. */
export function expectBook() {
  if (expected !== 'book') writeTyped();
  expected = 'book';
  isMouseWork = isFocusIdle();
}

/** The book is open and its caret in place, unless one of its chapters is yet to come. */
export function bookStands() {
  if (expected === 'book') writeTyped();
}

/**
 * The author has chosen another part of the book. What she types from now on belongs there, although the one before is still in the
 * sheet. Does nothing while she is writing: then it was not her who has chosen.
 */
export function expectChapter() {
  if (expected !== 'book') writeTyped();
  if (!expected && isWriting()) return;
  expected = 'chapter';
  isMouseWork = true;
  chapterSoon.start(longestSave);
}

/** The chapter is open, or stays away. Whoever has opened it may still take the caret to a place of its own in the same turn. */
export function chapterStands() {
  if (expected !== 'chapter') return;
  expected = 'there';
  chapterSoon.start(0);
}

/** Has the sheet take its keys itself again, behind what was typed until now. */
export function writeTyped() {
  chapterSoon.cancel();
  expected = null;
  const text = typed;
  typed = '';
  if (!text) return;
  putCaretBehindSelection();
  typeText(text);
}

/** What was typed before a passage was shown replaces none of it. */
function putCaretBehindSelection() {
  const view = liveEditor()?.view;
  if (!view || view.state.selection.empty) return;
  const { doc, selection, tr } = view.state;
  view.dispatch(tr.setSelection(window.EditorKit!.Selection.near(doc.resolve(selection.to), -1)));
}

function onKey(event: KeyboardEvent) {
  const { key } = event;
  if (expected === 'there') writeTyped();
  if (!expected || event.defaultPrevented || event.isComposing || isAnythingOpen()) return;
  if (isShortcut(event)) return;
  // What has the focus there is still the sheet before, or a new one whose caret is yet to be put in its place.
  const isInSheet = !!document.activeElement?.closest('#pagesStack');
  if (key === 'Tab') isMouseWork = false;
  const isOnButton = !!document.activeElement?.matches('button,summary');
  if (!isFocusIdle() && !isInSheet && !(isMouseWork && isOnButton)) return;
  if (key === 'Backspace') typed = typed.slice(0, -1);
  else if (key === 'Enter') typed += '\n';
  else if (writesText(event)) typed += key;
  else return;
  event.preventDefault();
  event.stopImmediatePropagation();
  late.start(1000);
}
