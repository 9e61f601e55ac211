import { expect, test } from 'vitest';
import { calculateGutter, layoutRefusal, pageLines, pageSides, pageSize } from './page-geometry';
import { bookLayoutDefaults } from './record-defaults';

test('every format that a control can name has its own size, and only unknown ones become a5', () => {
  expect(pageSize('german_tb', 'portrait')).toEqual({ width: 125, height: 190 });
  expect(pageSize('a5', 'landscape')).toEqual({ width: 210, height: 148 });
  expect(pageSize('toString', undefined)).toEqual({ width: 148, height: 210 });
});

test('the binding margin lies on the inner side of every page', () => {
  const layout = { mirrored: true, insideMm: 20, outsideMm: 15, gutterMm: 5 };
  const margins = { left: 18, right: 16 };
  expect(pageSides(layout, margins, 1)).toEqual({ side: 'right', left: 25, right: 15 });
  expect(pageSides(layout, margins, 2)).toEqual({ side: 'left', left: 15, right: 25 });
  expect(pageSides({ ...layout, mirrored: false }, margins, 2)).toEqual({ side: 'left', left: 18, right: 16 });
});

test('page lines follow the usable height and never stand at the very end of the text', () => {
  const margins = { top: 18, bottom: 18 };
  const { step } = pageLines(0, 210, margins);
  expect(step).toBeCloseTo(657.6378, 4);
  expect([658, 658.64, step * 3, step * 3 + 1.01].map(height => pageLines(height, 210, margins).count)).toEqual([0, 1, 2, 3]);
  expect([step * 600 + 2, step * 601 + 2].map(height => pageLines(height, 210, margins).count)).toEqual([600, 0]);
  expect(pageLines(0, 150, { top: 60, bottom: 60 }).step).toBeCloseTo(113.3858, 4);
});

test('the thicker the book, the wider its inner margin', () => {
  expect([1, 150, 151, 300, 301, 500, 501].map(calculateGutter)).toEqual([16, 16, 19, 19, 22, 22, 25]);
});

test.each([
  [{ mirrored: true, insideMm: 30, outsideMm: 25, gutterMm: 6 }, null],
  [{ mirrored: true, insideMm: 30, outsideMm: 25, gutterMm: 8 }, '35 mm Textbreite'],
  [{ insideMm: 45, outsideMm: 45 }, null],
  [{ insideMm: 0 }, 'insideMm zwischen 8 und 45'],
  [{ outsideMm: 45.5 }, 'outsideMm zwischen 8 und 45'],
  [{ gutterMm: 21 }, 'Bundsteg'],
  [{ numberStart: 1.5 }, 'Seitennummerierung'],
  [{ numberStart: 0 }, 'Seitennummerierung'],
])('a layout that can’t be printed on a small page is refused: %o', (values, reason) => {
  expect(layoutRefusal({ ...bookLayoutDefaults, ...values }, 96)).toEqual(reason && expect.stringContaining(reason));
});
