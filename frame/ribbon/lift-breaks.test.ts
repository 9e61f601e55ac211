// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { liftManualBreaks } from './lift-breaks';

test('breaks rise out of paragraphs, and empty rests disappear', () => {
  const lifted = (html: string) => {
    const root = document.createElement('div');
    root.innerHTML = html.replaceAll('┼', '<i data-manual-page-break="1"></i>').replaceAll('¶', '<p><br></p>');
    // A parser would never put a paragraph into a paragraph; the browser's editing commands do.
    for (const inner of root.querySelectorAll('section')) {
      const paragraph = document.createElement('p');
      paragraph.className = 'x';
      paragraph.append(...inner.childNodes);
      inner.replaceWith(paragraph);
    }
    const moves = liftManualBreaks(root);
    return `${moves} ${root.innerHTML.replaceAll('<i data-manual-page-break="1"></i>', '┼').replaceAll('<p><br></p>', '¶')}`;
  };
  expect(lifted('<section>Vorher┼¶Nachher</section>')).toBe('1 <p class="x">Vorher</p>┼¶<p class="x">Nachher</p>');
  expect(lifted('<section> ┼¶</section><p>Dann</p>')).toBe('1 ┼¶<p>Dann</p>');
  expect(lifted('<blockquote><section>a┼b</section></blockquote>')).toBe(
    '2 <blockquote><p class="x">a</p></blockquote>┼<blockquote><p class="x">b</p></blockquote>',
  );
  expect(lifted('<p>a</p>┼¶')).toBe('0 <p>a</p>┼¶');
});
