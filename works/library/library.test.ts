import { expect, test } from 'vitest';
import { titleInBook } from './library';

test.each([
  ['a restored copy', { title: 'Siel (Wiederhergestellt)', copyOf: 'Siel' }, 'Siel'],
  ['a copy with another title', { title: 'Sielwärter', copyOf: 'Siel' }, 'Sielwärter'],
  ['a manuscript that came back', { title: 'Siel (2)', copyOf: 'Siel' }, 'Siel'],
  ['a title of the author’s that ends so', { title: 'Das Bild (Wiederhergestellt)' }, 'Das Bild (Wiederhergestellt)'],
  [
    'a copy of that',
    { title: 'Das Bild (Wiederhergestellt) (Wiederhergestellt)', copyOf: 'Das Bild (Wiederhergestellt)' },
    'Das Bild (Wiederhergestellt)',
  ],
])('%s has its own title in print', (_, work, title) => {
  expect(titleInBook(work)).toBe(title);
});
