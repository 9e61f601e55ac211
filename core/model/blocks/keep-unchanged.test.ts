/*
 * Checks how `keepUnchanged` pairs freshly read blocks with earlier ones. Fresh and earlier blocks
 * never share an id here, so an old id in a result proves that a pair was found.
 */
import { expect, test } from 'vitest';
import { type ManuscriptBlock, plainMarks } from '../records';
import { keepUnchanged } from './keep-unchanged';

const paragraph = (id: string, text: string, layout = {}): ManuscriptBlock => ({
  id,
  type: 'paragraph',
  ...layout,
  runs: text ? [{ text, marks: plainMarks }] : [],
});

test('a book with thousands of empty lines is saved at once after its line height has changed', () => {
  // Every second block is empty, so 5,000 share one text and only their place can tell them apart,
  // while "Absatz 0" occurs once and is found by its words.
  const book = (start: string, layout = {}) =>
    Array.from({ length: 10_000 }, (_, index) => paragraph(`${start}${index}`, index % 2 ? '' : `Absatz ${index}`, layout));
  const before = book('alt');
  const begun = performance.now();
  const after = keepUnchanged(before, book('neu', { lineHeight: '1.5' }));
  expect(performance.now() - begun).toBeLessThan(2000);
  expect(after.map(block => block.id)).toEqual(before.map(block => block.id));
});

test('paragraphs that only moved keep their objects, equal ones in their order', () => {
  const [a, gap, b, gap2, c] = [paragraph('1', 'a'), paragraph('2', ''), paragraph('3', 'b'), paragraph('4', ''), paragraph('5', 'c')];
  const read = ['neu', 'b', '', 'a', '', 'Schluss'].map((text, index) => paragraph(`x${index}`, text));
  const kept = keepUnchanged([a, gap, b, gap2, c], read);
  // Neither end matches, so content decides: "b", "a" and the two empty ones are found, and the
  // first empty one read gets `gap`, the earlier of the two.
  expect(kept).toEqual([read[0], b, gap, a, gap2, read[5]]);
  expect(kept[2]).toBe(gap);
});

test('a chapter keeps its heading’s id when it is renamed while paragraphs come and go around it', () => {
  const heading = (id: string, text: string, type: 'h1' | 'h2' = 'h2'): ManuscriptBlock => ({ ...paragraph(id, text), type });
  const before = [heading('1', 'Am Deich'), paragraph('2', 'a'), heading('3', 'Im Watt'), paragraph('4', 'b')];
  const read = [
    paragraph('w', 'neu'),
    heading('x', 'Hinter dem Deich'),
    paragraph('y', 'c'),
    heading('z', 'Im Watt', 'h1'),
    paragraph('v', 'd'),
  ];
  // Four blocks against five rule out pairing by place. Two old and two new headings are left
  // over, so they pair in turn, although one has become an h1.
  expect(keepUnchanged(before, read).map(({ id }) => id)).toEqual(['w', '1', 'y', '3', 'v']);
});

test('a paragraph that is formatted while another one comes above it keeps its id', () => {
  const bold = { ...paragraph('x', 'b'), runs: [{ text: 'b', marks: { ...plainMarks, bold: true as const } }] };
  const read = [paragraph('w', 'a'), paragraph('v', 'neu'), bold, paragraph('z', 'c')];
  const kept = keepUnchanged([paragraph('1', 'a'), paragraph('2', 'b'), paragraph('3', 'c')], read);
  // "a" is found from the front and "c" from the back; the bold "b" differs in its marks and is
  // known by its words alone.
  expect(kept.map(({ id }) => id)).toEqual(['1', 'v', '2', '3']);
});
