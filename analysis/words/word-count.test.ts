import { expect, test } from 'vitest';
import { WordCount } from './word-count';

test.each([
  ['Haus, haus und HAUS', ['Haus 3']],
  ['Uhr Ei Uhr Ei Und und ÜBER über', ['Uhr 2']],
  ['Tür Öl-Tür Café Cafés', ['Tür 2']],
  ['Soběslaw geht’s gut, Soběslaw, fu\u0308r fu\u0308r', ['Soběslaw 2']],
  ['Tang Wind Deich Deich Wind Tang Deich Möwe', ['Deich 3', 'Tang 2', 'Wind 2']],
  ['Ilse Ilse', []],
])('the repetitions of %j are the right ones, in a steady order', (text, repeated) => {
  const found = new WordCount(new Set(['ilse'])).add(text).repeated();
  expect(found.map(({ word, count }) => `${word} ${count}`)).toEqual(repeated);
});
