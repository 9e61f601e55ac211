import { expect, test } from 'vitest';
import { labelPlaces } from './label-places';

const card = { width: 86, height: 36 };

test.each([
  ['with room between them', 172, 66, 40],
  ['as close as they were placed earlier', 92, 44, 1],
])('no label lies under a card or on another label, in a cast whose cards stand %s', (_, column, row, least) => {
  const cards = Array.from({ length: 35 }, (_, at) => ({ x: 6 + (at % 3) * column, y: 6 + Math.floor(at / 3) * row }));
  const centre = (at: number) => ({ x: cards[at % 35]!.x + 43, y: cards[at % 35]!.y + 18 });
  const lines = Array.from({ length: 40 }, (_, at) => ({
    start: centre(at),
    end: centre(at * 7 + 1),
    label: at % 2 ? 'Vater von' : 'kennt',
  }));
  const labels = labelPlaces(lines, cards, card, 3 * column).flatMap((place, at) => {
    if (!place) return [];
    const { x, y } = place;
    const half = lines[at]!.label.length * 3;
    return { left: x - half, top: y - 8, right: x + half, bottom: y + 2 };
  });
  const boxes = [...cards.map(({ x, y }) => ({ left: x, top: y, right: x + card.width, bottom: y + card.height })), ...labels];
  const covered = labels.filter(one =>
    boxes.some(
      other => other !== one && other.left < one.right && one.left < other.right && other.top < one.bottom && one.top < other.bottom,
    ),
  );
  expect(covered).toEqual([]);
  expect(labels.length).toBeGreaterThanOrEqual(least);
  expect(labels.every(({ left, top }) => left >= 0 && top >= 0)).toBe(true);
});

test('a label with room stands on the middle of its line', () => {
  const line = { start: { x: 49, y: 24 }, end: { x: 249, y: 24 }, label: 'kennt' };
  const cards = [0, 200].map(x => ({ x: x + 6, y: 6 }));
  expect(labelPlaces([line], cards, card, 300)).toEqual([{ x: 149, y: 21 }]);
});
