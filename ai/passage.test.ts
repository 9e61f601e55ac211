// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import type { ManuscriptBlock } from '../core/model/published';
import { bookPassage, chapterPassage, openPassage } from './passage';

const block = (id: string, text: string, type: ManuscriptBlock['type'] = 'paragraph') =>
  ({ id, type, runs: [{ text, marks: {} }] }) satisfies ManuscriptBlock;

/**
 * Apart from the headings a block repeats one letter, so the capitals in an excerpt tell which
 * blocks it took. Joined by empty lines the texts make 2062 + 7 · 2 = 2076 characters, the total
 * that the read note has to name.
 */
const blocks = [
  block('h1', 'Eins', 'h2'),
  block('a', 'A'.repeat(500)),
  block('h2', 'Zwei', 'h2'),
  block('b', 'B'.repeat(500)),
  block('c', 'C'.repeat(500)),
  block('d', 'D'.repeat(50)),
  block('h3', 'Drei', 'h2'),
  block('e', 'E'.repeat(500)),
];

// Takes back the EditorBridge stub only. What openSection assigns to window stays, so a test calls
// it before it reads.
afterEach(() => vi.unstubAllGlobals());

/** Chapter mode with one section on the sheet: the second chapter is cut before its last paragraph. */
function openSection(start: number, end: number) {
  const section = (start: number, title: string) => ({ start, title, key: blocks[start]!.id });
  Object.assign(window, {
    ManuscriptCore: {
      syncFromEditor: () => ({ blocks }),
      listChapters: () => [0, 2, 6].map((start, index) => ({ start, end: [2, 6, 8][index] })),
    },
    TintenkateChapterMode: {
      isActive: () => true,
      activeKey: () => blocks[start]!.id,
      mountedBlocks: () => blocks.slice(start, end),
      chapters: () => [section(0, 'Eins'), section(2, 'Zwei'), section(5, 'Zwei · Teil 2'), section(6, 'Drei')],
    },
    fullText: () => 'Auf dem Blatt',
  });
}

// With 600 characters the excerpt starts from D (50), adds C (50 + 500 + 2 = 552) and then B,
// which makes 1054 and is dropped again. With 20 even D is too long, so it stays the start and is
// cut. The last row has blocks 2 to 4 on the sheet, yet reads on to D, where the chapter ends.
test.each([
  [5, 6, 600, 'CD', 'Zwei'],
  [5, 6, 5000, 'ZBCD', 'Zwei'],
  [5, 6, 20, 'D', 'Zwei · Teil 2'],
  [2, 5, 5000, 'ZBCD', 'Zwei'],
])('with the blocks %i to %i on the sheet a prompt of %i characters reads %s', (start, end, limit, letters, title) => {
  openSection(start, end);
  const passage = chapterPassage();
  const excerpt = passage.excerpt(limit);
  expect([...new Set(excerpt.text.match(/[A-Z]/g))].join('')).toBe(letters);
  expect(passage.readNote(excerpt)).toMatch(new RegExp(`^Gelesen: .* von 2\\.\\d+ Zeichen, ab „${title}“\\.$`));
  expect(passage.isBook(excerpt)).toBe(false);
});

test.each([
  ['the open section', 5, 'Auf dem Blatt'],
  ['what follows a lone heading', 3, expect.stringMatching(/^Zwei\s+B+[\s\S]+E$/)],
])('in chapter mode %s is sent, not all of the book', (_, end, text) => {
  openSection(2, end);
  const doc = { content: {}, textBetween: () => 'Auf dem Blatt' };
  vi.stubGlobal('EditorBridge', { getEditor: () => ({ state: { doc } }) });
  expect(openPassage().text).toEqual(text);
});

test('what is no part of a longer chapter is read as it stands on the sheet, and a sequel follows the whole book', () => {
  // Blocks 6 and 7 are the whole last chapter, so chapterPassage hands back the sheet's own text.
  openSection(6, 8);
  expect(chapterPassage().text).toBe('Auf dem Blatt');
  expect(bookPassage().text).toMatch(/^Eins\s+A+\s+Zwei[\s\S]+E$/);
});
