import { expect, test } from 'vitest';
import type { ResearchItem } from '../published';
import { harmlessType, shownItem, textToInsert } from './items';

const text = 'text/plain;charset=utf-8';

test.each([
  ['image/png', 'image/png'],
  ['application/pdf', 'application/pdf'],
  ['text/html; charset=utf-8', text],
  ['image/svg+xml', text],
  ['application/xhtml+xml', text],
  ['application/xml', text],
  ['image/png,text/html', null],
  ['application/vnd.openxmlformats-officedocument.wordprocessingml.document', null],
])('a file of type %s is shown as %s', (mime, shownAs) => {
  expect(harmlessType({ mime, name: 'Datei' })).toBe(shownAs);
});

test.each([
  [{ type: 'quote', text: 'Watt' }, '\n> „Watt“\n'],
  [{ type: 'link', title: 'Pegel', url: 'https://p.example' }, ' Pegel: https://p.example '],
  [{ type: 'source', title: 'Chronik', author: 'Tedsen', year: '1974' }, ' (Tedsen, Chronik 1974) '],
  [{ type: 'source', title: 'Chronik' }, ' (Chronik) '],
  [{ type: 'fremd', title: 'Nur ein Titel' }, 'Nur ein Titel'],
])('each kind goes into the book in its own form', (item, inserted) => {
  expect(textToInsert(shownItem(item as ResearchItem))).toBe(inserted);
});
