import { isAnythingOpen } from './layers';

interface DrawerOptions {
  /** Class that the body carries while the drawer is open, so that the sheet makes room. */
  bodyClass: string;
  /** The button that opens and closes it. */
  toggle?: HTMLElement | null;
  /** Escape closes it also while the keyboard is elsewhere, unless a dialog or a menu is open. */
  escapeAnywhere?: boolean;
  onOpen?: () => void;
  onClose?: () => void;
}

/** A panel at the right edge that stays open while the author writes. Only one is open at a time. */
export class Drawer {
  static #open: Drawer | null = null;

  constructor(
    readonly element: HTMLElement,
    private readonly options: DrawerOptions,
  ) {
    element.hidden = false;
    element.inert = true;
    options.toggle?.setAttribute('aria-expanded', 'false');
    options.toggle?.addEventListener('click', () => this.toggle());
    element.addEventListener('keydown', event => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      event.stopPropagation();
      this.close();
      options.toggle?.focus();
    });
    if (!options.escapeAnywhere) return;
    const closeByEscape = ({ key }: KeyboardEvent) => {
      if (key === 'Escape' && this.isOpen && !element.contains(document.activeElement) && !isAnythingOpen()) this.close();
    };
    // Caught on its way down, because the editor keeps this key to itself.
    document.addEventListener('keydown', closeByEscape, true);
  }

  get isOpen(): boolean {
    return Drawer.#open === this;
  }

  open() {
    if (this.isOpen) return;
    Drawer.#open?.close();
    Drawer.#open = this;
    this.#mark(true);
    this.options.onOpen?.();
  }

  close() {
    if (!this.isOpen) return;
    Drawer.#open = null;
    this.#mark(false);
    this.options.onClose?.();
  }

  toggle() {
    if (this.isOpen) this.close();
    else this.open();
  }

  #mark(open: boolean) {
    this.element.classList.toggle('active', open);
    this.element.inert = !open;
    document.body.classList.toggle(this.options.bodyClass, open);
    this.options.toggle?.classList.toggle('active', open);
    this.options.toggle?.setAttribute('aria-expanded', String(open));
    // The layout controls measure again and decide whether the tool panel has to step aside.
    window.dispatchEvent(new Event('resize'));
  }
}
