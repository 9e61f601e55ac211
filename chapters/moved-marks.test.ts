import { expect, test } from 'vitest';
import { findChapter, moveMarks } from './moved-marks';

/** Chapters by id, title and the id of their text in one letter each; "aAx" is the one with id "a", title "A" and text "x". */
const book = (text: string) => text.split(' ').map(([id = '', title = '', bodyId = '']) => ({ id, bodyId, title }));
const marks = { state: { 0: 'done', 2: 'idea' }, pov: { 2: 'Ilse' } };

test.each([
  ['moved', 'cC aA bB', { state: { 1: 'done', 0: 'idea' }, pov: { 0: 'Ilse' } }, 'cC aA bB'],
  ['behind inserted title pages', 'tT aA bB cC', { state: { 1: 'done', 3: 'idea' }, pov: { 3: 'Ilse' } }, 'tT aA bB cC'],
  ['renamed', 'aX bC cB', marks, 'aX bC cB'],
  ['copied with its text', 'aA xC bB cC', { state: { 0: 'done', 3: 'idea' }, pov: { 3: 'Ilse' } }, 'aA xC bB cC'],
  ['deleted', 'aA bB', marks, 'aA bB cC'],
])('marks go with their chapter when it is %s', (_, now, moved, chapters) => {
  expect(moveMarks(marks, book('aA bB cC'), book(now))).toEqual({ marks: moved, chapters: book(chapters) });
});

test('marks return with a chapter that was cut and is pasted elsewhere, and never go to a new last one', () => {
  const cut = moveMarks(marks, book('aA bB cC'), book('bB cC'));
  expect(cut.marks).toEqual({ state: { 2: 'done', 1: 'idea' }, pov: { 1: 'Ilse' } });
  const written = moveMarks(cut.marks, cut.chapters, book('bB cC nN'));
  expect(written.marks.state).toEqual({ 3: 'done', 1: 'idea' });
  expect(moveMarks(written.marks, written.chapters, book('bB cC nN xA')).marks.state).toEqual({ 3: 'done', 1: 'idea' });
  expect(moveMarks({ state: { 7: 'idea' } }, book('aA'), book('aA bB')).marks.state).toEqual({ 2: 'idea' });
});

test.each([
  ['begun above it takes its id', 'aA1 bN9 xB2', 2],
  ['begun above it takes its id while it is renamed', 'aA1 bN9 xC2', 2],
  ['cuts it in two', 'aA1 bB9 xN2', 1],
])('a chapter keeps its marks when another one %s', (_, now, place) => {
  expect(moveMarks({ state: { 1: 'idea' } }, book('aA1 bB2'), book(now)).marks).toEqual({ state: { [place]: 'idea' } });
  expect(findChapter(book('bB2')[0]!, book(now))).toBe(place);
  expect(findChapter(book('fB7')[0]!, book(now))).toBe(-1);
});
