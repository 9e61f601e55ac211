/*
 * Checks that Markdown signs go while the same signs stay where they belong to the text.
 */
import { expect, test } from 'vitest';
import { withoutEmphasis, withoutMarks } from './marks';

test.each([
  ['### 1. **Wirkung**\n\nDicht.', '1. Wirkung\n\nDicht.'],
  ['**Ruth:** sie *zögert* __kurz__, `leise`', 'Ruth: sie zögert kurz, leise'],
  ['**Fett und *kursiv***, ***beides***', 'Fett und kursiv, beides'],
  ['- **Tempo:** gut\n* 1898 in Husum, † 1960', '- Tempo: gut\n* 1898 in Husum, † 1960'],
  ['Leser*innen und Autor*innen, 3 * 4 * 5, ein_datei_name, #hashtag', 'Leser*innen und Autor*innen, 3 * 4 * 5, ein_datei_name, #hashtag'],
])('%j reads %j in a field', (answer, expected) => expect(withoutMarks(answer)).toBe(expected));

test('text for the book keeps what begins its lines', () => {
  // A mark has to touch its word; the stars of "* * *" have white space behind them, so the line
  // survives.
  expect(withoutEmphasis('- Komm *schnell*!\n\n* * *\n> **Nein.**')).toBe('- Komm schnell!\n\n* * *\n> Nein.');
});
