import { focusHome, isFocusIdle } from './focus';
import { isAnythingOpen } from './layers';
import { endClick } from './second-click';

interface DrawerOptions {
  /** Class that the body carries while the drawer is open. The sheet makes room for those that `page/styles/desk.css` names. */
  bodyClass: string;
  /** The button that opens and closes it. */
  toggle?: HTMLElement | null;
  onOpen?: () => void;
  onClose?: () => void;
}

/**
 * A panel at the right edge that stays open while the author writes. Only one is open at a time. Its button with `data-close` closes it, and
 * so does Escape wherever the keyboard is, unless something lies above it or has used the key; the keyboard returns to the text.
 */
export class Drawer {
  /** Runs a change of drawers or panels and arranges everything else around them in the same turn. */
  static makeRoom = (change: () => void) => change();
  static #open: Drawer | null = null;

  /** Puts away the open drawer, if there is one, for a view that needs the whole window. */
  static closeOpen() {
    if (Drawer.#open) Drawer.#change(null);
  }

  constructor(
    readonly element: HTMLElement,
    private readonly options: DrawerOptions,
  ) {
    element.hidden = false;
    element.inert = true;
    options.toggle?.setAttribute('aria-expanded', 'false');
    options.toggle?.addEventListener('click', () => this.toggle());
    element.querySelector('[data-close]')?.addEventListener('click', () => this.close());
    // On the body: after the control that has the keyboard, before ribbon and zen mode, which listen on the document.
    document.body.addEventListener('keydown', event => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || !this.isOpen || !this.#isOnTop()) return;
      event.preventDefault();
      event.stopPropagation();
      this.close();
    });
  }

  get isOpen(): boolean {
    return Drawer.#open === this;
  }

  open() {
    if (!this.isOpen) Drawer.#change(this);
  }

  close() {
    if (!this.isOpen) return;
    const focused = document.activeElement;
    const hadFocus = this.element.contains(focused) || focused === this.options.toggle || isFocusIdle();
    Drawer.#change(null);
    if (hadFocus) focusHome();
  }

  toggle() {
    if (this.isOpen) this.close();
    else this.open();
  }

  static #change(next: Drawer | null) {
    const last = Drawer.#open;
    Drawer.#open = next;
    endClick();
    Drawer.makeRoom(() => {
      if (last) last.#mark(false);
      if (next) next.#mark(true);
    });
    // For everything that places itself by measuring.
    window.dispatchEvent(new Event('resize'));
    last?.options.onClose?.();
    next?.options.onOpen?.();
  }

  #mark(open: boolean) {
    this.element.classList.toggle('active', open);
    this.element.inert = !open;
    document.body.classList.toggle(this.options.bodyClass, open);
    this.options.toggle?.classList.toggle('active', open);
    this.options.toggle?.setAttribute('aria-expanded', String(open));
  }

  #isOnTop(): boolean {
    const { element } = this;
    if (element.contains(document.activeElement)) return true;
    if (isAnythingOpen()) return false;
    const isSlidingIn = element.getAnimations().length > 0;
    const { left, top, width, height } = element.getBoundingClientRect();
    return isSlidingIn || element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  }
}
