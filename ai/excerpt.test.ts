import { expect, test } from 'vitest';
import { truncateTextForPrompt, truncationNoteFor } from './excerpt';

test.each([
  ['a text that just fits stays untrimmed', ' abcdefghijklmnopqr ', ' abcdefghijklmnopqr '],
  ['the last late sentence end wins', 'Er kam zu uns. Ja!\nUnd dann', 'Er kam zu uns. Ja!'],
  ['a speech ends a sentence too', 'Er rief: »Ja!« Und dann', 'Er rief: »Ja!«'],
  ['an early sentence end gives way to a late blank', 'Er kam. Sie ging fort', 'Er kam. Sie ging'],
  ['a full stop at the limit may be that of an abbreviation', 'Er kam zu Herrn Prf. Weber', 'Er kam zu Herrn'],
  ['without a late blank the cut is hard', `ab ${'x'.repeat(30)}`, `ab ${'x'.repeat(17)}`],
  ['no character is torn apart', `${'x'.repeat(19)}🐙xx`, 'x'.repeat(19)],
])('%s', (_, text, sent) => {
  expect(truncateTextForPrompt(text, 20)).toEqual({ text: sent, truncated: text.length > 20, originalLength: text.length });
});

test('the model hears of a cut, and only of a cut', () => {
  expect(truncationNoteFor(truncateTextForPrompt('Kurz.', 20))).toBe('');
  expect(truncationNoteFor(truncateTextForPrompt('Wort '.repeat(11_600), 100), 'Manuskripttext')).toMatch(
    /^\nHINWEIS ZUR TEXTLÄNGE: Der folgende Manuskripttext .* ca\. 20 Wörter gekürzt worden \(geschätzt ca\. 10000 Wörter .*\n$/,
  );
});
