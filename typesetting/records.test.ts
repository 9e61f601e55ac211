// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { bookLayoutDefaults, bookMatterDefaults, booksetDefaults } from './record-defaults';
import { changeBookset, loadBookMatter, loadBookset, normaliseBookLayout, readBookLayout, saveBookLayout, saveBookMatter } from './records';

beforeEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
});

const openWork = (id: string) => localStorage.setItem('tintenkate.activeWorkId', id);

test('stored rules lie over the defaults, and rules of a newer version survive a change', () => {
  localStorage.setItem('tintenkate.bookset.v1', '{"pageNumbers":false,"later":1}');
  expect(loadBookset()).toEqual({ ...booksetDefaults, pageNumbers: false, later: 1 });
  changeBookset({ firstLineIndentMm: 4 });
  expect(JSON.parse(localStorage.getItem('tintenkate.bookset.v1')!)).toMatchObject({ pageNumbers: false, later: 1, firstLineIndentMm: 4 });
});

test('whatever the layout record holds, pages get usable numbers', () => {
  const read = (name: string, values: unknown[]) =>
    values.map(value => (normaliseBookLayout({ [name]: value }) as unknown as Record<string, unknown>)[name]);
  expect(read('insideMm', [60, -5, 'abc', null, '22'])).toEqual([50, 0, 18, 0, 22]);
  expect(read('numberStart', [0, 100000, 2.5, '7'])).toEqual([1, 99999, 1, 7]);
  expect(read('numberStyle', ['roman', 'roman-lower'])).toEqual(['inherit', 'roman-lower']);
  expect(normaliseBookLayout('[')).toEqual(bookLayoutDefaults);
});

test('each work has its own layout; a text that can’t be read is kept aside', () => {
  expect(saveBookLayout({ insideMm: 60 }).insideMm).toBe(50);
  expect(localStorage.getItem('tintenkate.booklayout.v2.default')).toContain('"insideMm":60');
  openWork('b');
  expect(readBookLayout()).toEqual(bookLayoutDefaults);
  localStorage.setItem('tintenkate.booklayout.v2.b', '{"insideMm":2');
  saveBookLayout({ gutterMm: 3 });
  expect(Object.values({ ...localStorage })).toContain('{"insideMm":2');
});

test('saving book matter after a switch never mixes the texts of two works', () => {
  openWork('a');
  saveBookMatter({ dedicationText: 'Für Ilse' });
  openWork('b');
  expect(saveBookMatter({ tocEnabled: true })).toEqual({ ...bookMatterDefaults, tocEnabled: true });
  openWork('a');
  expect(loadBookMatter().dedicationText).toBe('Für Ilse');
});

test('a full store refuses a layout aloud, and says once that a dedication is not kept', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('voll', 'QuotaExceededError');
  });
  expect(() => saveBookLayout({ insideMm: 20 })).toThrow('voll');
  const notices = (window.customAlert = vi.fn(async () => {}));
  saveBookMatter({ dedicationText: 'Für Il' });
  saveBookMatter({ dedicationText: 'Für Ilse' });
  expect(notices.mock.calls).toEqual([['Nicht gespeichert', expect.stringContaining('Buchteile'), '⚠️', 'SPEICHER']]);
});
