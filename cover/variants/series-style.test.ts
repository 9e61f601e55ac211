import { expect, test } from 'vitest';
import { completeCover } from '../design/record';
import { inSeriesStyle, makeSeriesStyle, withStyleSaved } from './series-style';

const first = completeCover({
  title: 'Eins',
  genre: 'Fantasy',
  bgColor: '#111111',
  trimWidth: 120,
  elements: { title: { y: 70 } },
  ornaments: [{}],
});

test('a volume takes the design of its series and keeps everything that is its own', () => {
  const own = {
    title: 'Zwei',
    subtitle: 's',
    author: 'a',
    volume: '2',
    blurb: 'b',
    isbn: '9',
    price: 'p',
    imprint: 'i',
    genre: 'Thriller',
  };
  const book = { ...own, pageCount: 500, manualSpine: true, spineWidth: 30, image: 'images/roman.png' };
  // A style from elsewhere may hold more than a style should.
  const entry = { id: 's', name: 'Saga', style: { ...first, ...makeSeriesStyle(first) }, updatedAt: 1 };
  const styled = inSeriesStyle(completeCover(book), entry, false);
  expect(styled).toMatchObject({ ...book, series: 'Saga', bgColor: '#111111', trimWidth: 120, elements: { title: { y: 70 } } });
  expect(styled.ornaments).toEqual(first.ornaments);
  expect(inSeriesStyle(completeCover(book), entry, true).image).toBe('');
});

test('a style saved again under its name in another case keeps its id and place', () => {
  const list = withStyleSaved(withStyleSaved([], 'Saga', {}, 1), 'Krimis', {}, 2);
  expect(withStyleSaved(list, 'SAGA', { dpi: 600 }, 3)).toEqual([
    { id: 'series_1', name: 'SAGA', style: { dpi: 600 }, updatedAt: 3 },
    list[1],
  ]);
});
