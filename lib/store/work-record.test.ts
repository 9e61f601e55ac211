// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { isObject, WorkRecordStore } from './work-record';

const notes = () =>
  new WorkRecordStore<{ text: string }>({
    key: workId => `notizen.${workId}`,
    isShape: isObject,
    // Spreading null adds nothing, so a work without notes gets the empty text.
    normalise: stored => ({ text: '', ...(stored as object | null) }),
    what: 'die Notizen',
  });

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

test('what was read in one work is not written into the one that is open by now', () => {
  localStorage.setItem('tintenkate.activeWorkId', 'a');
  const record = notes().of();
  // The handle has fixed its key by now; the switch only changes what `isActive` answers.
  localStorage.setItem('tintenkate.activeWorkId', 'b');
  expect(record.write({ text: 'für A' })).toBe(true);
  expect([record.isActive(), localStorage.getItem('notizen.a'), localStorage.getItem('notizen.b')]).toEqual([
    false,
    '{"text":"für A"}',
    null,
  ]);
});

// The first is JSON cut off in the middle; the second parses, but `isObject` refuses a list.
test.each(['{"text":"halb', '["eine Liste"]'])('%s is put aside before a record takes its place', stored => {
  localStorage.setItem('notizen.a', stored);
  expect(notes().of('a').write({ text: 'neu' })).toBe(true);
  const aside = Object.keys(localStorage).find(key => key.startsWith('notizen.a.unlesbar.'));
  expect(localStorage.getItem(aside!)).toBe(stored);
});

test('a full store is reported once, not at every key, and again when it fills up anew', () => {
  window.customAlert = vi.fn();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // One record serves both rounds, because the notice belongs to its store and a new store would
  // start a new one.
  const record = notes().of('a');
  for (const streak of [1, 2]) {
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('voll', 'QuotaExceededError');
    });
    expect([record.write({ text: 'a' }), record.write({ text: 'ab' })]).toEqual([false, false]);
    expect(window.customAlert).toHaveBeenCalledTimes(streak);
    full.mockRestore();
    // This success ends the streak: two refusals in the first round make one alert, and the second
    // round brings the count to two.
    expect(record.write({ text: 'abc' })).toBe(true);
  }
});
