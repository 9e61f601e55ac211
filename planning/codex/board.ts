import { el, svg } from '../../lib/ui/dom';
import { dragBy } from '../../lib/ui/drag';
import { drawRows } from '../../lib/ui/rows';
import { isDrag, within } from '../dock';
import type { CodexData, CodexRelation } from '../published';
import { categories, categoryOf } from './categories';
import type { CodexObject } from './codex-data';
import { labelPlaces } from './label-places';

/** What a card shows. `kind` is "char" or a world entry's category. */
export interface Card {
  id: string;
  kind: string;
  icon: string;
  name: string;
  role: string;
  x: number;
  y: number;
  isChosen: boolean;
}

interface BoardActions {
  clickCard(card: Card): void;
  /** False when it was refused. */
  moveCard(card: Card, to: Point): boolean;
  clickLine(relation: CodexRelation): void;
}

type Point = Pick<Card, 'x' | 'y'>;

function cardsOf({ chars, worldEntities }: CodexData, chosenId: string | undefined): Card[] {
  const common = ({ id, name, x, y }: CodexObject) => ({ id, name, x, y, isChosen: id === chosenId });
  const people = chars.map(each => ({ ...common(each), kind: 'char', icon: '👤', role: each.role || 'Figur' }));
  const world = worldEntities.map(each => {
    const kind = categoryOf(each);
    return { ...common(each), kind, icon: categories[kind].icon, role: each.location || categories[kind].label };
  });
  return [...people, ...world];
}

/** One surface on which the codex lies as cards and lines. */
export class Board {
  readonly #cards: HTMLElement;
  readonly #lines: SVGElement;
  #places = new Map<string, Point>();
  #relations: CodexRelation[] = [];
  /** From a card's corner to its centre; all cards have one size. */
  #half: Point = { x: 0, y: 0 };
  #labelPlaces: (Point | null)[] = [];
  /** The lines and cards for which the labels were placed. */
  #labelled = '';

  constructor(
    readonly surface: HTMLElement,
    private readonly actions: BoardActions,
  ) {
    this.#cards = surface.querySelector('.denkbrett-cards')!;
    this.#lines = surface.querySelector('svg')!;
  }

  /** A hidden board has no layout by which lines could be placed; it is drawn when it is shown. */
  draw(codex: CodexData, chosenId?: string) {
    if (!this.surface.checkVisibility()) return this.clear();
    const cards = cardsOf(codex, chosenId);
    const isMeasured = this.#cards.hasChildNodes();
    drawRows(this.#cards, cards, card => this.#createNode(card));
    const first = this.#cards.firstElementChild as HTMLElement | null;
    if (first && !isMeasured) this.#half = { x: first.offsetWidth / 2, y: first.offsetHeight / 2 };
    this.#places = new Map(cards.map(({ id, x, y }) => [id, { x, y }]));
    this.#relations = codex.relations;
    this.#drawRelations();
  }

  /** Also ends a drag, without storing it. */
  clear() {
    this.#cards.replaceChildren();
    this.#lines.replaceChildren();
    this.#labelled = '';
  }

  #createNode(card: Card): HTMLElement {
    const { id, kind, icon, name, role } = card;
    const node = el(
      'button',
      { type: 'button', id: `node_${this.surface.id}_${id}`, class: 'char-node', title: `${name} · ${role}` },
      el('span', { class: 'char-node-title' }, `${icon} ${name}`),
      el('span', { class: 'char-node-role' }, role),
    );
    if (kind !== 'char') node.classList.add(`node-type-${kind}`);
    node.classList.toggle('selected-for-connect', card.isChosen);
    place(node, card);
    this.#makeDraggable(node, card);
    return node;
  }

  #makeDraggable(node: HTMLElement, card: Card) {
    let isDragged = false;
    let room: Point;
    let reached: Point;
    const moveTo = (point: Point) => {
      place(node, point);
      this.#places.set(card.id, point);
    };
    dragBy(node, {
      onStart: () => {
        isDragged = false;
        room = { x: this.surface.scrollWidth - node.offsetWidth, y: this.surface.scrollHeight - node.offsetHeight };
        return true;
      },
      onMove: way => {
        isDragged ||= isDrag(way);
        reached = { x: Math.round(within(0, card.x + way.dx, room.x)), y: Math.round(within(0, card.y + way.dy, room.y)) };
        moveTo(reached);
        this.#drawRelations(card.id);
      },
      onEnd: () => {
        // The card goes back, and is drawn anew where the codex has it then.
        moveTo(card);
        if (!isDragged || !this.actions.moveCard(card, reached)) this.#drawRelations();
      },
    });
    node.addEventListener('click', event => {
      event.stopPropagation();
      // A click by keyboard counts no presses.
      if (!isDragged || !event.detail) this.actions.clickCard(card);
      isDragged = false;
    });
  }

  /** While a card is being moved its labels stay on the middle of their lines, and the others where they are. */
  #drawRelations(movedId?: string) {
    const centre = (id: string) => {
      const { x, y } = this.#places.get(id)!;
      return { x: x + this.#half.x, y: y + this.#half.y };
    };
    const lines = this.#relations
      .filter(({ from, to }) => this.#places.has(from) && this.#places.has(to))
      .map(relation => ({ id: relation.from, relation, start: centre(relation.from), end: centre(relation.to), label: relation.label }));
    if (!movedId) this.#placeLabels(lines);
    const rows = lines.map(({ label, ...line }, index) => {
      const isMoved = movedId === line.relation.from || movedId === line.relation.to;
      const middle = { x: (line.start.x + line.end.x) / 2, y: (line.start.y + line.end.y) / 2 - 3 };
      return { ...line, labelAt: isMoved ? middle : this.#labelPlaces[index]! };
    });
    drawRows(this.#lines, rows, ({ relation, start, end, labelAt }) => {
      const ends = { x1: start.x, y1: start.y, x2: end.x, y2: end.y };
      const group = svg('g', { class: 'relation-group' });
      group.append(svg('line', { ...ends, stroke: 'transparent', 'stroke-width': 14 }), svg('line', { ...ends, class: 'relation-line' }));
      if (labelAt) group.append(svg('text', { class: 'relation-label', ...labelAt }, relation.label));
      else group.append(svg('title', {}, relation.label));
      group.addEventListener('click', event => {
        event.stopPropagation();
        this.actions.clickLine(relation);
      });
      return group;
    });
  }

  /** Writing in a card's form draws the board with each key, but moves nothing on it. */
  #placeLabels(lines: Parameters<typeof labelPlaces>[0]) {
    const cards = [...this.#places.values()];
    const drawn = JSON.stringify([lines, cards]);
    if (drawn === this.#labelled) return;
    this.#labelled = drawn;
    const card = { width: 2 * this.#half.x, height: 2 * this.#half.y };
    const width = Math.max(this.surface.clientWidth, ...cards.map(({ x }) => x + card.width));
    this.#labelPlaces = labelPlaces(lines, cards, card, width);
  }
}

function place({ style }: HTMLElement, { x, y }: Point) {
  style.left = `${x}px`;
  style.top = `${y}px`;
}
