import { typeText } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { takeFirstKeys } from '../../lib/first-keys';
import { isFocusIdle } from '../../lib/ui/focus';
import { isAnythingOpen } from '../../lib/ui/layers';
import { session } from '../session';

/** Whether a book is on its way into the sheet, up to the moment when its caret stands. */
let isExpected = true;
let typed = '';
/** Whether the focus came by the mouse. Chromium shows a button as reached by keys from the first key on that is pressed on it. */
let isMouseWork = true;

/** Nobody tells of the caret when an opening was overtaken by something else. */
const late = new Debounce(() => {
  if (session.mayCapture()) bookStands();
  else if (typed) late.start(1000);
});

/** Keeps what the author types while no book is open yet: it belongs into the one that comes. Call before anything else starts. */
export function keepEarlyKeys() {
  for (const key of takeFirstKeys()) onKey(key);
  addEventListener('keydown', onKey, true);
}

/** A book is being opened. What is typed from now on belongs into it. */
export function expectBook() {
  isExpected = true;
  isMouseWork = isFocusIdle();
}

/** The book is open and its caret in place. */
export function bookStands() {
  isExpected = false;
  const text = typed;
  typed = '';
  if (text) typeText(text);
}

function onKey(event: KeyboardEvent) {
  const { key } = event;
  if (!isExpected || event.defaultPrevented || event.isComposing || isAnythingOpen()) return;
  if ((event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph')) return;
  // A sheet that stands and has the focus takes them itself; the one before it takes none any more.
  const takesNone = !!document.activeElement?.closest('#pagesStack') && !session.mayCapture();
  if (key === 'Tab') isMouseWork = false;
  const isOnButton = !!document.activeElement?.matches('button,summary');
  if (!isFocusIdle() && !takesNone && !(isMouseWork && isOnButton)) return;
  if (key === 'Backspace') typed = typed.slice(0, -1);
  else if (key === 'Enter') typed += '\n';
  else if ([...key].length === 1) typed += key;
  else return;
  event.preventDefault();
  event.stopImmediatePropagation();
  late.start(1000);
}
