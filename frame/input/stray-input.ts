/**
 * The browser hands undo, cut and paste to a text that the author has left, when what she is at now has no use for them. Here a text
 * obeys only while it has the focus, so that nothing in the book changes out of her sight.
 */
export function installStrayInputGuard() {
  // The same functions again are no second listeners. They come first, because others may stop the event.
  addEventListener('beforeinput', onInput, true);
  for (const name of ['cut', 'paste'] as const) addEventListener(name, onInput, true);
  addEventListener('drop', onDrop, true);
  addEventListener('mouseup', onWheelPress, true);
  addEventListener('keydown', onRepeat, true);
}

const isField = (target: EventTarget | null) => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
const isText = (target: EventTarget | null): target is Element => target instanceof Element && target.matches(':read-write');

/** The field or the whole editable element around it. */
function textAround(target: EventTarget | null): Element | null {
  let text = isText(target) ? target : null;
  while (text && !isField(text) && isText(text.parentElement)) text = text.parentElement;
  return text;
}

let droppedInto: Element | null = null;

function onDrop({ target }: DragEvent) {
  droppedInto = textAround(target);
}

function onInput(event: Event) {
  const { inputType = '' } = event as InputEvent;
  // That is every letter.
  if (event.target === document.activeElement && inputType !== 'deleteByDrag') return;
  const text = textAround(event.target);
  if (!text) return;
  // What is dragged elsewhere is copied: only within one text it moves.
  const isWanted = /Drop$/.test(inputType) || (inputType === 'deleteByDrag' ? text === droppedInto : text === document.activeElement);
  if (!isWanted) event.preventDefault();
}

/**
 * On Linux a press on the wheel pastes what was selected last, wherever the pointer is. It does so only in a field, and in the sheet
 * where nothing is selected that it would replace: there at the pointer, because the caret may be out of sight.
 */
function onWheelPress(event: MouseEvent) {
  if (event.button !== 1 || isField(event.target)) return;
  const selection = getSelection();
  const place = document.caretPositionFromPoint?.(event.clientX, event.clientY);
  if (!isText(event.target) || !selection?.isCollapsed || !place) return event.preventDefault();
  selection.collapse(place.offsetNode, place.offset);
  window.EditorBridge?.syncSelectionFromDOM();
}

let pressedAt: EventTarget | null = null;

/** A key that is held too long goes on where it was pressed, not in what has the focus since. Only keys that move take it along. */
function onRepeat(event: KeyboardEvent) {
  if (!event.repeat) pressedAt = event.target;
  else if (event.target !== pressedAt && !/^(Tab|Arrow|Page|Home|End)/.test(event.key)) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
