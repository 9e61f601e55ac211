import { expect, test } from 'vitest';
import { findQuoteInDocument } from './quote-search';

/** The paragraphs with the found stretch in square brackets, or null. */
function found(paragraphs: string[], quote: string, near?: number) {
  const text = paragraphs.join('||');
  const blocks = paragraphs.map((text, index) => ({ text, start: paragraphs.slice(0, index).join('||').length + (index ? 2 : 0) }));
  const hit = findQuoteInDocument(blocks, quote, near);
  return hit && `${text.slice(0, hit.from)}[${text.slice(hit.from, hit.to)}]${text.slice(hit.to)}`;
}

test.each<[string, string[], string, number | undefined, string | null]>([
  [
    'case, blanks and line breaks',
    ['So. Die  Lampe\nbrannte (noch).'],
    'die lampe brannte (noch)',
    undefined,
    'So. [Die  Lampe\nbrannte (noch)].',
  ],
  ['a letter that grows in lower case', ['İİİ in İzmir war es warm'], 'war es', undefined, 'İİİ in İzmir [war es] warm'],
  ['an invented ending', ['a b c d e f g h i j'], 'a b c d e f g h x y', undefined, '[a b c d e f g h] i j'],
  [
    'a quote over two paragraphs',
    ['Er ging heim.', 'Sie blieb da.'],
    'Er ging heim. Sie blieb',
    undefined,
    '[Er ging] heim.||Sie blieb da.',
  ],
  ['a longer beginning further down', ['Er ging fort.', 'Er ging heim.'], 'Er ging heim.', undefined, 'Er ging fort.||[Er ging heim.]'],
  ['two equal passages', ['Ja doch', 'Ja doch'], 'Ja doch', undefined, '[Ja doch]||Ja doch'],
  ['the nearer of two', ['Ja doch', 'Ja doch'], 'Ja doch', 5, 'Ja doch||[Ja doch]'],
  ['two that are as near', ['Ja doch.', 'Ja doch'], 'Ja doch', 5, '[Ja doch].||Ja doch'],
  ['overlapping passages', ['🐙🐙🐙'], '🐙🐙', 2, '🐙[🐙🐙]'],
  ['marks around it', ['Da kam sie heim.'], '„… kam sie heim.“', undefined, 'Da [kam sie heim.]'],
  ['other marks inside it', ['»Komm«, sagte er, »gleich.«'], '... "Komm", sagte er [...]', undefined, '»[Komm«, sagte er], »gleich.«'],
  ['another apostrophe', ['Ja, so geht’s heute.'], "so geht's heute", undefined, 'Ja, [so geht’s heute].'],
  ['too short a quote', ['Ja doch'], ' Ja ', undefined, null],
])('the right passage is found despite %s', (_, paragraphs, quote, near, expected) => {
  expect(found(paragraphs, quote, near)).toBe(expected);
});
