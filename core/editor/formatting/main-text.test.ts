import { expect, test } from 'vitest';
import { type FrontLine, titlePages } from '../../model/published';

/** Pages with their lines; a heading begins with "#". */
function book(...pages: string[][]): FrontLine[] {
  const lineOf = (text: string): FrontLine => ({
    kind: text.startsWith('#') ? 'heading' : 'text',
    text,
  });
  return pages.flatMap(page => [...page.map(lineOf), { kind: 'break', text: '' }]);
}

const poems = Array.from({ length: 12 }, (_, index) => [`Gedicht ${index}`, 'und niemand kommt und niemand geht.']);
const novel = Array.from({ length: 31 }, () => 'Der Regen kam früher als sonst.');

test.each([
  ['behind title, dedication and motto', book(['NEBEL'], ['Für Paul'], ['»Wer den Wind sät …«'], novel), 6],
  ['with the first heading', book(['NEBEL'], ['# Eins', ...novel]), 2],
  ['with the first of many poems without headings', book(['WATTLICHT', 'Gedichte'], ...poems), 3],
  ['with the first poem behind the imprint', book(['WATTLICHT'], ['© 2026 Ilse Brandt'], ...poems), 4],
])('the main text begins %s', (_, lines, start) => expect(titlePages(lines).at(-1)?.to).toBe(start));
