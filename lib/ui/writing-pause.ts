// The keyboard belongs to the author. What comes later than the click that caused it waits for a pause in her typing.

/** No letter for so long is a pause. */
const PAUSE = 1500;

const textField =
  'input:not([type=button],[type=checkbox],[type=color],[type=file],[type=radio],[type=range]),textarea,[contenteditable=true]';
const editingKey = /^([abciuvxyz]|Backspace|Delete|End|Home|Arrow.*)$/i;

let writtenAt = Number.NEGATIVE_INFINITY;

/** The text that the author writes in when the keys go there, if any. */
const textAround = (target: EventTarget | null) => (target instanceof Element ? target.closest<HTMLElement>(textField) : null);

/** Whether a key writes in a text or moves about in it, rather than asking the program for something. */
export function isForText(event: KeyboardEvent): boolean {
  const { key, target } = event;
  const text = textAround(target);
  if (!text || key === 'Escape' || /^F\d/.test(key)) return false;
  // AltGr also reports Ctrl and Alt.
  if ((event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph')) return editingKey.test(key);
  return key !== 'Enter' || !(text instanceof HTMLInputElement);
}

function noteKey(event: KeyboardEvent) {
  if (/^(Shift|Control|Alt|AltGraph|Meta|CapsLock)$/.test(event.key)) return;
  writtenAt = isForText(event) ? performance.now() : Number.NEGATIVE_INFINITY;
}

/** What a click asks for comes at once. A click into a text only says where the author writes next. */
function notePress({ target, isTrusted }: Event) {
  if (isTrusted && !textAround(target)) writtenAt = Number.NEGATIVE_INFINITY;
}

// Modules of this folder also load where there is no page.
if (typeof document !== 'undefined') {
  window.addEventListener('keydown', noteKey, true);
  for (const type of ['pointerdown', 'drop']) window.addEventListener(type, notePress, true);
}

/** Whether the author is typing, in whatever field. A click or a shortcut ends that. */
export const isWriting = () => performance.now() - writtenAt < PAUSE;

/**
 * Resolves at once when the author isn't typing, else in the next pause. Await it before something opens, takes the focus or changes the
 * view later than the click that caused it.
 */
export async function writingPause(): Promise<void> {
  while (isWriting()) await new Promise(resolve => setTimeout(resolve, writtenAt + PAUSE - performance.now()));
}
