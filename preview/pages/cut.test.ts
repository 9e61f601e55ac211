// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { countUnits, cutBlock } from './cut';

function cut(html: string, before: string, isJustified = false) {
  document.body.innerHTML = html;
  const block = document.body.firstElementChild as HTMLElement;
  block.dataset.tk2UnitStart = '0';
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const offset = text.data.indexOf(before);
    if (offset >= 0) return { first: cutBlock(block, text, offset, isJustified), rest: block };
  }
  throw new Error(before);
}

test('a numbered list goes on counting, and a divided item has one number', () => {
  const html = '<ol start="3"><li><p>eins</p></li><li><p>zwei und drei</p></li><li><p>vier</p></li></ol>';
  const inside = cut(html, 'und');
  expect([inside.first.textContent, inside.rest.textContent]).toEqual(['einszwei ', 'und dreivier']);
  expect((inside.rest as HTMLOListElement).start).toBe(4);
  expect((inside.rest.firstElementChild as HTMLElement).style.listStyleType).toBe('none');
  const between = cut(html, 'vier');
  expect(between.first.children.length).toBe(2);
  expect((between.rest as HTMLOListElement).start).toBe(5);
  expect((between.rest.firstElementChild as HTMLElement).style.listStyleType).toBe('');
});

test('marks go on over the cut, and the rest knows where it begins', () => {
  const { first, rest } = cut('<p data-tk-first-line-mm="9">Wer<br>da <em>ist es nun</em> wirklich</p>', 'nun');
  expect(first.innerHTML).toBe('Wer<br>da <em>ist es </em>');
  expect(rest.innerHTML).toBe('<em>nun</em> wirklich');
  expect(rest.dataset.tk2UnitStart).toBe('14');
  expect(rest.dataset.tkFirstLineMm).toBeUndefined();
  expect(countUnits(rest)).toBe(12);
});

test('a cut before an element leaves no empty one behind', () => {
  const { first, rest } = cut('<ul><li><p>a</p></li><li><p><em>b</em></p></li></ul>', 'b');
  expect(first.outerHTML).toContain('<li><p>a</p></li></ul>');
  expect(rest.innerHTML).toBe('<li><p><em>b</em></p></li>');
});

test('only a paragraph that goes on is justified down to its last line here', () => {
  const lastLine = (html: string, before: string) => {
    const { first } = cut(html, before, true);
    return [first, ...first.querySelectorAll<HTMLElement>('*')].filter(part => part.style.textAlignLast).map(part => part.tagName);
  };
  expect(lastLine('<ul><li><p>eins</p></li><li><p>zwei und drei</p></li></ul>', 'und')).toEqual(['P']);
  expect(lastLine('<ul><li><p>eins</p></li><li><p>zwei</p></li></ul>', 'zwei')).toEqual([]);
  expect(lastLine('<p>eins <em>und </em>zwei</p>', 'zwei')).toEqual(['P']);
  expect(lastLine('<p>eins<br>zwei</p>', 'zwei')).toEqual([]);
  // Not the line above the break.
  expect(lastLine('<p>Liebe Mutter,<br>wir sitzen hier</p>', 'hier')).toEqual(['SPAN']);
});

test('the blank line of a poem takes no room at the end of a page', () => {
  const { first } = cut('<p>a<br><br>b</p>', 'b');
  expect(first.innerHTML).toBe('a<br><br hidden="">');
});

test('a divided word keeps its hyphen at the end of a justified page, and no letter of the text changes', () => {
  const { first, rest } = cut('<p>das <em>Fi\u00adscherhaus</em></p>', 'scher', true);
  expect(first.querySelector('em > .page-hyphen')).not.toBeNull();
  expect([first.textContent, rest.textContent]).toEqual(['das Fi\u00ad', 'scherhaus']);
});
