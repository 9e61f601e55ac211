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

test('a crash right after a reload takes nothing that was confirmed before it', async () => {
  const store = await start();
  store.writeText('tintenkate.codex.a', 'Anna');
  await settle();
  const disk = new Map(local.entries);
  store.writeText('tintenkate.codex.a', 'Anna und Bert');
  await settle();
  await start({ reload: true });
  await settle();
  local.entries = disk;
  await start();
  expect(local.getItem('tintenkate.codex.a')).toBe('Anna und Bert');
});

test('a crash among entries that belong together, once their notes are stored, brings back the missing ones', async () => {
  const store = await start();
  const { writeBefore } = await import('./key-journal');
  const project = ['codex', 'subplots', 'timeline'].map(name => [`tintenkate.${name}.a`, 'aus der Datei'] as const);
  const stored = writeBefore(project, [['work_data_a', 'der Text']]);
  // Another room stores something in that very moment.
  store.writeText('tintenkate.zoom', '1');
  await stored;
  const crashes = [new Map(local.entries)];
  for (const [key, value] of project.slice(0, 2)) store.writeText(key, value);
  crashes.push(new Map(local.entries));
  await settle();
  for (const disk of crashes) {
    local.entries = disk;
    await start();
    expect(project.map(([key]) => local.getItem(key))).toEqual(project.map(([, value]) => value));
  }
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

test('entries that the disk refuses are never called safe, and are written once it has room', async () => {
  const store = await start();
  const { keysAreSafe, watchJournal } = await import('./key-journal');
  const { whyRefused, writeStrict } = await import('./indexed-store');
  const told: (string | null)[] = [];
  watchJournal(trouble => told.push(trouble));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const open = vi.spyOn(indexedDB, 'open');
  const refuse = (message: string) =>
    open.mockImplementation(() => {
      throw new DOMException(message, 'UnknownError');
    });
  const full = expect.stringMatching(/^Der Datenträger, .* ist voll\./);
  refuse('Encountered full disk while opening backing store for indexedDB.open.');
  store.writeText('tintenkate.codex.a', 'Anna');
  expect(await keysAreSafe()).toBe(false);
  refuse('Internal error opening backing store for indexedDB.open.'); // once it has shut the store
  store.writeText('tintenkate.codex.b', 'Bert');
  expect(await keysAreSafe()).toBe(false);
  await expect(writeStrict('tintenkate.manuscriptModel.a', 'der Text')).rejects.toThrow();
  expect(whyRefused()).toEqual(full);
  open.mockRestore();
  expect(await keysAreSafe()).toBe(true);
  expect(told).toEqual([full, null]);
  local.entries = new Map();
  await start();
  expect([local.getItem('tintenkate.codex.a'), local.getItem('tintenkate.codex.b')]).toEqual(['Anna', 'Bert']);
});
