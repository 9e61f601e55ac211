import { expect, test } from 'vitest';
import { toNormseiten } from './normseiten';

const textLines = (text: string) => toNormseiten(text, '').text.split('\n').slice(2);

test.each([
  ['x'.repeat(61), ['x'.repeat(60), 'x']],
  [`${'x'.repeat(33)} ${'y'.repeat(40)}`, ['x'.repeat(33), 'y'.repeat(40)]],
  [`${'x'.repeat(32)} ${'y'.repeat(40)}`, [`${'x'.repeat(32)} ${'y'.repeat(27)}`, 'y'.repeat(13)]],
  [`${'x'.repeat(60)} y`, ['x'.repeat(60), 'y']],
  [`${'x'.repeat(59)}🌊`, ['x'.repeat(59), '🌊']],
  ['\tEinzug  \r\n   \rEnde', ['    Einzug', '', 'Ende']],
])('no line is longer than 60 characters: %j', (text, lines) => {
  expect(textLines(text).slice(0, lines.length)).toEqual(lines);
});

test('every page has its header and exactly 30 lines', () => {
  const { text, pages } = toNormseiten(Array.from({ length: 61 }, (_, index) => String(index)).join('\n'), 'Die große Reise');
  const sheets = text.split('\n\f\n').map(page => page.split('\n'));
  expect([pages, sheets.map(lines => lines.length)]).toEqual([3, [32, 32, 32]]);
  expect(sheets[2]!.slice(0, 4)).toEqual([`DIE GROSSE REISE${' '.repeat(37)}SEITE 3`, '', '60', '']);
  expect(toNormseiten('', 'x'.repeat(70))).toEqual({ pages: 1, text: `${'X'.repeat(44)}         SEITE 1${'\n'.repeat(31)}` });
});
