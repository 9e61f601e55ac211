/*
 * Checks how the browser's English messages turn into sentences for the author, and how a full
 * disk outlasts the shut store reported after it.
 */
import { expect, test } from 'vitest';
import { fullDisk, lastingTrouble, shutStore, storeTrouble } from './trouble';

const full = expect.stringMatching(/^Der Datenträger.* ist voll\./);

test.each([
  ['Encountered full disk while opening backing store for indexedDB.open.', full],
  ['Encountered disk full while committing transaction.', full],
  ['Failed to write blobs (IOError)', full],
  ['Failed to write blobs (InvalidBlob)', shutStore],
  ['Der Name fehlt.', null],
])('an author reads what “%s” means to her', (message, meaning) => {
  expect(storeTrouble(message)).toEqual(meaning);
});

test('a full disk stays the reason while the browser keeps its store shut, and no longer', () => {
  // The order matters: the first `shutStore` stands for itself, a foreign message leaves the full
  // disk remembered, and null forgets it.
  const told = [shutStore, fullDisk(), 'Der Name fehlt.', shutStore, null, shutStore].map(trouble => lastingTrouble(trouble));
  expect(told).toEqual([shutStore, full, 'Der Name fehlt.', full, null, shutStore]);
});
