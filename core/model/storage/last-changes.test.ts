// @vitest-environment jsdom
import { IDBFactory } from 'fake-indexeddb';
import { expect, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { createManuscriptCore } from '../manuscript-core';

/** A book of which only the changed parts have room in the key-value store. */
const book = (text: string, end = '') => `<h2>A</h2>${text}<p>${'x'.repeat(200_000)}</p><p>Ende${end}</p>`;

/**
 * A second core on the same stores stands for the next window. It gets no pages, so what it shows
 * comes from storage; the long filler is shortened and the heading cut off.
 */
const anew = async () => {
  const core = createManuscriptCore();
  await core.loadForWork('w', []);
  return core.getPlainText().replace(/x{9,}/, '…').split('\n\n').slice(1);
};

test('the last changes reach the next window, whether or not a save under way still arrives, and never an older or newer text', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.useFakeTimers({ toFake: ['setTimeout'] }); // nothing is saved but on demand
  const core = createManuscriptCore();
  await core.loadForWork('w', [book('<p>eins</p><p>zwei</p>')]);
  core.updateFromHtml(book('<p>eins, neu</p><p>zwei</p>'));
  expect(core.keepLastChanges()).toBe(true);
  expect(await anew()).toEqual(['eins, neu', 'zwei', '…', 'Ende']);

  // Not awaited, so the next note has to cover two revisions: the confirmed one and the one being
  // written.
  const saving = core.persistNow();
  expect(core.keepLastChanges()).toBe(true);
  core.updateFromHtml(book('<p>eins, neu</p><p>dazu</p><p>zwei</p><p>drei</p>', ' gut'));
  expect(core.keepLastChanges()).toBe(true);
  // The finished save drops the notes, so they are put back as if they had outlived it.
  const noted = { ...localStorage };
  await saving;
  Object.assign(localStorage, noted);
  expect(await anew()).toEqual(['eins, neu', 'dazu', 'zwei', 'drei', '…', 'Ende gut']);

  core.updateFromHtml(book('<p>Schluss</p>'));
  await core.persistNow();
  // These notes name older revisions than the stored one, so they must be ignored.
  Object.assign(localStorage, noted);
  expect(await anew()).toEqual(['Schluss', '…', 'Ende']);
  // 200,000 characters exceed the 180,000 a note may have.
  core.updateFromHtml(book(`<p>${'y'.repeat(200_000)}</p>`));
  expect(core.keepLastChanges()).toBe(false);
});
