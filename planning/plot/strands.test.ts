import { expect, test } from 'vitest';
import type { Subplot } from '../published';
import { dropStorycard, moveStorycard } from './card-order';
import { findGaps, shortTitles } from './strands';

test.each([
  ['two chapters are no gap', 'setup', [['s'], [], []], []],
  ['three are', 'setup', [['s'], [], [], []], [{ title: 'Heft', last: 1, gap: 3 }]],
  ['only the last mark counts', 'climax', [['s'], [], [], [], ['x', 's']], []],
  ['a strand that has not begun does not pause', 'setup', [[], [], [], []], []],
  ['nor does a resolved one', 'resolved', [['s'], [], [], []], []],
])('gaps: %s', (_, phase, chapters, gaps) => {
  expect(findGaps([{ id: 's', title: 'Heft', phase } as Subplot], chapters)).toEqual(gaps);
});

test.each<[string, (cards: { id: string }[]) => void]>([
  ['BAC', cards => moveStorycard(cards, 'A', 1, () => true)],
  ['ABC', cards => moveStorycard(cards, 'A', -1, () => true)],
  ['ABC', cards => moveStorycard(cards, 'fort', 1, () => true)],
  ['CAB', cards => moveStorycard(cards, 'C', -1, ({ id }) => id !== 'B')],
  ['ABC', cards => dropStorycard(cards, 'B', 'A', 'after')],
  ['ABC', cards => dropStorycard(cards, 'B', 'C', 'before')],
  ['ABC', cards => dropStorycard(cards, 'B', 'fort', 'before')],
  ['CAB', cards => dropStorycard(cards, 'C', 'A', 'before')],
])('moving loses no card and gives %s', (order, move) => {
  const cards = [...'ABC'].map(id => ({ id }));
  move(cards);
  expect(cards.map(({ id }) => id).join('')).toBe(order);
});

test('the filters name each strand so that it can be told from the others', () => {
  expect(shortTitles(['A-Plot (Hauptstrang)', 'Die Flucht', 'Die Liebe der Melusine', 'Das Erbe', 'Die Liebe des Woldemar'])).toEqual([
    'A-Plot',
    'Die Flucht',
    'Die Liebe der',
    'Das Erbe',
    'Die Liebe des',
  ]);
  expect(shortTitles(['Rache', 'Rache', 'Die', ''])).toEqual(['Rache', 'Rache', 'Die', '']);
});
