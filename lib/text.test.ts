/*
 * Checks the helpers that make text fit for markup, links, file names and searches. `inAnyTyping`
 * and `inAnyCase` return the source of a pattern, so the tests compile it themselves, with `u` or
 * `iu`.
 */
import { expect, test } from 'vitest';
import { escapeXml, fileName, holdsSearched, inAnyCase, inAnyTyping, safeHref } from './text';

test('text becomes markup in one pass', () => {
  expect(['a<b&"c\'', undefined, '', 0].map(escapeXml)).toEqual(['a&lt;b&amp;&quot;c&apos;', '', '', '']);
});

// Browsers skip blanks and control characters before a scheme and line breaks inside it, so these
// spellings would still run as script.
test.each([
  ['https://a.de/x', 'https://a.de/x'],
  ['#kapitel', '#kapitel'],
  ['seite.html', 'seite.html'],
  [' JavaScript:x()', null],
  ['java\nscript:x()', null],
  ['\u0001vbscript:x', null],
  ['data:text/html,x', null],
  ['', null],
])('only harmless addresses become links: %j', (address, safe) => {
  expect(safeHref(address)).toBe(safe);
});

test('any title gives a file name that every system takes', () => {
  expect(['Müller: "Wo?" / Teil 1', ' ..', 'a\u0000b'].map(title => fileName(title))).toEqual(['Müller Wo Teil 1', 'Manuskript', 'a b']);
});

test('what a word processor has put between letters hides no word from a search', () => {
  const finds = (term: string, text: string) => new RegExp(inAnyTyping(term), 'u').test(text);
  expect(finds('5 km', '5\u00a0km') && finds('E-Mail', 'E\u2011Mail') && finds('Wohnzimmer', 'Wohn\u00adzimmer')).toBe(true);
  expect(finds("geht's", 'Wie geht’s dir?') && finds('geht’s', "geht's")).toBe(true);
  expect(finds("'n Mann", 'Dor keem ’n Mann') && finds("heff 'k", 'Dat heff ’k seggt') && finds("'89", 'Sommer ’89')).toBe(true);
  // With `||` a single hit fails the test: a dot means only itself, a space needs one in the text,
  // and an apostrophe without a letter stays literal.
  expect(finds('a.c', 'abc') || finds('5 km', '5km') || finds("'", '’') || finds("' ", '’ ')).toBe(false);
});

test('who types on a German keyboard finds İzmir and Işıl, at their places and not where the letter case counts', () => {
  const text = 'İİ: Işıl flog nach İzmir.';
  const place = (term: string) => new RegExp(inAnyCase(term), 'iu').exec(text)?.index;
  // Lowercasing `İ` yields two code units, so places taken from a lowercased copy would be 21 and
  // 6 instead of 19 and 4.
  expect(['izmir', 'İZMİR', 'IŞIL', 'işil', "Luigi's"].map(place)).toEqual([19, 19, 4, 4, undefined]);
  expect(new RegExp(inAnyTyping('izmir'), 'u').test(text)).toBe(false);
  expect(holdsSearched('Luigi’s Café in İstanbul', "luigi's café in istanbul") && holdsSearched(text, '')).toBe(true);
});
