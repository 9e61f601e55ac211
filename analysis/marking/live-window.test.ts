// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { getLiveAnalysisContext, rememberAnchor, textOfBlock } from './live-window';

/**
 * Lays out one `<p>` per text and puts the caret in the chosen one. The roots are worked out only
 * when the returned function is called, so a test can move the selection first.
 */
function sheetWithCaret(paragraphs: string[], caret: number) {
  const blocks = paragraphs.map(text => `<p>${text}</p>`).join('');
  document.body.innerHTML = `<div id="pagesStack"><div class="page-editor">${blocks}</div></div><aside>Panel</aside>`;
  const all = [...document.querySelectorAll('p')];
  getSelection()!.collapse(all[caret]!.firstChild, 1);
  rememberAnchor();
  return () => getLiveAnalysisContext().roots.map(root => all.indexOf(root as HTMLParagraphElement));
}

const paragraphsOf = (count: number, length: number) => Array.from({ length: count }, (_, index) => `${index}.`.padEnd(length, 'x'));

// Blocks join in turns, one above and then one below. From 18 that gives nine up and eight down, 9
// to 26; at an edge the other side takes the rest. With 2000 characters each, the fourth block
// passes 7000, hence 8 to 11.
test.each([
  ['in the middle', paragraphsOf(30, 10), 18, [9, 26]],
  ['at the start', paragraphsOf(30, 10), 0, [0, 17]],
  ['at the end', paragraphsOf(30, 10), 29, [12, 29]],
  ['among long paragraphs', paragraphsOf(30, 2000), 10, [8, 11]],
  ['in a very long paragraph', paragraphsOf(3, 7000), 1, [1, 1]],
])('with the caret %s the checks look at its neighbours only', (_, paragraphs, caret, ends) => {
  const roots = sheetWithCaret(paragraphs, caret)();
  expect([roots[0], roots.at(-1)]).toEqual(ends);
});

// Paragraph 9 and a newline put the caret's paragraph at 3001. The cut starts 4500 / 3 = 1500
// earlier, at 1501.
test('the text begins a third of its length before the caret’s paragraph', () => {
  sheetWithCaret(paragraphsOf(30, 3000), 10);
  const { text } = getLiveAnalysisContext(18, 4500);
  expect([text.indexOf('10.'), text.length]).toEqual([1500, 4500]);
});

test('a click into a panel does not send the checks to the start of the book', () => {
  const roots = sheetWithCaret(paragraphsOf(30, 10), 29);
  getSelection()!.collapse(document.querySelector('aside'), 0);
  rememberAnchor();
  expect(roots()).toContain(29);
});

// `B` opens no gap, while `LI` and `P` in a row leave just one newline.
test('lines and list items do not run into one word, formatted letters do', () => {
  document.body.innerHTML = '<ul><li><p>Ha<b>us</b><br>Hof</p></li><li><p>Haus</p></li></ul>';
  expect(textOfBlock(document.body.firstElementChild!)).toBe('Haus\nHof\nHaus');
});
