import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** A key-value store whose latest entries a crash can take away, as the window's does. */
class Storage {
  entries = new Map<string, string>();
  getItem = (key: string) => this.entries.get(key) ?? null;
  setItem = (key: string, value: string) => void this.entries.set(key, String(value));
  removeItem = (key: string) => void this.entries.delete(key);
}

let local: Storage;

/** Starts the program on this disk; a reload keeps the session. */
async function start({ reload = false } = {}) {
  if (!reload) vi.stubGlobal('sessionStorage', new Storage());
  vi.stubGlobal('localStorage', local);
  vi.resetModules();
  const { openKeyJournal } = await import('./key-journal');
  await openKeyJournal();
  return import('./key-value');
}

const settle = () => new Promise(resolve => setTimeout(resolve, 50));

beforeEach(() => {
  local = new Storage();
});
afterEach(() => vi.unstubAllGlobals());

test('after a crash the latest entries are back, however little of them had reached the disk', async () => {
  const store = await start();
  store.writeText('tintenkate.works', 'ein Buch');
  store.writeText('tintenkate.zoom', '1');
  await settle();
  const disk = new Map(local.entries);
  store.writeText('tintenkate.works', 'zwei Bücher');
  store.removeKey('tintenkate.zoom');
  await settle();

  // Some browsers open the pages of a crashed session again as if they were reloaded.
  for (const reload of [true, false]) {
    local.entries = new Map(disk);
    await start({ reload });
    expect([local.getItem('tintenkate.works'), local.getItem('tintenkate.zoom')]).toEqual(['zwei Bücher', null]);
  }

  local.entries = new Map(); // nothing had reached the disk at all
  await start();
  expect(local.getItem('tintenkate.works')).toBe('zwei Bücher');
});

test('a store that was emptied or changed on purpose stays so', async () => {
  const store = await start();
  store.writeText('tintenkate.works', 'alt');
  await settle();
  local.setItem('tintenkate.works', 'von Hand');
  await start();
  expect(local.getItem('tintenkate.works')).toBe('von Hand');
  local.entries.clear();
  await start({ reload: true });
  expect(local.getItem('tintenkate.works')).toBeNull();
});
