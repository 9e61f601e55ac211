// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { excerptOf, parseBlurbSuggestions } from './blurb-request';

// The long book has 37,000 characters, so the middle piece ends at 18,500 + 2,500 = 21,000 and
// begins 5,000 earlier, at 16,000. That is just where the run of m starts, after 7,000 + 9,000
// characters.
test('of a long book the beginning, the middle and the end are sent', () => {
  expect(excerptOf('a'.repeat(18_000))).toHaveLength(18_000);
  const [head, middle, tail] = ['a'.repeat(7000), 'm'.repeat(5000), 'z'.repeat(6000)];
  expect(excerptOf(`${head}${'-'.repeat(9000)}${middle}${'-'.repeat(10_000)}${tail}`)).toBe(
    `${head}\n\n[... MITTELTEIL ...]\n\n${middle}\n\n[... SPÄTERER BUCHTEIL ...]\n\n${tail}`,
  );
});

// A lone numbered line is no list, so it keeps its number; a fourth text is cut off.
test.each([
  ['```json\n["A", " **B** ", "", "C", "D"]\n```', ['A', 'B', 'C']],
  ['{"suggestions": [{"text": "A"}, {"klappentext": "B"}, 3]}', ['A', 'B']],
  ['Hier sind drei Vorschläge:\n\n1. A\n2) B\nnoch B\n3 - C', ['A', 'B\nnoch B', 'C']],
  ['Vorschlag 1: A [leise]\nKLAPPENTEXT 2. B', ['A [leise]', 'B']],
  ['1. Nur einer', ['1. Nur einer']],
  ['["", ""]', []],
  ['["Verrate das Ende nicht", "A"]', ['A']],
  ['Sie flüstert: [Bleib.] Dann geht sie.', ['Sie flüstert: [Bleib.] Dann geht sie.']],
  [' \n', []],
])('the reply %j gives %j', (reply, texts) => {
  expect(parseBlurbSuggestions(reply, 'Verrate das Ende nicht.').map(({ text }) => text)).toEqual(texts);
});

// The kind goes by the place in the reply before unusable texts are dropped: B stays second
// although nothing is left in front of it.
test.each(['["", "B", "C"]', '["Verrate das Ende nicht", "B", "C"]', 'Vorschlag 1: Verrate das Ende nicht.\n2. B\n3. C'])(
  'in %j B and C keep the kinds of their places',
  reply => {
    const kinds = parseBlurbSuggestions(reply, 'Verrate das Ende nicht.').map(({ text, kind }) => `${text}: ${kind}`);
    expect(kinds).toEqual(['B: spannungsorientiert', 'C: emotional & verkaufsstark']);
  },
);
