import { el } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';
import { nativeAlert } from '../../lib/ui/native-box';
import { placeBeside } from '../../lib/ui/popover';

interface Text {
  canChange: boolean;
  canCopy: boolean;
}

const entries: { label: string; key: string; isOffered(text: Text): boolean; run(): unknown }[] = [
  { label: 'Ausschneiden', key: 'X', isOffered: text => text.canChange && text.canCopy, run: () => document.execCommand('cut') },
  { label: 'Kopieren', key: 'C', isOffered: text => text.canCopy, run: () => document.execCommand('copy') },
  { label: 'Einfügen', key: 'V', isOffered: text => text.canChange, run: paste },
];

function paste(): Promise<unknown> {
  return window.desktopAPI?.pasteText() ?? pasteInBrowser();
}

/** An ordinary browser asks the author once whether the page may read the clipboard. */
async function pasteInBrowser() {
  const target = document.activeElement;
  const clipboardData = new DataTransfer();
  try {
    for (const item of await navigator.clipboard.read())
      for (const type of item.types) if (type.startsWith('text/')) clipboardData.setData(type, await (await item.getType(type)).text());
  } catch {
    return nativeAlert('Der Browser gibt die Zwischenablage nicht frei. Mit Strg+V kannst du trotzdem einfügen.');
  }
  if (!target || document.activeElement !== target) return;
  // The sheet takes it over as it does with the keys; a field leaves it to the browser.
  const isTaken = !target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  if (!isTaken) document.execCommand('insertText', false, clipboardData.getData('text/plain'));
}

/** What can be done with the text at this element. */
function textAt(target: Element): Text {
  if (target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement) {
    const canChange = target.matches(':read-write');
    // A field for numbers or addresses does not tell what is selected in it.
    const hasSelection = target.selectionStart === null ? canChange : target.selectionStart !== target.selectionEnd;
    return { canChange, canCopy: hasSelection && target.type !== 'password' };
  }
  const selection = getSelection();
  const canChange = !!target.closest('[contenteditable=true],[contenteditable=plaintext-only],[contenteditable=""]');
  return { canChange, canCopy: !!selection && !selection.isCollapsed && (canChange || selection.containsNode(target, true)) };
}

let closeMenu: (() => void) | null = null;

function onContextMenu(event: MouseEvent) {
  closeMenu?.();
  const { target, clientX: x, clientY: y } = event;
  if (event.defaultPrevented || !(target instanceof Element)) return;
  // The browser's menu would take the next letters as its commands.
  event.preventDefault();
  const text = textAt(target);
  if (!text.canChange && !text.canCopy) return;
  const menu = buildMenu(text);
  document.body.append(menu);
  menu.showPopover();
  placeBeside(menu, { left: x, right: x, top: y, bottom: y }, { gap: 2 });

  const listeners = new AbortController();
  const options = { capture: true, passive: true, signal: listeners.signal };
  const leaveLayer = openLayer({ element: menu, level: 3, onKey: event => onKey(menu, event) });
  const close = () => {
    closeMenu = null;
    listeners.abort();
    leaveLayer();
    menu.remove();
  };
  closeMenu = close;
  addEventListener('pointerdown', ({ target }) => menu.contains(target as Node) || close(), options);
  for (const name of ['wheel', 'resize', 'blur']) addEventListener(name, close, options);
}

/** The menu never takes the focus: text and selection stay as they are, and its commands go there. */
function buildMenu(text: Text): HTMLElement {
  const command = navigator.platform.startsWith('Mac') ? '⌘' : 'Strg+';
  const buttons = entries.map(({ label, key, isOffered, run }) => {
    const onclick = (event: Event) => {
      // Panels close at a click that is not theirs.
      event.stopPropagation();
      closeMenu?.();
      void run();
    };
    const attributes = { type: 'button', role: 'menuitem', tabindex: -1, disabled: !isOffered(text), onclick };
    return el('button', attributes, label, el('small', { 'aria-hidden': 'true' }, command + key));
  });
  const onmousedown = (event: Event) => event.preventDefault();
  return el('div', { class: 'tk-menu text-menu', role: 'menu', 'aria-label': 'Bearbeiten', popover: 'manual', onmousedown }, ...buttons);
}

function onKey(menu: HTMLElement, event: KeyboardEvent) {
  const offered = [...menu.querySelectorAll<HTMLElement>('button:enabled')];
  const at = offered.findIndex(button => button.classList.contains('is-chosen'));
  if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
    const next = offered.at(event.key === 'ArrowDown' ? (at + 1) % offered.length : Math.max(at, 0) - 1);
    for (const button of offered) button.classList.toggle('is-chosen', button === next);
  } else if (event.key === 'Enter' && at >= 0) offered[at]!.click();
  else {
    closeMenu?.();
    if (event.key !== 'Escape') return;
  }
  event.preventDefault();
}

/** Cut, copy and paste by right click, in place of the browser's menu. */
export function installTextMenu() {
  // The same function again is no second listener.
  addEventListener('contextmenu', onContextMenu);
}
