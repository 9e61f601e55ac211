// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { installWritingSheetHelpers } from '../writing-sheet-helpers';

beforeEach(() => {
  document.body.innerHTML = `
    <div id="pagesStack">
      <article class="paper"><div class="page-editor" id="a"></div></article>
      <article class="paper"><div class="page-editor"><div class="page-editor" id="b"></div></div></article>
    </div>
    <div id="pagePreviewStack"><article class="paper"><div class="page-editor" id="preview"></div></article></div>`;
  installWritingSheetHelpers();
});

const element = (id: string) => document.getElementById(id)!;

test('pages of the page view and shells around an editor never count as the text', () => {
  expect(window.editors!().map(editor => editor.id)).toEqual(['a', 'b']);
  expect(window.papers!()).toHaveLength(2);
  document.getElementById('pagesStack')!.remove();
  expect(window.editors!()).toEqual([]);
  expect(window.papers!()).toEqual([]);
});

test('exactly the page of the active editor is marked, and tools work on it', () => {
  const marked = () => window.papers!().map(paper => paper.classList.contains('active-page'));
  window.setActive!(element('b'));
  expect(marked()).toEqual([false, true]);
  expect(window.currentEd!()!.id).toBe('b');
  window.setActive!(null);
  expect(marked()).toEqual([false, true]);
  window.setActive!(element('preview'));
  expect(marked()).toEqual([false, false]);
  expect(window.currentEd!()!.id).toBe('a');
});
