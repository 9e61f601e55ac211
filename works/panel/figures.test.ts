/*
 * Checks the figures and the search behind the library cards with fixed values, mostly at the
 * limits where an answer changes. The current time is passed in, so the results don't depend on
 * the clock. No page is needed.
 */
import { expect, test } from 'vitest';
import type { WorkRecord } from '../published';
import { chooseWorks, formatTimeAgo, getWorkProgress, getWorkStatusInfo } from './figures';

test('a card says how long ago its work was changed', () => {
  // Months count from 0, so this is 5 March, and a full day earlier reads 04.03.
  const now = new Date(2026, 2, 5, 18, 0).getTime();
  const minute = 60000;
  // A time in the future counts as just now.
  for (const [ago, says] of [
    [-5 * minute, 'gerade eben'],
    [2 * minute - 1, 'gerade eben'],
    [2 * minute, 'vor 2 Min.'],
    [59 * minute, 'vor 59 Min.'],
    [60 * minute, 'vor 1 Std.'],
    [24 * 60 * minute - 1, 'vor 23 Std.'],
    [24 * 60 * minute, '04.03.'],
  ] as const) {
    expect(formatTimeAgo(now - ago, now)).toBe(says);
  }
  expect(formatTimeAgo(undefined, now)).toBe('');
});

test('progress needs a goal and ends at 100 %', () => {
  // 1000 of 80000 words are 1.25 %, rounded to 1; 1000 of 200 would be 500 % and is capped.
  expect([0, -100, 80000, 200].map(goal => getWorkProgress({ goal }, 1000).percent)).toEqual([0, 0, 1, 100]);
});

test('a click on the status leads back into the cycle from everywhere', () => {
  const next = (status?: string) => getWorkStatusInfo(status).next;
  // "constructor" is a name that every plain object inherits; it must count as an unknown status,
  // not as an entry of the table.
  expect([undefined, 'draft', 'revision', 'done', 'review', 'idea', 'constructor'].map(next)).toEqual([
    'revision',
    'revision',
    'done',
    'draft',
    'draft',
    'draft',
    'draft',
  ]);
});

test('works are found by title or genre, and by status also when they have none', () => {
  const works = [
    { id: '1', title: 'Moorkind', genre: 'Krimi' },
    { id: '2', title: 'Nebel über İzmir', genre: 'Roman', status: 'idea' },
  ] as WorkRecord[];
  const ids = (search: string, filter: Parameters<typeof chooseWorks>[2]) => chooseWorks(works, search, filter).map(work => work.id);
  expect([ids(' KRIMI ', 'all'), ids('izmir', 'all'), ids('', 'draft'), ids('', 'all')]).toEqual([['1'], ['2'], ['1'], ['1', '2']]);
});
