import { el, fill } from '../../lib/ui/dom';
import type { DiffPiece } from './word-diff';

/** About so many characters fill a line of the box. */
const lineLength = 75;

const nodeOf = ({ kind, text }: DiffPiece) => (kind === 'same' ? text : el(kind, { class: `diff-${kind}` }, text));

/** The box with the comparison. Of a novel it draws only the portions that come near the view; the others just hold their place. */
export class DiffView {
  readonly #waiting = new Map<HTMLElement, readonly DiffPiece[]>();
  readonly #nearView: IntersectionObserver;

  constructor(private readonly box: HTMLElement) {
    const drawNear = (entries: IntersectionObserverEntry[]) => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) this.#draw(target as HTMLElement);
    };
    this.#nearView = new IntersectionObserver(drawNear, { root: box, rootMargin: '600px 0px' });
    box.addEventListener('copy', event => this.#copyThen(event));
  }

  /** Shows a remark in place of a comparison. */
  say(text: string) {
    this.#nearView.disconnect();
    this.#waiting.clear();
    fill(this.box, el('p', { class: 'diff-remark' }, text));
  }

  /** Shows a comparison at its first change. */
  show(portions: readonly (readonly DiffPiece[])[]) {
    this.say('');
    const places = portions.map(pieces => {
      const place = el('div');
      place.style.height = `${Math.ceil(pieces.reduce((sum, { text }) => sum + text.length, 0) / lineLength)}lh`;
      this.#waiting.set(place, pieces);
      this.#nearView.observe(place);
      return place;
    });
    fill(this.box, ...places);
    const first = Math.max(
      0,
      portions.findIndex(pieces => pieces.some(({ kind }) => kind !== 'same')),
    );
    // With its neighbours, so that it stays where it is put.
    for (const place of places.slice(Math.max(0, first - 1), first + 2)) this.#draw(place);
    const change = places[first]?.querySelector<HTMLElement>('del,ins');
    this.box.scrollTop = change ? change.offsetTop - this.box.clientHeight / 3 : 0;
  }

  /** Copies the wording of then. As it is drawn it would come back struck out, and without the portions that were never in view. */
  #copyThen(event: ClipboardEvent) {
    const selection = getSelection()!;
    if (selection.isCollapsed) return;
    const selected = selection.getRangeAt(0);
    for (const place of [...this.#waiting.keys()]) if (selected.intersectsNode(place)) this.#draw(place);
    const copied = selected.cloneContents();
    for (const later of copied.querySelectorAll('ins')) later.remove();
    event.clipboardData!.setData('text/plain', copied.textContent || String(selected));
    event.preventDefault();
  }

  #draw(place: HTMLElement) {
    const pieces = this.#waiting.get(place);
    if (!pieces) return;
    this.#waiting.delete(place);
    this.#nearView.unobserve(place);
    place.style.height = '';
    fill(place, ...pieces.map(nodeOf));
  }
}
