// Both work on the whole list: a filter changes what is seen, never where a card is looked up.

type Cards = { id: string }[];

/** Moves a card one place up (-1) or down (1); nothing at the list's ends. */
export function moveStorycard(cards: Cards, id: string, direction: -1 | 1) {
  const index = cards.findIndex(card => card.id === id);
  if (index >= 0 && cards[index + direction]) cards.splice(index + direction, 0, ...cards.splice(index, 1));
}

/** Puts a card right before or after another one; nothing when either is missing. */
export function dropStorycard(cards: Cards, id: string, targetId: string, side: 'before' | 'after') {
  const indexOf = (wanted: string) => cards.findIndex(card => card.id === wanted);
  if (id === targetId || indexOf(id) < 0 || indexOf(targetId) < 0) return;
  const dragged = cards.splice(indexOf(id), 1);
  cards.splice(indexOf(targetId) + (side === 'after' ? 1 : 0), 0, ...dragged);
}
