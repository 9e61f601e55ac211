// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { saveBeforeClose } from './prepare-close';

let saves: number;
let doc: object;
let workId: string;

beforeEach(() => {
  saves = 0;
  doc = {};
  workId = 'roman';
  localStorage.setItem('tintenkate.activeWorkId', 'roman');
  Object.assign(window, {
    __tintenkateUiRevision: 1,
    ManuscriptCore: { getState: () => ({ workId }) },
    EditorBridge: { getEditor: () => ({ state: { doc } }) },
  });
});

test.each<[string, number, boolean, (save: number) => unknown]>([
  ['a quiet text is saved once', 1, true, () => true],
  ['a sentence typed during the save is saved too', 2, true, save => save > 1 || (doc = {})],
  ['so is input that has not reached the document yet', 2, true, save => save > 1 || window.__tintenkateUiRevision!++],
  ['whoever goes on typing keeps the window open', 2, false, () => (doc = {})],
  ['a refused save keeps the window open', 1, false, () => false],
  ['so does another work in the sheet', 1, false, () => (workId = 'anderes')],
  ['and another work opened meanwhile', 1, false, () => localStorage.setItem('tintenkate.activeWorkId', 'anderes')],
])('%s', async (_, expectedSaves, safe, during) => {
  window.saveLocal = async () => during(++saves) !== false;
  expect(await saveBeforeClose()).toBe(safe);
  expect(saves).toBe(expectedSaves);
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
  for (const listener of listeners) listener();
  expect(await safe).toBe(true);
  expect(listeners.size).toBe(0);
  window.TintenkateSession = undefined;
});

test('without a manuscript or a way to save nothing counts as saved', async () => {
  window.saveLocal = undefined;
  expect(await saveBeforeClose()).toBe(false);
  window.saveLocal = async () => true;
  window.ManuscriptCore = undefined;
  expect(await saveBeforeClose()).toBe(false);
});
