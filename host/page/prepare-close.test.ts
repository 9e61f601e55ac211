// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { endsWithWindow } from '../../lib/long-work';
import * as journal from '../../lib/store/key-journal';
import { prepareClose, saveBeforeClose } from './prepare-close';

let saves: number;
/**
 * surface() compares this object by identity, so assigning a fresh {} counts as an edit of the
 * text.
 */
let doc: object;
let workId: string;

beforeEach(() => {
  saves = 0;
  doc = {};
  workId = 'roman';
  localStorage.setItem('tintenkate.activeWorkId', 'roman');
  // The stubs read workId and doc at each call, so a test can swap either while a save is running.
  Object.assign(window, {
    __tintenkateUiRevision: 1,
    ManuscriptCore: { getState: () => ({ workId }) },
    EditorBridge: { getEditor: () => ({ state: { doc } }) },
  });
});

afterEach(() => {
  vi.useRealTimers();
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'F2', bubbles: true })); // ends the typing
});

// Only an explicit false refuses a save. The fourth row swaps doc in saves 1 to 4, so save 5 is
// the first with an equal surface before and after. The last two rows report success, and
// holdsWork, asked again afterwards, makes the answer false.
test.each<[string, number, boolean, (save: number) => unknown]>([
  ['a quiet text is saved once', 1, true, () => true],
  ['a sentence typed during the save is saved too', 2, true, save => save > 1 || (doc = {})],
  ['so is input that has not reached the document yet', 2, true, save => save > 1 || window.__tintenkateUiRevision!++],
  ['and text that is still changing by itself', 5, true, save => save > 4 || (doc = {})],
  ['a refused save keeps the window open', 1, false, () => false],
  ['so does another work in the sheet', 1, false, () => (workId = 'anderes')],
  ['and another work opened meanwhile', 1, false, () => localStorage.setItem('tintenkate.activeWorkId', 'anderes')],
])('%s', async (_, expectedSaves, safe, during) => {
  window.saveLocal = async () => during(++saves) !== false;
  expect(await saveBeforeClose()).toBe(safe);
  expect(saves).toBe(expectedSaves);
});

/** Types a letter every tenth of a second, for so long. */
function typeFor(time: number) {
  const typing = setInterval(() => {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
    doc = {};
  }, 100);
  setTimeout(() => clearInterval(typing), time);
}

// prepareClose stops waiting after 25 s: typing for 5 s leaves a pause to answer in, while typing
// for 60 s ends in 'later', even when the save was refused.
test.each<[string, number, unknown, Partial<{ refused: boolean; job: boolean }>]>([
  ['whoever types on for a while has every letter saved before the window closes', 5000, true, {}],
  ['who never pauses keeps the window and is asked nothing', 60_000, 'later', {}],
  ['nor is she while the store refuses', 60_000, 'later', { refused: true }],
  ['in her pause she hears of it', 5000, false, { refused: true }],
  ['and of what would end with the window', 5000, { ends: '• PDF-Export' }, { job: true }],
])('%s', async (_, time, expected, { refused, job }) => {
  vi.useFakeTimers();
  let saved = doc;
  window.saveLocal = async () => {
    saved = doc;
    return !refused;
  };
  const ended = job ? endsWithWindow(() => 'PDF-Export') : () => {};
  typeFor(time);
  await vi.advanceTimersByTimeAsync(150);
  const start = performance.now();
  // Time and saved text are read when the answer arrives, not after the 70 s below, by when the
  // typing has long stopped.
  const answer = prepareClose().then(answer => [answer, performance.now() - start < 30_000, saved === doc]);
  await vi.advanceTimersByTimeAsync(70_000);
  // Must come after the timers: prepareClose asks for running jobs last, once the saving and the
  // pause are over.
  ended();
  expect(await answer).toEqual([expected, true, expected === true || !!job]);
});

test('a word typed while the disk still takes the planning is saved too', async () => {
  vi.useFakeTimers();
  let saved = doc;
  window.saveLocal = async () => {
    saved = doc;
    return true;
  };
  // Letters start at 200 ms while this answer takes 500 ms, so they can come after saveAndCopy has
  // last compared the surface. prepareClose saves again because she was still writing when that
  // finished.
  const keys = vi.spyOn(journal, 'keysAreSafe').mockImplementation(() => new Promise(resolve => setTimeout(() => resolve(true), 500)));
  const answer = prepareClose();
  await vi.advanceTimersByTimeAsync(100);
  typeFor(1000);
  await vi.advanceTimersByTimeAsync(10_000);
  keys.mockRestore();
  expect([await answer, saved === doc]).toEqual([true, true]);
});

test('whoever closes while a work is being opened waits for it instead of being warned', async () => {
  const listeners = new Set<() => void>();
  const session = {
    phase: 'loading',
    lockedBy: null,
    onChange(listener: () => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  Object.assign(window, { TintenkateSession: session });
  window.saveLocal = async () => session.phase === 'live';
  const safe = saveBeforeClose();
  session.phase = 'live';
  // openingDone has subscribed by now, since saveBeforeClose runs up to that wait without
  // yielding. The size check below shows that it unsubscribed.
  for (const listener of listeners) listener();
  expect(await safe).toBe(true);
  expect(listeners.size).toBe(0);
  window.TintenkateSession = undefined;
});

test('without a manuscript or a way to save nothing counts as saved', async () => {
  window.saveLocal = undefined;
  expect(await saveBeforeClose()).toBe(false);
  window.saveLocal = async () => true;
  // saveLocal would succeed here, but without a core holdsWork fails before it is called.
  window.ManuscriptCore = undefined;
  expect(await saveBeforeClose()).toBe(false);
});
