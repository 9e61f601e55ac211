// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dbGet, dbSet } from '../../lib/store/indexed-store';
import { LiveCover } from './live-cover';
import { itemsOf } from './record';

const picture = 'data:image/png;base64,AAAA';
const activate = (workId: string) => localStorage.setItem('tintenkate.activeWorkId', workId);
const stored = (workId: string) => JSON.parse(localStorage.getItem(`tintenkate.cover.${workId}`) ?? 'null');
const store = (workId: string, record: object) => localStorage.setItem(`tintenkate.cover.${workId}`, JSON.stringify(record));
const refuse = () => {
  throw new Error('voll');
};

const failed = vi.fn();
let titleOf = (workId: string) => `Buch ${workId}`;
const newLive = () => new LiveCover({ titleOf: workId => titleOf(workId), saved() {}, failed });

async function loaded() {
  const live = newLive();
  expect(await live.load()).toBe(true);
  return live;
}

beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
  localStorage.clear();
  failed.mockClear();
  activate('a');
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test('a new work has the standard cover, and nothing is stored before it is loaded and changed', async () => {
  const live = newLive();
  expect(await live.change(cover => (cover.author = 'zu früh'))).toBe(false);
  await live.load();
  expect(live.record).toMatchObject({ title: 'Buch a', author: '', image: 'images/cover.png', templateId: 'standard-cover' });
  expect(itemsOf(live.record).some(item => item.visible)).toBe(false);
  expect(stored('a')).toBeNull();
});

test('a text shown on the standard cover is still shown after the next start', async () => {
  await (await loaded()).change(cover => (cover.elements.author.visible = true));
  expect((await loaded()).record).toMatchObject({ image: 'images/cover.png', elements: { author: { visible: true } } });
});

test('changes still under way at a work switch reach their own work, and of two switches the second wins', async () => {
  const live = await loaded();
  const saving = live.change(cover => Object.assign(cover, { author: 'Anna', image: picture }));
  activate('b');
  const first = live.load();
  activate('c');
  expect(await Promise.all([saving, first, live.load(), live.load()])).toEqual([true, false, true, true]);
  expect(live.record).toMatchObject({ title: 'Buch c', author: '' });
  expect([stored('a').author, stored('b'), stored('c')]).toEqual(['Anna', null, null]);
  expect(await dbGet('tintenkate.cover.image.a')).toBe(picture);
});

test('a picture leaves an older record, is written once and goes when it is removed', async () => {
  store('a', { image: picture, templateId: 'standard-cover', older: 7 });
  const live = await loaded();
  expect(live.record).toMatchObject({ image: picture, defaultCoverDismissed: true, templateId: '' });
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  await live.change(cover => (cover.author = 'A'));
  await live.change(cover => (cover.author = 'An'));
  expect(put).toHaveBeenCalledOnce();
  expect(stored('a')).not.toHaveProperty('image');
  expect((await loaded()).record).toMatchObject({ image: picture, older: 7 });
  await live.change(cover => (cover.image = ''));
  expect([stored('a').image, await dbGet('tintenkate.cover.image.a')]).toEqual(['', null]);
});

test('a refused picture keeps the record from being written; the design stays and the next save tries again', async () => {
  const live = await loaded();
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(refuse);
  expect(await live.change(cover => (cover.image = picture))).toBe(false);
  expect([stored('a'), failed.mock.calls.length]).toEqual([null, 1]);
  await live.load();
  expect(await live.change(cover => (cover.author = 'Anna'))).toBe(true);
  expect((await loaded()).record).toMatchObject({ image: picture, author: 'Anna' });
});

test('a cover that can’t be read is not overwritten, and a reset puts it aside', async () => {
  const live = await loaded();
  activate('b');
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementationOnce(refuse);
  expect(await live.load()).toBe(false);
  localStorage.setItem('tintenkate.cover.b', '{"title":');
  expect([await live.load(), live.loadedWorkId, failed.mock.calls.length]).toEqual([false, 'a', 2]);
  expect(localStorage.getItem('tintenkate.cover.b')).toBe('{"title":');
  expect(await live.reset()).toBe(true);
  expect([live.record.title, live.history.canUndo]).toEqual(['Buch b', false]);
  expect(Object.values(localStorage)).toContain('{"title":');
});

test('a cover follows the title of its work until the author types another', async () => {
  const live = await loaded();
  await live.change(cover => (cover.author = 'Anna'));
  const before = titleOf;
  titleOf = () => 'Der Stechlin';
  try {
    await live.load();
    expect([live.record.title, (await loaded()).record.title]).toEqual(['Der Stechlin', 'Der Stechlin']);
    await live.change(cover => (cover.title = 'Stechlin'));
    titleOf = before;
    await live.load();
    expect([live.record.title, (await loaded()).record.title]).toEqual(['Stechlin', 'Stechlin']);
  } finally {
    titleOf = before;
  }
});

test('a restored backup takes the place of the cover in memory', async () => {
  const live = await loaded();
  await live.change(cover => Object.assign(cover, { author: 'neu', image: picture }));
  await dbSet('tintenkate.cover.image.a', `${picture}BBBB`);
  await live.load();
  expect(live.record.image).toBe(`${picture}BBBB`);
  store('a', { author: 'alt' });
  await live.load();
  expect(live.record.author).toBe('alt');
});

test('undo goes back 59 steps and across pictures; a change that changes nothing keeps what can be redone', async () => {
  const live = await loaded();
  for (let step = 1; step <= 60; step++)
    void live.change(cover => Object.assign(cover, { volume: String(step), image: step > 1 ? picture : '' }));
  for (let step = 0; step < 70; step++) live.step('undo');
  expect(live.record).toMatchObject({ volume: '1', image: '' });
  void live.change(cover => (cover.volume = '1'));
  live.step('redo');
  expect(live.record).toMatchObject({ volume: '2', image: picture });
  await live.change(cover => (cover.volume = 'anders'));
  expect([live.history.canRedo, stored('a').volume]).toEqual([false, 'anders']);
});
