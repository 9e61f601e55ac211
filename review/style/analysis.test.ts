/*
 * Checks the style analysis from outside, by running whole texts through `analyseStyle` and
 * comparing its counts, hints and filler words. One test also passes the result on to
 * `styleFigures`, so a change in either the counting or the display shows up there.
 */
import { expect, test } from 'vitest';
import { analyseStyle } from './analysis';
import { styleFigures } from './figures';

const words = (count: number) => `Wort${' wort'.repeat(count - 1)}`;

// The rows with 27 and 28 words stand on both sides of the limit for a long sentence; quotation
// marks around it change the title of the hint.
test.each([
  ['Das Haus wurde gebaut.', []],
  ['Das Haus wurde schnell gebaut und bezogen, sagt man.', ['Passivkonstruktion („wurde schnell gebaut und bezogen“)']],
  ['Sie wurde überrascht.', ['Passivkonstruktion („wurde überrascht“)']],
  ['Man sah nichts. Niemand sah es. Der Roman konnte warten.', ['Generalisierendes „Man sah“']],
  [`${words(27)}.`, []],
  [`${words(28)}.`, ['Getragenes Satzgefüge (28 Wörter)']],
  [`„${words(28)}.“`, ['Ausführlicher Dialogsatz (28 Wörter)']],
])('the hints for %s', async (text, titles) => {
  expect((await analyseStyle(text)).issues.map(({ title }) => title)).toEqual(titles);
});

test('the figures of a text that was counted by hand', async () => {
  // 22 words of 35 syllables in sentences of 4, 12 and 6 words; 2 words are spoken.
  const text =
    '„Komm doch“, sagte Ilse. Die Lampe wurde eigentlich jeden Abend von ihr in das Fenster gestellt.\n\nDoch niemand wusste genau den Grund.';
  // Sentences of 4 and 6 words are short and the one of 12 is medium, which gives 67%, 33% and 0%.
  // Two spoken words of 22 are 9 %, and 22 words in 3 sentences average about 7.
  const analysis = await analyseStyle(text);
  expect(analysis).toMatchObject({ words: 22, syllables: 35, dialogueWords: 2 });
  expect(Object.values(styleFigures(analysis)).join(' | ')).toBe(
    '80 | Sehr leicht | 9 % | Beschreibend | 1x | 1 Satz | 13,6 % | 3 Prüfstellen | 67% | 33% | 0% | Ø 7 W. / Satz',
  );
});

test.each([
  "„Geht's, wenn's sein muss, Ilse?“ Er schwieg, wie's kam.",
  "»Geht's, wenn's sein muss, Ilse?« Er schwieg, wie's kam.",
  "«Geht's, wenn's sein muss, Ilse?» Er schwieg, wie's kam.",
  "“Geht's, wenn's sein muss, Ilse?” Er schwieg, wie's kam.",
  "\"Geht's, wenn's sein muss, Ilse?\" Er schwieg, wie's kam.",
])('an apostrophe is no speech: %s', async text => {
  expect(await analyseStyle(text)).toMatchObject({ words: 9, dialogueWords: 5 });
});

// Each entry reads word, count and count in speech. "Jawort", "ja-Wort" and "halt_" add nothing,
// and words with equal counts follow in German alphabetical order.
test('filler words count as whole words in any case, and apart where they are spoken', async () => {
  const { fillers } = await analyseStyle('„Ja“, JA, Jawort, ja-Wort, halt_ »eben\neben "im\u00a0Grunde" höchstwahrscheinlich faſt gewiſs');
  expect(fillers.map(({ word, count, dialogue }) => `${word} ${count}/${dialogue}`)).toEqual([
    'eben 2/1',
    'ja 2/1',
    'gewiss 1/0',
    'höchstwahrscheinlich 1/0',
    'im grunde 1/1',
  ]);
});

// The text has about 18,000 characters and so spans several stretches. Each paragraph has 9 words,
// 4 of them spoken. The offsets must refer to the whole text, not to the stretch in which a hint
// was found.
test('a long text is counted in steps without losing or doubling anything, and each hint knows its place', async () => {
  const paragraph = '„Das ist ja gut“, sagte er. Man sah nichts.';
  const text = Array(400).fill(paragraph).join('\n\n');
  const analysis = await analyseStyle(text);
  expect(analysis).toMatchObject({ words: 3600, dialogueWords: 1600, sentences: { short: 800 }, fillers: [{ count: 400, dialogue: 400 }] });
  expect(analysis.issues.map(({ sourceOffset }) => sourceOffset)).toEqual([...text.matchAll(/Man sah/g)].map(({ index }) => index));
});
