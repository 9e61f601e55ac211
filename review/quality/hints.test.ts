/*
 * Compares each hint as `wrong → correct`, so the order counts too: doubled words come before
 * typing errors. A repeat that differs only in letter case, such as the later "der der", gives no
 * second hint.
 */
import { expect, test } from 'vitest';
import { localHints } from './hints';

test.each([
  ['Der der Hund und der der Katze', ['Der Der → Der']],
  ['das das das', ['das das → das']],
  ['Sie ging über\nüber die Brücke', ['über\nüber → über']],
  ['der derselbe, ab1 ab1, grün n, die Tür r, constructor', []],
  ['Das ist garnicht interresant so so', ['so so → so', 'garnicht → gar nicht', 'interresant → interessant']],
  ['ORGINAL und orginal, standart, Garnicht', ['ORGINAL → Original', 'standart → Standard', 'Garnicht → Gar nicht']],
  [undefined, []],
])('the hints for %j are the right ones', (text, hints) => {
  expect(localHints(text).map(({ wrong, correct }) => `${wrong} → ${correct}`)).toEqual(hints);
});
