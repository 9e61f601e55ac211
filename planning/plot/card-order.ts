type Cards = { id: string }[];

/** Moves a card up (-1) or down (1), past the next one that the board shows; nothing at its ends. */
export function moveStorycard<Card extends { id: string }>(cards: Card[], id: string, direction: -1 | 1, isShown: (card: Card) => boolean) {
  const shown = cards.filter(isShown);
  const neighbour = shown[shown.findIndex(card => card.id === id) + direction];
  if (neighbour) dropStorycard(cards, id, neighbour.id, direction < 0 ? 'before' : 'after');
}

/** Puts a card right before or after another one; nothing when either is missing. */
export function dropStorycard(cards: Cards, id: string, targetId: string, side: 'before' | 'after') {
  const indexOf = (wanted: string) => cards.findIndex(card => card.id === wanted);
  if (id === targetId || indexOf(id) < 0 || indexOf(targetId) < 0) return;
  const dragged = cards.splice(indexOf(id), 1);
  cards.splice(indexOf(targetId) + (side === 'after' ? 1 : 0), 0, ...dragged);
}
