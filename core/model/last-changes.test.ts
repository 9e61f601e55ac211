// @vitest-environment jsdom
import { IDBFactory } from 'fake-indexeddb';
import { expect, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { createManuscriptCore } from './manuscript-core';

const anew = async () => {
  const core = createManuscriptCore();
  await core.loadForWork('w', []);
  return core.getPlainText();
};

test('the last changes reach the next window, whether or not a save under way still arrives, and never an older or newer text', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.useFakeTimers({ toFake: ['setTimeout'] }); // nothing is saved but on demand
  const core = createManuscriptCore();
  await core.loadForWork('w', ['<h2>A</h2><p>eins</p><p>zwei</p>']);
  core.updateFromHtml('<h2>A</h2><p>eins, neu</p><p>zwei</p>');
  expect(core.keepLastChanges()).toBe(true);
  expect(await anew()).toBe('A\n\neins, neu\n\nzwei');

  const saving = core.persistNow();
  core.updateFromHtml('<h2>A</h2><p>eins, neu</p><p>dazu</p><p>zwei</p><p>drei</p>');
  core.keepLastChanges();
  const noted = { ...localStorage };
  await saving;
  Object.assign(localStorage, noted);
  expect(await anew()).toBe('A\n\neins, neu\n\ndazu\n\nzwei\n\ndrei');

  core.updateFromHtml('<h2>A</h2><p>Schluss</p>');
  await core.persistNow();
  Object.assign(localStorage, noted);
  expect(await anew()).toBe('A\n\nSchluss');
  core.updateFromHtml(`<p>${'x'.repeat(200_000)}</p>`);
  expect(core.keepLastChanges()).toBe(false);
});
