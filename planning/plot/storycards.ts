import { studioKeys } from '../../lib/store/stored-keys';
import { el, fill } from '../../lib/ui/dom';
import { drawRows, rowMeant } from '../../lib/ui/rows';
import { coloured, confirmDeletion, onClick, part, signButton } from '../controls';
import { Dock } from '../dock';
import { removeFrom, storedText } from '../plan';
import type { Storycard, Subplot } from '../published';
import { onWorkLeft } from '../shown-work';
import { storycardForm } from './card-dialog';
import { initStorycardDragAndDrop } from './card-drag';
import { moveStorycard } from './card-order';
import { storycards, subplots } from './plot-data';
import { shortTitles, strandOf } from './strands';

type ShownCard = Storycard & { strand: Pick<Subplot, 'title' | 'color'>; isFirst: boolean; isLast: boolean };

/** "all" or the id of a strand. */
let chosenFilter = 'all';

/** The chosen filter while its strand is there; without it no card would be seen, and no pill would say why. */
const filterFor = (strands: readonly Subplot[]) => (strands.some(({ id }) => id === chosenFilter) ? chosenFilter : 'all');

/** Whether the filter lets a card through. */
function passesFilter(strands: readonly Subplot[]) {
  const chosenStrand = strands.find(({ id }) => id === filterFor(strands));
  return ({ subplotId }: Storycard) => !chosenStrand || strandOf(subplotId, strands) === chosenStrand;
}

export function renderStorycardFilters() {
  const strands = subplots.read();
  const activeFilter = filterFor(strands);
  const labels = shortTitles(strands.map(({ title }) => title));
  const named = strands.map(({ id, title, color }, index) => ({ id, label: labels[index], title, color }));
  const pills = [{ id: 'all', label: 'Alle Stränge', title: undefined, color: '' }, ...named].map(pill => ({
    ...pill,
    isActive: pill.id === activeFilter,
  }));
  drawRows(part('storycardFilterRow'), pills, ({ id, label, title, color, isActive }) => {
    const choose = () => {
      chosenFilter = id;
      renderStorycardFilters();
      renderStorycards();
    };
    const attributes = { type: 'button', title, 'data-filter': id, 'aria-pressed': String(isActive), onclick: choose };
    const pill = el('button', { ...attributes, class: isActive ? 'storycard-filter-pill active' : 'storycard-filter-pill' }, label);
    if (color) coloured(pill, color).prepend(el('span', {}, '●'), ' ');
    return pill;
  });
}

/** Draws the cards that pass the filter, on the board and in the dock while it is pinned. */
export function renderStorycards() {
  const strands = subplots.read();
  const cards = storycards
    .read()
    .filter(passesFilter(strands))
    .map((card, index, { length }): ShownCard => {
      const { title, color } = strandOf(card.subplotId, strands);
      return { ...card, strand: { title, color }, isFirst: index === 0, isLast: index === length - 1 };
    });
  const draw = (container: HTMLElement) => {
    if (cards.length) drawRows(container, cards, cardOf);
    else fill(container, el('p', { class: 'empty-cards-hint' }, 'Keine Storykarten in diesem Strang.'));
  };
  draw(part('storycardsList'));
  if (part('pinnedStorycardsDock').hidden) fill(part('pinnedStorycardsContainer'));
  else draw(part('pinnedStorycardsContainer'));
}

const cardMeant = rowMeant<string>();

function cardOf(card: ShownCard): HTMLElement {
  const { id, title, text, turningPoint, strand, isFirst, isLast } = card;
  const pov = storedText(card.pov);
  const button = (action: string, sign: string, name: string, onclick: (event: MouseEvent) => unknown, disabled = false) =>
    signButton(sign, name, { 'data-action': action, 'data-id': id, onclick, disabled });
  const move = (direction: -1 | 1) => (event: MouseEvent) => {
    const meant = cardMeant(id, event);
    storycards.change(cards => moveStorycard(cards, meant, direction, passesFilter(subplots.read())));
    renderStorycards();
    // By keys it is moved on and on.
    document.activeElement?.closest('.storycard-item')?.scrollIntoView({ block: 'nearest' });
  };
  const item = el(
    'article',
    { class: 'storycard-item', 'data-card-id': id, draggable: 'true' },
    el(
      'div',
      { class: 'storycard-item-head' },
      el('span', { class: 'storycard-drag-handle', title: 'Mit der Maus greifen und frei verschieben', 'aria-hidden': 'true' }, '⠿'),
      el('b', {}, title),
    ),
    el('div', { class: 'storycard-item-body' }, text || 'Keine Beschreibung.'),
    el(
      'div',
      { class: 'storycard-tag-row' },
      el('span', { class: 'storycard-subplot-tag' }, `● ${strand.title}`),
      !!pov && el('span', { class: 'storycard-pov-tag' }, `👁 ${pov}`),
      !!turningPoint && el('span', { class: 'storycard-turning-tag', title: turningPoint }, `⚡ ${turningPoint}`),
    ),
    el(
      'div',
      { class: 'storycard-item-actions' },
      button('up', '↑', 'Nach oben', move(-1), isFirst),
      button('down', '↓', 'Nach unten', move(1), isLast),
      button('edit', '✏', 'Bearbeiten', () => editStorycard(id)),
      button('delete', '🗑', 'Löschen', () => deleteStorycard(card)),
    ),
  );
  return coloured(item, strand.color);
}

function editStorycard(id: string) {
  const card = storycards.read().find(each => each.id === id);
  if (card) storycardForm.open(card);
}

async function deleteStorycard({ id, title }: Storycard) {
  const question = `Möchtest du die Szene „${title}“ wirklich von der Pinnwand entfernen?`;
  if (!(await confirmDeletion('Storykarte löschen', question, 'Karte löschen', 'SZENENPLANUNG'))) return;
  storycards.change(cards => removeFrom(cards, card => card.id === id));
}

/** A new card lies at the end of the board, mostly below the panel's edge, and perhaps behind the filter. */
function showLastCard() {
  const strands = subplots.read();
  const strand = strandOf(storycards.read().at(-1)!.subplotId, strands);
  if (strand !== strands.find(({ id }) => id === chosenFilter)) chosenFilter = 'all';
  renderStorycardFilters();
  renderStorycards();
  for (const list of ['storycardsList', 'pinnedStorycardsContainer']) part(list).lastElementChild?.scrollIntoView({ block: 'nearest' });
}

export function installStorycards() {
  // The examples have the same ids in every work.
  onWorkLeft(() => {
    chosenFilter = 'all';
  });
  for (const id of ['storycardsList', 'pinnedStorycardsContainer']) initStorycardDragAndDrop(part(id));
  const dock = new Dock(part('pinnedStorycardsDock'), {
    key: studioKeys.storycardsDock.name,
    top: 150,
    highest: 100,
    accepts: ({ left, top }) => left > 50 && left < innerWidth - 100 && top > 80 && top < innerHeight - 100,
  });
  const toggleStorycardsDock = () => {
    dock.toggle(renderStorycards);
    const button = part('pinStorycardsDockBtn');
    button.textContent = dock.isPinned ? '📌 Angepinnt' : '📌 Neben Text';
    button.ariaPressed = String(dock.isPinned);
  };
  onClick({
    addStorycardBtn: () => storycardForm.open(undefined, showLastCard),
    pinStorycardsDockBtn: toggleStorycardsDock,
    unpinStorycardsBtn: toggleStorycardsDock,
  });
}
