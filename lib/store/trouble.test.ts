import { expect, test } from 'vitest';
import { shutStore, storeTrouble } from './trouble';

const full = expect.stringMatching(/^Der Datenträger.* ist voll\./);

test.each([
  ['Encountered full disk while opening backing store for indexedDB.open.', full],
  ['Failed to write blobs (IOError)', full],
  ['Failed to write blobs (InvalidBlob)', shutStore],
  ['Der Name fehlt.', null],
])('an author reads what “%s” means to her', (message, meaning) => {
  expect(storeTrouble(message)).toEqual(meaning);
});
