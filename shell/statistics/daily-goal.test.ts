/*
 * Checks the arithmetic of the daily goal at its limits, with a fixed time and hand-made day
 * records instead of the clock and the storage.
 */
import { expect, test } from 'vitest';
import { pace, percent, streak } from './daily-goal';

const now = Date.UTC(2025, 2, 31, 0, 5);
const opened = { startWords: 100, activeSeconds: 0 };

test('a streak counts every day without a gap, over months and the change of the clocks', () => {
  expect(streak({}, now)).toBe(1);
  const days = { '2025-03-31': opened, '2025-03-30': { startWords: null, activeSeconds: 61 }, '2025-03-29': opened };
  // The 28th is missing, so the 27th no longer counts.
  expect(streak({ ...days, '2025-03-27': opened }, now)).toBe(3);
  // 60 seconds are not enough without a start count; 61 are.
  expect(streak({ ...days, '2025-03-30': { startWords: null, activeSeconds: 60 } }, now)).toBe(1);
  expect(streak({ '2025-03-30': opened }, now)).toBe(1);
  const year = Object.fromEntries(
    Array.from({ length: 365 }, (_, day) => [new Date(now - day * 864e5).toISOString().slice(0, 10), opened]),
  );
  // A full year stops at the cap of 60.
  expect(streak(year, now)).toBe(60);
});

test('goals and pace stay sensible at their edges', () => {
  expect([percent(5, 1000), percent(1500, 1000), percent(10, -5)]).toEqual([1, 100, 0]);
  expect([pace(100, 180), pace(100, 360)]).toEqual([0, 1000]);
});
