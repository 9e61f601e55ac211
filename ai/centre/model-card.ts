/*
 * Draws the card of one catalogue model and switches it between installable, installed and
 * loading. There is no separate state: the install button being disabled means that a download is
 * running. showProgress sets this, showEnd lifts it, and showInstalled gives way to it, so a
 * download must finish with showEnd before the card follows the server's list again.
 */
import { el, fill } from '../../lib/ui/dom';
import type { CatalogueModel } from '../routing/catalogue';

/** One recommended model. It is built once, so that a download keeps its bar whenever the list is refreshed. */
export class ModelCard {
  readonly element: HTMLElement;
  readonly #actions = el('div', { class: 'model-actions' });
  readonly #install: HTMLButtonElement;
  readonly #installed = el('button', { type: 'button', disabled: true }, '✓ Installiert');
  readonly #label = el('div', { class: 'ollama-card-progress-label' }, '⏳ Wird vorbereitet …');
  readonly #bar = el('div', { class: 'ollama-card-progress-bar' });
  readonly #progress = el('div', { class: 'ollama-card-progress' }, this.#label, this.#bar);

  constructor({ name, label, size, desc, kind }: CatalogueModel, install: (card: ModelCard) => void) {
    // The callback gets the card itself, so that the download can report to it.
    const onclick = () => install(this);
    this.#install = el('button', { type: 'button', class: 'install-model-btn', 'data-model': name, onclick }, '⬇ Installieren');
    this.element = el(
      'article',
      { class: kind === 'Standard Fallback' ? 'model-card recommended' : 'model-card', 'data-cloud-model': 0 },
      el(
        'div',
        { class: 'model-badges' },
        el('span', { class: 'tk-badge' }, size),
        el('span', { class: 'tk-badge' }, '✓ Keine zusätzlichen Kosten'),
      ),
      el('h4', {}, label),
      el('p', {}, desc),
      el('small', {}, '✓ ', el('b', {}, 'Keine zusätzlichen Ollama-Kosten:'), ' Dieses Modell läuft lokal auf deinem Rechner.'),
      this.#actions,
    );
    // Puts the first button in place, so it has to come after the buttons and their container
    // exist.
    this.showInstalled(false);
  }

  get isLoading() {
    return this.#install.disabled;
  }

  /** Shows what the server's list says. A running download is left alone. */
  showInstalled(isInstalled: boolean) {
    if (this.isLoading) return;
    const button = isInstalled ? this.#installed : this.#install;
    // A button that is already in place isn't inserted again, so a refresh without news leaves its
    // focus alone.
    if (!button.parentNode) fill(this.#actions, button);
    // Also clears the outcome of the last download, which therefore stays only until the next
    // refresh.
    this.#progress.remove();
  }

  /** Shows a running download. Without a percentage the bar stays where it is. */
  showProgress(text: string, percent?: number) {
    this.#install.disabled = true;
    this.#progress.classList.remove('is-bad');
    if (!this.#progress.parentNode) this.element.append(this.#progress);
    this.#label.textContent = text;
    // Compared with undefined, because 0 is a valid width.
    if (percent !== undefined) this.#bar.style.width = `${percent}%`;
  }

  showEnd(text: string, hasFailed: boolean) {
    // This call disables the button, so enabling it has to come afterwards. The bar is filled
    // after a failure too; the class tells the two apart.
    this.showProgress(text, 100);
    this.#progress.classList.toggle('is-bad', hasFailed);
    this.#install.disabled = false;
  }
}
