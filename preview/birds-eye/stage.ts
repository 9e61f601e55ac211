import { oncePerFrame } from '../../lib/async/once-per-frame';
import { el, fill } from '../../lib/ui/dom';
import { previewPages } from '../pages/pages';
import { clonePage, fitCopy } from './copies';
import { birdEyePerf, since } from './counters';

/** So many pages are shown together. */
export const group = 6;

const button = (id: string, label: string, onclick: () => void) => el('button', { type: 'button', id, onclick }, label);

/** What the bird's-eye view shows: a message, six of the page view's pages, or one of them. Pages count by their place in the stack. */
export class Stage {
  /** Whether more pages are still to come. */
  isLive = false;
  #chunkStart = 0;
  #focusedIndex: number | null = null;

  readonly #info = el('span', { id: 'beStandaloneInfo', class: 'be-info' });
  readonly #previous = button('beStandalonePrev', '← 6', () => this.#turnTo(this.#chunkStart - group));
  readonly #back = button('beStandaloneBack', '▦ Zurück zu 6 Seiten', () => this.leavePage());
  readonly #next = button('beStandaloneNext', '6 →', () => this.#turnTo(this.#chunkStart + group));
  readonly #close = el('button', { type: 'button', id: 'beStandaloneClose', 'data-close': true }, '✕ Schließen');
  readonly #stage = el('div', { id: 'beStandaloneStage', class: 'be-stage' });
  readonly overlay = el(
    'div',
    {
      id: 'birdEyeStandalone',
      role: 'dialog',
      'aria-modal': 'true',
      'aria-label': '6-Seiten-Vogelperspektive',
      tabindex: -1,
      hidden: true,
    },
    el(
      'div',
      { class: 'be-bar' },
      el('div', {}, '📄 ', el('b', {}, '6-Seiten-Vogelperspektive'), this.#info),
      this.#previous,
      this.#back,
      this.#next,
      this.#close,
    ),
    this.#stage,
  );

  constructor() {
    document.body.append(this.overlay);
    const fitAll = oncePerFrame(() => this.#fitAll());
    window.addEventListener('resize', fitAll);
  }

  /** Whether pages are shown, and no message. */
  get hasPages(): boolean {
    return this.#stage.matches('.be-grid, .be-focus');
  }

  /** Shows a message instead of pages. There is nothing to turn then, and the next pages are the first ones. */
  say(message: string) {
    this.#chunkStart = 0;
    this.#focusedIndex = null;
    this.#stage.className = 'be-stage';
    fill(this.#stage, el('div', { class: 'be-empty', role: 'status' }, message));
    this.#info.textContent = '';
    this.#back.hidden = true;
    for (const turn of [this.#previous, this.#next]) Object.assign(turn, { hidden: false, disabled: true });
  }

  /** Draws the chosen pages from the stack as it is now. */
  render() {
    const start = performance.now();
    const pages = previewPages();
    birdEyePerf.lastSources = pages.length;
    if (!pages.length) {
      this.say('Keine berechneten Seiten gefunden. Öffne einmal die Seitenansicht und versuche die Vogelperspektive erneut.');
      this.#previous.hidden = this.#next.hidden = true;
      return;
    }
    const wrapped = (index: number) => el('div', { class: 'be-paper-wrap' }, clonePage(pages[Math.min(index, pages.length - 1)]!));
    const focusedCard = [...this.#stage.children].indexOf(document.activeElement!);
    if (this.#focusedIndex !== null) {
      this.#stage.className = 'be-stage be-focus';
      fill(this.#stage, el('div', { class: 'be-focus-shell' }, wrapped(this.#focusedIndex)));
    } else {
      const shown = pages.slice(this.#chunkStart, this.#chunkStart + group);
      const cards = shown.map((_, turn) => this.#card(this.#chunkStart + turn, turn, wrapped(this.#chunkStart + turn)));
      // Pages that are only drawn again, now with their heads and numbers, don't come in a second time.
      const isSame = this.#stage.firstElementChild?.getAttribute('title') === cards[0]?.title;
      this.#stage.className = isSame ? 'be-stage be-grid' : 'be-stage be-grid be-entering';
      fill(this.#stage, ...cards);
      cards[focusedCard]?.focus();
      birdEyePerf.lastRenderMs = since(start);
    }
    this.#fitAll();
    this.refreshBar();
  }

  /** Brings count and buttons up to date, and leaves the pages as they are. */
  refreshBar() {
    const total = previewPages().length;
    const isSingle = this.#focusedIndex !== null;
    const end = Math.min(total, this.#chunkStart + group);
    const shown = isSingle ? `Seite ${this.#focusedIndex! + 1}` : `Seiten ${this.#chunkStart + 1}–${end}`;
    this.#info.textContent = ` · ${shown} von ${total}${this.isLive ? ' (wird noch berechnet …)' : ''}`;
    this.#back.hidden = !isSingle;
    Object.assign(this.#previous, { hidden: isSingle, disabled: !this.#chunkStart });
    Object.assign(this.#next, { hidden: isSingle, disabled: end >= total });
  }

  /** From a page that is shown alone back to its group; false when none is. */
  leavePage(): boolean {
    const index = this.#focusedIndex;
    if (index === null) return false;
    this.#turnTo(this.#chunkStart);
    (this.#stage.children[index - this.#chunkStart] as HTMLElement | undefined)?.focus();
    return true;
  }

  #turnTo(chunkStart: number) {
    this.#chunkStart = chunkStart;
    this.#focusedIndex = null;
    this.render();
  }

  #card(index: number, turn: number, page: HTMLElement): HTMLElement {
    const title = `Seite ${index + 1} vergrößern`;
    const onclick = () => {
      this.#focusedIndex = index;
      this.render();
      this.#back.focus();
    };
    // The card's name is its number, not the whole text of its page.
    page.inert = true;
    return el(
      'button',
      { type: 'button', class: 'be-shell', title, style: `--turn: ${turn}`, onclick },
      el('span', { class: 'tk-badge be-label' }, `Seite ${index + 1}`),
      page,
      el('span', { class: 'tk-badge be-hint' }, 'Zum Vergrößern anklicken'),
    );
  }

  #fitAll() {
    for (const copy of this.#stage.querySelectorAll<HTMLElement>('.be-paper')) {
      fitCopy(copy.parentElement!.parentElement!, copy, this.#focusedIndex !== null);
    }
  }
}
