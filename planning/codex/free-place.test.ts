import { expect, test } from 'vitest';
import { freePlace } from './free-place';

test('new cards take the width of the board and leave room between them, however many are made at one corner', () => {
  for (const [width, right] of [
    [280, 194],
    [900, 814],
  ] as const) {
    const cards = [{ x: 160, y: 140 }];
    for (let made = 0; made < 35; made++) cards.push(freePlace({ x: 30, y: 35 }, cards, width));
    expect(cards[1]).toEqual({ x: 30, y: 35 });
    const isClose = (one: (typeof cards)[0], other: typeof one) => Math.abs(other.x - one.x) < 160 && Math.abs(other.y - one.y) < 60;
    expect(cards.filter(one => cards.some(other => other !== one && isClose(one, other)))).toEqual([]);
    expect(cards.every(({ x }) => x <= right)).toBe(true);
    expect(cards.some(({ x }) => x > right - 172)).toBe(true);
  }
});
