type Key = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/**
 * Whether the browser would answer this key with a tool of its own. It has many and gets more, so what is named here are the keys that
 * stay: those of editing, printing, closing and the full screen. Travels into the page as text.
 */
export function isBrowserKey({ key, code, ctrlKey, metaKey, altKey, shiftKey }: Key, isMac: boolean): boolean {
  if (/^F\d+$/.test(key)) return !(key === 'F11' || (key === 'F4' && (altKey || ctrlKey)) || (key === 'F10' && shiftKey));
  if (/^Browser|^Zoom/.test(key) || (key === 'Escape' && shiftKey)) return true;
  // Shortcuts of a keyboard without Latin letters go by the key's place.
  const name = /^[ -~]+$/.test(key) ? key.toLowerCase() : code.replace(/^Key/, '').toLowerCase();
  if (!(isMac ? metaKey : ctrlKey)) return !isMac && altKey && /^([a-z]|arrowleft|arrowright|home)$/.test(name) && /^[ -~]+$/.test(key);
  // Ctrl+Alt is how Windows writes AltGr.
  if (altKey) return isMac && name !== 'h';
  if (/^(control|meta|shift|alt|arrow\w+|home|end|insert|enter|v|z| )$/.test(name)) return false;
  if (shiftKey) return true;
  // Ctrl+0 takes back a zoom that has slipped through.
  return !(isMac ? /^([abchimpqwxy0`]|backspace|delete)$/ : /^([abcipwxy0]|backspace|delete)$/).test(name);
}

/**
 * Runs in every window of the program before its own scripts, as text: no key, click or wheel brings up the browser's menu, tools or
 * zoom. The page hears all of them as before.
 */
export function hideBrowser(isTaken: typeof isBrowserKey) {
  const isMac = navigator.platform.startsWith('Mac');

  // This has to come first, because a listener may stop the event. But listeners leave alone what is prevented, so they aren't told.
  function keepFromBrowser(event: Event) {
    event.preventDefault();
    let isPrevented = false;
    Object.defineProperties(event, {
      defaultPrevented: { get: () => isPrevented, configurable: true },
      preventDefault: { value: () => void (isPrevented = true), configurable: true },
    });
  }

  // While a listener may prevent the wheel, scrolling waits for the page. So there is one only while Ctrl is down.
  const onWheel = (event: WheelEvent) => (event.ctrlKey || event.metaKey) && keepFromBrowser(event);
  let guardsWheel = false;
  function followCtrl({ ctrlKey, metaKey }: KeyboardEvent | MouseEvent) {
    if (guardsWheel === (ctrlKey || metaKey)) return;
    guardsWheel = !guardsWheel;
    if (guardsWheel) addEventListener('wheel', onWheel, { capture: true, passive: false });
    else removeEventListener('wheel', onWheel, true);
  }

  const onKey = (event: KeyboardEvent) => event.key && isTaken(event, isMac) && keepFromBrowser(event);
  const onBackButton = (event: MouseEvent) => event.button > 2 && keepFromBrowser(event);

  function listen() {
    addEventListener('keydown', onKey, true);
    addEventListener('contextmenu', keepFromBrowser, true);
    addEventListener('mouseup', onBackButton, true);
    for (const name of ['keydown', 'keyup', 'pointerover'] as const) addEventListener(name, followCtrl, true);
  }
  listen();
  // A document that is written anew loses all listeners.
  new MutationObserver(listen).observe(document, { childList: true });
}

/** The text of a script that hides the browser. */
export const hideBrowserScript = `(${hideBrowser})(${isBrowserKey});`;
