const buttons = 'button,summary,[role=button]';

/** What the first click of several quick ones was on. */
let first: 'text' | 'button' | 'other' = 'other';
let isDone = false;
/** Whether a press has begun that has told nothing yet. One that begins a drag has no `mousedown`, only a `click`. */
let isNew = false;

/**
 * To be called by what inserts text, or opens or closes something over the page. If a click has asked for it, the second half of a double
 * click does nothing, whether it finds the same button or what is in its place. A double click in the text goes on selecting a word.
 */
export function endClick() {
  isDone = first !== 'text';
}

/**
 * Many authors double-click on everything. All quick clicks on a button count, unless `endClick` was called. One that finds no button
 * any more, but the text behind it, does nothing.
 */
export function installSecondClickGuard() {
  for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const) addEventListener(type, onPress, true);
}

const isIn = ({ target }: Event, selector: string) => !!(target as Element).closest(selector);

function onPress(event: MouseEvent) {
  if (event.detail > 1) {
    if (!isDone && (first !== 'button' || isIn(event, buttons))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (event.type === 'pointerdown') {
    isNew = true;
  } else if (isNew && event.detail) {
    isNew = false;
    first = isIn(event, buttons) ? 'button' : isIn(event, '.page-editor') ? 'text' : 'other';
    isDone = false;
  }
}
