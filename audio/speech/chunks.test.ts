import { expect, test } from 'vitest';
import { prepareChunks, splitTextForAudio } from './chunks';

const a = (count: number) => 'a'.repeat(count);

test.each([
  ['paragraphs', 'Eins\r\nzwei.  \n \n\n\tDrei.', ['Eins zwei.', 'Drei.']],
  ['a paragraph that just fits', `${a(348)}. ${a(349)}.`, [`${a(348)}. ${a(349)}.`]],
  ['one that doesn’t', `„${a(400)}!“ ${a(400)}? Ja.`, [`„${a(400)}!“`, `${a(400)}? Ja.`]],
  ['one endless sentence', a(1000), [a(1000)]],
  ['nothing', ' \n\n ', []],
])('reading aloud breaks off only where a reader would: %s', (_, text, chunks) => {
  expect(prepareChunks(text)).toEqual(chunks);
});

test.each([
  ['short sentences', 'Eins. Zwei!\n\nDrei?', ['Eins. Zwei! Drei?']],
  ['two that don’t fit together', `${a(100)}. ${a(100)}.`, [`${a(100)}.`, `${a(100)}.`]],
  ['a long one with a late blank', `${a(75)} ${a(100)}`, [a(75), a(100)]],
  ['a long one without', `${a(74)} ${a(125)}`, [`${a(74)} ${a(75)}`, a(50)]],
  ['nothing', ' ', []],
])('the audiobook’s voice never gets more than 150 characters: %s', (_, text, chunks) => {
  expect(splitTextForAudio(text)).toEqual(chunks);
});
