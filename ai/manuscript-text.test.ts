/*
 * Checks where endOfText lets a shortened text begin: unchanged when it fits, else at a sentence,
 * after the first space, or mid-word when there is none.
 */
import { expect, test } from 'vitest';
import { endOfText } from './manuscript-text';

test.each([
  ['Kurz.', 50, 'Kurz.'],
  ['Es kam das kleine Mädchen. »Ja?«, sagte sie. Dann ging sie.', 40, '»Ja?«, sagte sie. Dann ging sie.'],
  ['Es zog. Sie ging fort.', 14, 'Sie ging fort.'],
  ['Ein Satz, der so lange nicht endet wie dieser hier', 25, 'endet wie dieser hier'],
  ['ohnejedeslücke', 5, 'lücke'],
])('the end of %j within %i characters begins at a sentence or at least a word', (text, length, end) => {
  expect(endOfText(text, length)).toBe(end);
});
