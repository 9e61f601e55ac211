// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { formatTimer, WritingDay } from './writing-time';

const key = 'tintenkate.dailyStats';
let now = 0;
/**
 * Stands for a reopened window: a new object knows only what was stored. It asks for `now` on each
 * call, so a test can move the time under it.
 */
const newDay = () => new WritingDay(() => now);
const stored = () => JSON.parse(localStorage.getItem(key)!);

beforeEach(() => {
  localStorage.clear();
  now = Date.UTC(2025, 1, 1, 23, 59);
});

test('writing time and today’s words go on after the window was closed', () => {
  const day = newDay();
  expect(day.wordsToday(1000)).toBe(0);
  // Seconds are stored at multiples of 15, so the sixteenth exists only in memory and is gone for
  // the next object.
  for (let second = 0; second < 16; second++) day.addSecond();
  expect(stored()).toEqual({ '2025-02-01': { startWords: 1000, activeSeconds: 15 } });
  const later = newDay();
  expect([later.activeSeconds, later.wordsToday(1250)]).toEqual([15, 250]);
  later.carryOver(1250);
  // The 250 carried words set the start to 90,000 − 250 = 89,750. The next object reads that start
  // back, hence 260 for ten words more.
  expect(newDay().wordsToday(90_000)).toBe(250);
  expect(newDay().wordsToday(90_010)).toBe(260);
});

test('a new day and another book begin without yesterday’s and foreign words', () => {
  const day = newDay();
  day.wordsToday(1000);
  day.addSecond();
  // The start becomes 51,000, so 51,200 leaves 200 words.
  day.moveStart(50_000);
  expect(day.wordsToday(51_200)).toBe(200);
  // From 23:59 to 00:01 UTC, with the same object still in use.
  now += 120_000;
  expect([day.activeSeconds, day.wordsToday(51_200)]).toEqual([0, 0]);
  expect(Object.keys(stored())).toEqual(['2025-02-01', '2025-02-02']);
});

test('days that can’t be read are not overwritten', () => {
  localStorage.setItem(key, '{"2025-01-31":');
  const day = newDay();
  day.wordsToday(10);
  // The start is still kept in memory, so the day can be counted although nothing is written.
  expect(day.wordsToday(12)).toBe(2);
  expect(localStorage.getItem(key)).toBe('{"2025-01-31":');
});

test('the timer’s text', () => {
  // From one hour on the seconds are dropped: 5,430 s are 90 full minutes, thus 01:30.
  expect([0, 59, 61, 3599, 3600, 5430, 360000].map(formatTimer)).toEqual([
    '00:00',
    '00:59',
    '01:01',
    '59:59',
    '01:00 Std.',
    '01:30 Std.',
    '100:00 Std.',
  ]);
});
