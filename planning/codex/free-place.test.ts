import { expect, test } from 'vitest';
import { freePlace } from './free-place';

test('no new card covers another, however many are made at the same corner', () => {
  const cards = [{ x: 160, y: 40 }];
  for (let made = 0; made < 20; made++) cards.push(freePlace({ x: 30, y: 35 }, cards));
  expect(cards[1]).toEqual({ x: 30, y: 35 });
  const covered = cards.filter(one =>
    cards.some(other => other !== one && Math.abs(other.x - one.x) < 86 && Math.abs(other.y - one.y) < 36),
  );
  expect(covered).toEqual([]);
});
