import { expect, test } from 'vitest';
import { buildSchema } from '../document/schema';
import { findChapterInitialRange } from './initials';

const schema = buildSchema();
const paragraph = (...texts: string[]) =>
  schema.nodes.paragraph!.create(
    null,
    // A mark on every other piece keeps them apart.
    texts.map((text, i) =>
      text === '\n' ? schema.nodes.hard_break!.create() : schema.text(text, i % 2 ? [schema.marks.em!.create()] : []),
    ),
  );

test.each([
  [['Ich beginne.'], 'I'],
  [['»Ärger!«'], '»Ä'],
  [['  „Ich beginne.“'], '„I'],
  [['„', 'I', 'ch bin hier'], '„I'],
  [['›››Nein'], '›››N'],
  [['𝔄lt'], '𝔄'],
  [['„'], null],
  [['››››Nein'], null],
  [['... Ich'], null],
  [['123!!!'], null],
  [['\n', 'Ich'], null],
])('the initial of %j is %j', (texts, initial) => {
  const block = paragraph(...texts);
  const range = findChapterInitialRange(block, 0);
  expect(range && block.textBetween(range.from, range.to)).toBe(initial);
});
