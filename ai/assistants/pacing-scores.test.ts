/*
 * Pins the local score at the limits of its rules, the choice of the calm pair, and how a model's
 * reply is matched to chapters, scaled or rejected.
 */
import { expect, test } from 'vitest';
import { diagnose, localRow, modelRows } from './pacing-scores';

const chapter = (text: string, number = 1) => ({ number, title: `K${number}`, text });
/** One sentence of this many words, beginning with the given ones. */
const sentence = (length: number, ...words: string[]) => `${[...words, ...Array(length - words.length).fill('und')].join(' ')}.`;
const times = (count: number, word: string): string[] => Array(count).fill(word);

// The base is 5. Text without words counts as average length, so “!!!” stays at 5 and a fourth
// mark adds 1. Twelve “ANGST” would add 4 but are capped at 2. “Süßtee” counts as “tee” because \b
// sees a word boundary after ß; “Teekanne” does not.
test.each([
  [sentence(9), 7],
  [sentence(10), 6],
  [sentence(13), 5],
  [sentence(22), 5],
  [sentence(23), 3],
  ['!!!', 5],
  ['!!!!', 6],
  [sentence(15, ...times(5, 'Blut')), 6],
  [sentence(15, ...times(12, 'ANGST')), 7],
  [sentence(15, ...times(7, 'lächeln')), 4],
  [sentence(15, ...times(8, 'Süßtee')), 3],
  [sentence(15, ...times(8, 'Teekanne')), 5],
])('%j scores %i', (text, score) => {
  expect(localRow(chapter(text)).score).toBe(score);
});

test('the diagnosis names only the first calm pair', () => {
  const rows = (...scores: number[]) => scores.map((score, index) => ({ ...localRow(chapter('a', index + 1)), score }));
  // 13 / 4 = 3.25 is shown as 3,3. Chapters 3 and 4 are calm too, but the earlier pair wins.
  expect(diagnose(rows(6, 2, 3, 2))).toEqual({ average: '3,3', calmPair: [2, 3] });
  expect(diagnose(rows(3, 7, 2))).toEqual({ average: '4,0' });
});

test('rows of a model stay on the scale and with their chapters, and a refusal is no result', () => {
  // The reply counts from 1 although the chapters begin at 21. Its second entry has no usable
  // score and drops out; the third has no number and is matched by its position.
  const chapters = [chapter('a', 21), chapter('a b', 22), chapter('a b c', 23)];
  const reply = JSON.stringify([
    { chapter: 1, score: 14 },
    { chapter: 2, score: 'hoch' },
    { score: '2,6', title: { a: 1 } },
  ]);
  expect(modelRows(reply, chapters)).toMatchObject([
    { chapter: 21, score: 10, wordCount: 1 },
    { chapter: 23, score: 3, wordCount: 3, title: 'K23', pacing: 'Ruhig & Atmosphärisch' },
  ]);
  const likeForm = { chapter: 21, score: 7, emotion: 'Beklemmung, Neugier', pacing: 'Dynamisch', critique: 'Dicht.' };
  expect(modelRows(JSON.stringify([likeForm]), chapters)).toMatchObject([likeForm]);
  // These numbers are the chapters' own, so they are not counted from 1, and the rows come back
  // sorted.
  const skipping = '[{"chapter":23,"score":5},{"chapter":22,"score":4}]';
  expect(modelRows(skipping, chapters).map(({ chapter, wordCount }) => [chapter, wordCount])).toEqual([
    [22, 2],
    [23, 3],
  ]);
  for (const useless of ['Das kann ich nicht.', '[]', '[{"chapter":1}]'])
    expect(() => modelRows(useless, chapters)).toThrow('nicht lesbar');
});
