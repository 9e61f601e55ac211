/*
 * Checks repetitionStart from both sides: loops lose their repeats, while refrains and short texts
 * keep their full length.
 */
import { expect, test } from 'vitest';
import { repetitionStart } from './repetition';

const story = 'Es zog. Die Tür schlug, und niemand ging hin. ';
const verse = 'Ruhig, Brauner, ruhig. ';

test.each([
  ['a word', story, 'ja '.repeat(200)],
  ['a word behind a speech', `${story}›Wer da?‹ `, 'ja '.repeat(200)],
  ['sentences, the last one broken off', `${story}${story}Sie wartete noch. `, `${'Sie wartete noch. '.repeat(30)}Sie war`],
  ['entries that count on', '[{"titel":"Ankunft am Tag 1"},\n', '{"titel":"Ankunft am Tag 2"},\n{"titel":"Ankunft am Tag 3"},\n'.repeat(9)],
])('a loop of %s is cut where it begins again', (_, sound, loop) => {
  // The first "Sie wartete noch." stays as a whole sentence, but the first "ja" goes, because the
  // cut falls back to the last sentence end.
  const text = sound + loop;
  expect(text.slice(0, repetitionStart(text)).trim()).toBe(sound.trim());
});

// Four verses at the end repeat only 69 characters, fewer than 150.
test.each([[''], ['Ja.'], [story.repeat(2)], [`${story}${verse.repeat(3)}Er schlief.`], [`${story}${verse.repeat(4)}`]])(
  '%j is no loop',
  text => {
    expect(repetitionStart(text)).toBe(text.length);
  },
);
