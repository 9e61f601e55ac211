// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { LockHolder, TintenkateSession } from '../../works/published';
import { fullText, installWordStatistics, stats } from './word-statistics';

/**
 * Trimmed, so that the paragraph doesn't end in a space that would count as a character.
 */
const words = (count: number) => `<p>${'Wort '.repeat(count).trim()}</p>`;
const sheet = document.createElement('div');
const shown = () => ['docWords', 'todayWordsCount'].map(id => document.getElementById(id)!.textContent);

/**
 * Puts a work on the sheet and has it counted. No editor is set up here, so the text is read from
 * the elements and counted anew on each call.
 */
function open(workId: string | null, html: string) {
  window.TintenkateSession = { workId } as Window['TintenkateSession'];
  sheet.innerHTML = html;
  stats();
}

// The module keeps its last count and its writing day from one test to the next. Clearing the
// storage resets the day only once the date differs from the one it holds.
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2025, 5, 1, 12) });
  localStorage.clear();
  document.body.innerHTML = '<b id="docWords"></b><b id="todayWordsCount"></b>';
  window.editors = () => [sheet];
  // Far enough in the past that `stats` doesn't take the author to be typing.
  window.lastKeystrokeTime = 0;
});

test('only what was written today counts: not the book itself, not another book, not a sheet without one', () => {
  open(null, words(3));
  expect(shown()).toEqual(['', '']);
  open('a', words(1500));
  expect(shown()).toEqual(['Wörter: 1.500', '+0']);
  open('a', words(1520));
  // The start moves by 90,000 − 1,520 = 88,480, from 1,500 to 89,980, which leaves the 20 words
  // written in the first book.
  open('b', words(90_000));
  expect(shown()).toEqual(['Wörter: 90.000', '+20']);
  open('b', words(90_005));
  open('a', words(1520));
  expect(shown()).toEqual(['Wörter: 1.520', '+25']);
  // Another UTC date: the next count, 1,530, becomes the new start.
  vi.setSystemTime(Date.UTC(2025, 5, 2, 1));
  open('a', words(1530));
  expect(shown()).toEqual(['Wörter: 1.530', '+0']);
});

test('words typed right before a lock count, and whatever a switch or a restore does under it does not', () => {
  let tell!: (session: TintenkateSession) => void;
  window.TintenkateSession = { workId: null, onChange: listener => (tell = listener) } as Partial<TintenkateSession> as TintenkateSession;
  installWordStatistics();
  // Changes the current session and tells the listener at once, as a lock being set or released
  // would.
  const lock = (lockedBy: LockHolder | null) => tell(Object.assign(window.TintenkateSession!, { lockedBy }));
  open('a', words(1500));
  // Not counted by `stats` any more; the lock itself has to notice these 20 words.
  sheet.innerHTML = words(1520);
  lock('switch');
  open('b', words(90_000));
  lock(null);
  expect(shown()).toEqual(['Wörter: 90.000', '+20']);
  lock('restore');
  open('b', words(5000));
  // The same work shrank from 90,000 to 5,000 under the lock, so the start moves down by 85,000 to
  // 4,980.
  lock(null);
  expect(shown()).toEqual(['Wörter: 5.000', '+20']);
  sheet.innerHTML = words(5003);
  lock('restore');
  // Carries 23 words over the reload. The next count, 70, then gives a start of 70 − 23 = 47.
  dispatchEvent(new Event('pagehide'));
  open('b', words(70));
  expect(shown()).toEqual(['Wörter: 70', '+23']);
});

test('a call while the author types waits for the pause', () => {
  window.scheduleStats = vi.fn();
  // 100 ms ago lies within the typing pause of 400 ms.
  window.lastKeystrokeTime = Date.now() - 100;
  open('a', words(7));
  expect(shown()).toEqual(['', '']);
  expect(window.scheduleStats).toHaveBeenCalled();
});

test('paragraphs and lines never grow together in the plain text', () => {
  open('a', '<p>eins<br>zwei</p><blockquote><p>drei</p></blockquote>');
  expect(fullText()).toBe('eins\nzwei\n\ndrei');
});
