import { expect, test } from 'vitest';
import { condenseCritiqueNotes, splitManuscriptForCritique } from './critique-pieces';

test.each([
  ['paragraphs that just fit', 'aaaa\r\n\r\nbbbbbb\r\n\r\ncc', ['aaaa\n\nbbbbbb', 'cc']],
  ['one character more', 'aaaa\n\nbbbbbbb', ['aaaa', 'bbbbbbb']],
  ['a long paragraph', '»Was denn?!« Nichts da.', ['»Was denn?!«', 'Nichts da.']],
  ['a speech in single marks', '›Was denn?!‹ Nichts da.', ['›Was denn?!‹', 'Nichts da.']],
  ['stray full stops', '… und du? … Ich nicht.', ['… und du? …', 'Ich nicht.']],
  ['an endless sentence', `So. ${'x'.repeat(11)}🐙x`, ['So.', 'x'.repeat(11), '🐙x']],
  ['a blank text', ' \n ', []],
])('the cuts fall in the right places with %s', (_, text, pieces) => {
  expect(splitManuscriptForCritique(text, 12)).toEqual(pieces);
});

test('whatever the text, every character is in exactly one piece and no piece is too long', () => {
  const parts = ['Wort', 'Donaudampfschiff', ' ', ' ', '.', '?!', '…', '«', '"', '\n', '\n\n', '🐙'];
  let seed = 1;
  const next = () => (seed = (seed * 48_271) % 2_147_483_647);
  for (let round = 0; round < 500; round++) {
    const text = Array.from({ length: 80 }, () => parts[next() % parts.length]).join('');
    const limit = 5 + (next() % 60);
    const pieces = splitManuscriptForCritique(text, limit);
    expect(pieces.join('').replace(/\s/g, '')).toBe(text.replace(/\s/g, ''));
    expect(pieces.filter(piece => !piece || piece.length > limit || /\p{Cs}/u.test(piece))).toEqual([]);
  }
});

test('notes are condensed only when they must be, each once, and a model that does not shorten them ends the run', async () => {
  const batches: string[] = [];
  const condense = async (batch: string) => `kurz ${batches.push(batch)}`;
  expect(await condenseCritiqueNotes(['a', 'b'], condense)).toBe('TEILANALYSE 1:\na\n\nTEILANALYSE 2:\nb');
  const notes = [8000, 8000, 19_000, 10].map(length => 'x'.repeat(length));
  expect(await condenseCritiqueNotes(notes, condense)).toBe([1, 2, 3].map(k => `ZWISCHENSYNTHESE ${k}:\nkurz ${k}`).join('\n\n'));
  expect(batches.map(batch => batch.match(/\d/g)?.join())).toEqual(['1,2', '3', '4']);
  await expect(condenseCritiqueNotes(notes, async batch => batch)).rejects.toThrow('nicht weiter verdichtet');
});
