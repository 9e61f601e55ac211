import { expect, test } from 'vitest';
import { copyToOffer, dismissalOf } from './copy';

const copy = (capturedAt: number, changes = {}) => ({ version: 2 as const, workId: 'a', capturedAt, pages: ['Text'], ...changes });
const model = (updatedAt: number, reason = 'continuous-editor-save') => ({ workId: 'a', revision: 4, updatedAt, reason });

test.each([
  ['newer than the manuscript', [copy(11)], model(10), 11],
  ['as old as the manuscript', [copy(10)], model(10), null],
  ['older, but the manuscript was only just built from old pages', [copy(5, { revision: 3 })], model(10, 'migration-from-pages'), 5],
  ['that was taken while the clock was ahead, before the last save', [copy(20, { revision: 3 }), copy(12, { revision: 4 })], model(10), 12],
  ['the newest of two', [copy(11), copy(12)], model(10), 12],
  ['one unreadable, one good', [null, copy(12)], model(10), 12],
  ['of another work', [copy(11, { workId: 'b' })], model(10), null],
  ['with too many pages', [copy(11, { pages: Array(10001).fill('') })], model(10), null],
  ['too long', [copy(11, { pages: ['x'.repeat(4000001)] })], model(10), null],
  ['from an unknown version', [copy(11, { version: 3 })], model(10), null],
  ['while another work’s manuscript is loaded', [copy(11)], { ...model(10), workId: 'b' }, null],
])('a copy %s', (_, copies, loaded, offered) => {
  expect(copyToOffer('a', copies, loaded, null)?.capturedAt ?? null).toBe(offered);
});

test('a declined copy is not offered again, a later one is', () => {
  const declined = dismissalOf(copy(11));
  expect(copyToOffer('a', [copy(11)], model(10), declined)).toBeNull();
  expect(copyToOffer('a', [copy(12)], model(10), declined)).not.toBeNull();
});
