import { expect, test } from 'vitest';
import { isDataTooDeep, isNestedTooDeep } from './too-deep';

const many = (html: string) => html.repeat(5000);

test.each([
  ['elements in each other', many('<div>'), true],
  ['end tags that only stand in a comment or an attribute', many('<div title="></div>"><!-- </div> -->'), true],
  ['quotations in each other', '<blockquote>'.repeat(60), true],
  ['a long book', many('<blockquote><ul><li><b>Wort</b><br></li></ul></blockquote>'), false],
  ['an old page that closes nothing', many('<p><font size=2><i>Wort<li>Punkt'), false],
  ['a page with a drawing and a script', `<svg>${many('<path d="M0 0"/>')}</svg><script>${many('if(a<b)c=d>e;')}</script>`, false],
])('only markup that would hang the window is refused: %s', (_, html, isRefused) => {
  expect(isNestedTooDeep(html)).toBe(isRefused);
});

test('records in records without end are found without running out of stack', () => {
  expect(isDataTooDeep(JSON.parse(`${many('[')}${many(']')}`))).toBe(true);
  expect(isDataTooDeep({ chars: [{ relations: [{ with: 'Ilse' }] }] })).toBe(false);
});
