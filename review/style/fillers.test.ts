/*
 * Checks how a struck word takes blanks, signs and quotation marks along, and what an occurrence's
 * context reports. Square brackets in a row mark the word to strike; they are removed before the
 * text reaches the code.
 */
import { expect, test } from 'vitest';
import { occContext, removeWordFromText } from './fillers';

test.each([
  ['[Eigentlich] wollte er gehen.', 'Wollte er gehen.'],
  ['Er sagte: [eigentlich] nicht.', 'Er sagte: nicht.'],
  ['Er kam\u00a0[eben].', 'Er kam.'],
  ['Er ging. „[Doch]\u00a0 über Nacht?“', 'Er ging. „Über Nacht?“'],
  ['Sie sagte [Ja] und ging.', 'Sie sagte und ging.'],
  ['[Ja]\nnein', '\nnein'],
  ['»[Ja], das will ich«', '»Das will ich«'],
  ['– [Ja], das will ich', '– Das will ich'],
  ['«[Ja]. Das will ich.»', '«Das will ich.»'],
  ['Er wollte, [ja], er musste.', 'Er wollte, er musste.'],
  ['Und [ja], er kam.', 'Und er kam.'],
  ['„Das will ich, [ja]“, sagte er.', '„Das will ich“, sagte er.'],
  ['Er ging – [eben] – nach Haus.', 'Er ging – nach Haus.'],
  ['Er sah auf. »[Ja].« Dann ging er.', 'Er sah auf. Dann ging er.'],
  ['„[Doch]“, sagte er.', 'Sagte er.'],
  ['Er sagte »[Ja]« und ging.', 'Er sagte und ging.'],
  ['»Komm.« [Ja] »Gleich.«', '»Komm.« »Gleich.«'],
  ['So ist er [eben], wenn er will.', 'So ist er, wenn er will.'],
])('striking in %j leaves %j', (marked, result) => {
  const text = marked.replace(/[[\]]/g, '');
  // The opening bracket is gone from `text`, so whatever followed it moves back by one. In the
  // third row the brackets stand at 7 and 12, which gives the word the range 7 to 11.
  const [start, end] = [marked.indexOf('['), marked.indexOf(']') - 1];
  expect(removeWordFromText(text, start, end, occContext(text, start, end).sentenceStart)).toBe(result);
});

// The first text has 102 characters before the word and exactly 80 after it, so only the front is
// cut, and the opening quotation mark lies outside the excerpt.
test('a context says where it was cut and whether the word is spoken, also when the speech began long before', () => {
  const text = `„${'x'.repeat(100)} doch ${'y'.repeat(79)}`;
  expect(occContext(text, 102, 106)).toMatchObject({ match: 'doch', cutBefore: true, cutAfter: false, inDialogue: true });
  expect(occContext('„Nein“ doch', 7, 11).inDialogue).toBe(false);
  expect(occContext('«Doch» ja', 1, 5).inDialogue).toBe(true);
  expect(occContext('«Doch» ja', 7, 9).inDialogue).toBe(false);
});
