import { onWorkLeft } from '../shown-work';
import { dropStorycard } from './card-order';
import { storycards } from './plot-data';

const cardAt = ({ target }: Event) => (target instanceof Element ? target.closest<HTMLElement>('.storycard-item') : null);

function isInUpperHalf(card: HTMLElement, { clientY }: DragEvent): boolean {
  const { top, height } = card.getBoundingClientRect();
  return clientY < top + height / 2;
}

/** Lets the author order the cards of one container by dragging. A card from elsewhere is not taken. */
export function initStorycardDragAndDrop(container: HTMLElement) {
  let dragged: HTMLElement | null = null;
  let marked: HTMLElement | null = null;
  let isOnButton = false;

  const mark = (card: HTMLElement | null, isAbove = false) => {
    if (card !== marked) marked?.classList.remove('drag-over-top', 'drag-over-bottom');
    marked = card;
    card?.classList.toggle('drag-over-top', isAbove);
    card?.classList.toggle('drag-over-bottom', !isAbove);
  };
  const end = () => {
    mark(null);
    dragged?.classList.remove('is-dragging');
    dragged = null;
    document.body.classList.remove('is-storycard-dragging');
  };

  // The start of a drag names the card, not what was pressed in it.
  container.addEventListener('pointerdown', ({ target }) => {
    isOnButton = !!(target as Element).closest('button');
  });
  container.addEventListener('dragstart', event => {
    const card = cardAt(event);
    if (!card || isOnButton) return event.preventDefault();
    dragged = card;
    // On the card itself, which may be drawn anew and leave the container before the drag ends.
    card.addEventListener('dragend', end, { once: true });
    document.body.classList.add('is-storycard-dragging');
    event.dataTransfer!.setData('text/plain', card.dataset.cardId!);
    event.dataTransfer!.effectAllowed = 'move';
    // The picture under the pointer is taken first.
    setTimeout(() => dragged?.classList.add('is-dragging'));
  });
  container.addEventListener('dragover', event => {
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'move';
    const card = cardAt(event);
    // In the gap between two cards the mark stays, for that is where it stands.
    if (card) mark(dragged && card !== dragged ? card : null, isInUpperHalf(card, event));
  });
  container.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!container.contains(relatedTarget as Node | null)) mark(null);
  });
  container.addEventListener('drop', event => {
    event.preventDefault();
    event.stopPropagation();
    const target = cardAt(event) ?? marked;
    const id = dragged?.dataset.cardId;
    if (id && target && target !== dragged) {
      const side = isInUpperHalf(target, event) ? 'before' : 'after';
      storycards.change(cards => dropStorycard(cards, id, target.dataset.cardId!, side));
    }
    end();
  });
  // A card let go over the sheet would write its id into the book.
  addEventListener(
    'drop',
    event => {
      if (!dragged || container.contains(event.target as Node)) return;
      event.preventDefault();
      event.stopPropagation();
    },
    true,
  );
  onWorkLeft(end);
}
