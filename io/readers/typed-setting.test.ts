import { expect, test } from 'vitest';
import { type ManuscriptBlock, plainMarks, runsText } from '../../core/model/published';
import { drawGaps, dropEmptyHeadings, dropTypedIndents, partStanzas } from './typed-setting';

const block = (text: string, its: Partial<ManuscriptBlock> = {}): ManuscriptBlock => ({
  id: text,
  type: 'paragraph',
  runs: text ? [{ text, marks: plainMarks }] : [],
  ...its,
});
const long = 'Der Wind drehte über dem Deich, und niemand öffnete die Tür, weil die Lampe schon lange brannte.';

/** The paragraphs of a manuscript after four long ones, each set in like these. */
function read(indent: string, ...texts: string[]): string[] {
  const blocks = dropTypedIndents([...Array<string>(4).fill(indent + long), ...texts].map(text => block(text)));
  expect(blocks.slice(0, 4).map(({ runs }) => runsText(runs))).toEqual(Array(4).fill(long));
  return blocks.slice(4).map(({ runs }) => runsText(runs));
}

test.each([
  ['a speech', '\t', ['\t„Ja.“', '\t– Nein.'], ['„Ja.“', '– Nein.']],
  ['a tab more', '\t', [`\t\t${long}`], [`\t${long}`]],
  ['a blank more or less', '    ', [`   ${long}`, `     ${long}`, `\u00a0   ${long}`], [long, long, long]],
  ['many blanks more', '   ', [`${' '.repeat(9)}${long}`], [`${' '.repeat(6)}${long}`]],
  ['line breaks in place of paragraphs', '\t', [`\t${long}\n\t„Ja.“\n\n\t${long}`], [long, '„Ja.“', '', long]],
  ['a line break', '\t', [`\t${long}\n${long}`], [`${long}\n${long}`]],
  [
    'a list and verses, line by line',
    '\t',
    ['\t1. Brot', '\t2. Käse', '\tÜber allen Gipfeln', '\tIst Ruh,'],
    ['1. Brot', '2. Käse', 'Über allen Gipfeln', 'Ist Ruh,'],
  ],
  [
    'days',
    '\t',
    ['Montag', `\t${long}`, 'Dienstag', `\t${long}`, 'Montag', `\t${long}`],
    ['Montag', long, 'Dienstag', long, 'Montag', long],
  ],
  [
    'letters',
    '\t',
    ['Lieber Karl,', `\t${long}`, 'Liebe Anna!', `\t${long}`, 'Lieber Karl,', `\t${long}`, 'Liebe Anna!', `\t${long}`],
    ['Lieber Karl,', long, 'Liebe Anna!', long, 'Lieber Karl,', long, 'Liebe Anna!', long],
  ],
  [
    'short scenes',
    '\t',
    ['***', '\tSie ging.', '\tEr nicht.', `\t${long}`, '***', '\tNacht.'],
    ['***', 'Sie ging.', 'Er nicht.', long, '***', 'Nacht.'],
  ],
  ['days in capitals', '\t', ['MONTAG', `\t${long}`, 'DIENSTAG', `\t${long}`, `\t${long}`], ['MONTAG', long, 'DIENSTAG', long, long]],
])('first lines that are set in by hand are not set in twice: %s', (_, indent, typed, book) => {
  expect(read(indent, ...typed)).toEqual(book);
});

test('a stanza in such a manuscript keeps its steps', () => {
  const stanza = 'Über allen Gipfeln\n\tIst Ruh,\nIn allen Wipfeln\n\tSpürest du';
  expect(read('\t', stanza)).toEqual([stanza]);
});

test.each([
  [
    'a book of poems',
    Array(5)
      .fill([`\t${long.slice(0, -1)}`, '\tund schwieg.', ''])
      .flat(),
  ],
  [
    'a play with ordinary names',
    Array(5)
      .fill(['Anna', `\t${long}`, 'Karl', `\t${long}`])
      .flat(),
  ],
  [
    'a screenplay',
    Array(5)
      .fill(['\t\t\t\tANNA', `\t\t${long}`, ''])
      .flat(),
  ],
  [
    'a play',
    Array(5)
      .fill(['ANNA', `\t${long}`])
      .flat(),
  ],
  ['a manuscript in which few paragraphs are set in', [`\t${long}`, long, long]],
])('a text whose indents mean something keeps them: %s', (_, texts) => {
  const blocks = texts.map(text => block(text));
  expect(dropTypedIndents(blocks)).toEqual(blocks);
});

test('an empty line in the style of a title is no chapter', () => {
  const read = dropEmptyHeadings(['', 'Ebbe', ''].map(text => block(text, { type: 'h1' })));
  expect(read.map(({ type }) => type)).toEqual(['paragraph', 'h1', 'paragraph']);
});

test('gaps to fill in that were made of underlined tabs have a line', () => {
  const text = (text: string, underline = false) => ({ text, marks: { ...plainMarks, ...(underline && { underline }) } });
  const read = (...runs: ReturnType<typeof text>[]) => runsText(drawGaps([{ id: '', type: 'paragraph', runs }])[0]!.runs);
  expect(read(text('Der '), text('\t', true), text(' ist blau.'))).toBe('Der ______ ist blau.');
  expect(read(text('Ei\tegg '), text('sehr\tgut', true))).toBe('Ei\tegg sehr\tgut');
  expect(read(text('1.', true), text('\t', true), text('Ebbe', true)), 'a title in letters of several kinds').toBe('1.\tEbbe');
});

test('the stanzas of poems stand apart, but verses in a play stand like its other speeches', () => {
  const stanza = 'Über allen Gipfeln\nIst Ruh';
  const textsOf = (texts: string[]) => partStanzas(texts.map(text => block(text))).map(({ runs }) => runsText(runs));
  expect(textsOf(['Ein Gleiches', stanza, stanza])).toEqual(['Ein Gleiches', '', stanza, '', stanza]);
  const play = ['Karl: Wer singt da?', stanza, stanza, 'Anna: Ich.', 'Karl: Komm!'];
  expect(textsOf(play)).toEqual(play);
});
