import { isShortcut, writesText } from './keys';

// The keyboard belongs to the author. What comes later than the click that caused it waits for a pause in her typing.

/** No letter for so long is a pause. */
const PAUSE = 1500;
/** A hand that is about to type on takes so long to see that something has opened. */
const FIRST_MOMENTS = 700;

const textField =
  'input:not([type=button],[type=checkbox],[type=color],[type=file],[type=radio],[type=range]),textarea,[contenteditable=true]';
const editingKey = /^([abciuvxyz]|Backspace|Delete|End|Home|Arrow.*)$/i;

/** What the author's hands did last. */
const last = { deed: 'nothing' as 'nothing' | 'writing' | 'asking', at: 0 };

function note(isWriting: boolean) {
  last.deed = isWriting ? 'writing' : 'asking';
  last.at = performance.now();
}

const since = () => performance.now() - last.at;

/** The text that the author writes in when the keys go there, if any. */
const textAround = (target: EventTarget | null) => (target instanceof Element ? target.closest<HTMLElement>(textField) : null);

/** Whether a key writes in a text or moves about in it, rather than asking the program for something. */
export function isForText(event: KeyboardEvent): boolean {
  const { key, target } = event;
  const text = textAround(target);
  if (!text || /^(Escape|Tab|F\d+)$/.test(key)) return false;
  if (isShortcut(event)) return editingKey.test(key);
  return key !== 'Enter' || !(text instanceof HTMLInputElement);
}

function noteKey(event: KeyboardEvent) {
  if (/^(Shift|Control|Alt|AltGraph|Meta|CapsLock|Tab)$/.test(event.key)) return;
  // A letter that no field takes is meant for a text, too.
  note(isForText(event) || (event.target === document.body && writesText(event)));
}

/** A click into a text says where the author writes next; any other one asks for something. */
function notePress({ type, target, isTrusted }: Event) {
  if (isTrusted) note(type !== 'drop' && !!textAround(target));
}

// Modules of this folder also load where there is no page.
if (typeof document !== 'undefined') {
  window.addEventListener('keydown', noteKey, true);
  for (const type of ['pointerdown', 'drop']) window.addEventListener(type, notePress, true);
}

/** Whether the author is typing, in whatever field. A click or a shortcut ends that. */
export const isWriting = () => last.deed === 'writing' && since() < PAUSE;

const wait = (time: number) => new Promise(resolve => setTimeout(resolve, time));

/**
 * Resolves at once when the author isn't typing, else in the next pause. Await it before something opens, takes the focus or changes the
 * view later than the click that caused it.
 */
export async function writingPause(): Promise<void> {
  while (isWriting()) await wait(PAUSE - since());
}

/**
 * Gives the keyboard to something that has just opened: at once when the author isn't in a text, or has written nothing since
 * she asked for something. Else after the first moments, so that the keys of a hand which is typing on still reach the text. The result calls it off.
 */
export function handOverKeys(takeFocus: () => void): () => void {
  let isWanted = true;
  if (last.deed === 'asking' || !textAround(document.activeElement)) takeFocus();
  else {
    const quiet = wait(FIRST_MOMENTS).then(writingPause);
    void quiet.then(() => isWanted && takeFocus());
  }
  return () => {
    isWanted = false;
  };
}
