/*
 * Checks the two ways of cutting text for speech: long chunks for reading aloud, short ones with
 * pauses for the audiobook.
 */
import { expect, test } from 'vitest';
import { prepareChunks, splitTextForAudio } from './chunks';

const a = (count: number) => 'a'.repeat(count);

// The paragraph that just fits has 349 + 1 + 350 = 700 characters. A single longer sentence stays
// whole.
test.each([
  ['paragraphs', 'Eins\r\nzwei.  \n \n\n\tDrei.', ['Eins zwei.', 'Drei.']],
  ['a paragraph that just fits', `${a(348)}. ${a(349)}.`, [`${a(348)}. ${a(349)}.`]],
  ['one that doesn’t', `„${a(400)}!“ ${a(400)}? Ja.`, [`„${a(400)}!“`, `${a(400)}? Ja.`]],
  ['one with other quotation marks', `»${a(400)}!« ${a(400)}? Ja.`, [`»${a(400)}!«`, `${a(400)}? Ja.`]],
  ['one endless sentence', a(1000), [a(1000)]],
  ['nothing', ' \n\n ', []],
])('reading aloud breaks off only where a reader would: %s', (_, text, chunks) => {
  expect(prepareChunks(text)).toEqual(chunks);
});

// Each chunk is followed by its pause in seconds. A blank at position 75 is used for a cut; one at
// 74 is too early, so the cut falls after exactly 150 characters.
test.each([
  ['sentences', 'Eins. Zwei!', 'Eins.|0.4 Zwei!|0.8'],
  ['a heading, and a scene that ends', 'Eins\n\nZwei.\n\n\n\nDrei.', 'Eins|1.5 Zwei.|1.5 Drei.|0.8'],
  ['a long one with a comma', `${a(40)}, ${a(60)} ${a(80)}.`, `${a(40)},|0.15 ${a(60)}\u00a0${a(80)}.|0.8`],
  ['a long one with a late blank', `${a(75)} ${a(100)}.`, `${a(75)}|0 ${a(100)}.|0.8`],
  ['a long one without', `${a(74)} ${a(125)}.`, `${a(74)}\u00a0${a(75)}|0 ${a(50)}.|0.8`],
  ['nothing', ' ', ''],
])('the audiobook’s voice breathes where a reader would, and never gets more than 150 characters: %s', (_, text, breaths) => {
  // Marks a chunk's first inner blank, to tell it from the blanks that join chunks.
  expect(
    splitTextForAudio(text)
      .map(({ text, pause }) => `${text.replace(' ', '\u00a0')}|${pause}`)
      .join(' '),
  ).toBe(breaths);
});
