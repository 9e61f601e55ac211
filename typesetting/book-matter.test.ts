// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ManuscriptCore } from '../core/model/published';
import { addBookMatter, titleAndAuthor } from './book-matter';
import type { BookMatterSettings } from './published';
import { bookMatterDefaults } from './record-defaults';

function build(html: string, record: Partial<BookMatterSettings>, author = '') {
  const source = document.createElement('div');
  source.innerHTML = html;
  addBookMatter(source, { ...bookMatterDefaults, ...record }, { title: 'Moor <b>', author });
  return source;
}
const kinds = (source: HTMLElement) => [...source.children].map(block => block.getAttribute('data-v48-kind') ?? block.tagName);
const text = '<h1>Ebbe</h1><p>x</p><h2> </h2><h4>nein</h4><blockquote><h2>nein</h2></blockquote><h2>Flut &amp;<br>Wind</h2>';

test('parts stand in the order of a printed book, and a part without a text stays away', () => {
  const all = Object.fromEntries(Object.keys(bookMatterDefaults).map(name => [name, name.endsWith('Enabled')]));
  const texts = {
    subtitle: '',
    author: '',
    publisher: '',
    imprintText: '',
    otherBooksText: ' ',
    acknowledgementsText: 'Danke',
    aboutAuthorText: '',
  };
  const source = build('<h1>Ebbe</h1>', { ...all, ...texts, dedicationText: 'Für Ilse' } as Partial<BookMatterSettings>);
  expect(kinds(source)).toEqual(['half-title', 'title-page', 'imprint', 'dedication', 'toc', 'H1', 'acknowledgements']);
  expect(kinds(build(text, {}))).toEqual(['H1', 'P', 'H2', 'H4', 'BLOCKQUOTE', 'H2']);
});

test('title pages in the text are front matter in black, and the contents follow them', () => {
  const line = '<p data-tk-frontmatter-gap-mm="40"><span style="font-size:17pt;color:#4a3b2c">Moor</span></p>';
  const source = build(`${line}<hr class="x" data-manual-page-break="1">${line.replace('#4a3b2c', 'red')}<h1>Ebbe</h1>`, {
    tocEnabled: true,
    imprintEnabled: true,
  });
  expect(kinds(source)).toEqual(['imprint', 'P', 'HR', 'P', 'toc', 'H1']);
  expect([...source.children].map(block => block.getAttribute('data-v48-matter')).join()).toBe('front,front,front,front,front,main');
  expect([...source.querySelectorAll('span')].map(span => span.style.color)).toEqual(['', 'red']);
});

test('the contents list every heading that a reader can turn to, once', () => {
  const lines = (source: HTMLElement) => [...source.querySelectorAll('.v48-toc-line')].map(line => line.textContent);
  const source = build(text, { tocEnabled: true });
  expect(lines(source)).toEqual(['Ebbe', 'Flut & Wind']);
  expect(source.querySelector('[data-v48-toc-heading="1"]')?.textContent).toBe('Flut &Wind');
  expect(lines(build(`<p data-tk-toc-role="title">Inhalt</p>${text}`, { tocEnabled: true }))).toEqual([]);
  const emptied = '<p data-tk-toc-role="title"><br></p>';
  expect(lines(build(emptied + text, { tocEnabled: true }))).toHaveLength(2);
  expect(lines(build(`<p data-tk-toc-role="entry">Ebbe</p>${text}`, { tocEnabled: true }))).toEqual([]);
  expect(lines(build('<p>x</p><h1> </h1>', { tocEnabled: true }))).toEqual([]);
  expect(lines(build('<h1>m<sup>2</sup><sup>[12]</sup></h1>', { tocEnabled: true })), 'without the mark of a note').toEqual(['m2']);
});

test('texts stay texts, with their lines and paragraphs', () => {
  const source = build(
    '',
    { halfTitleEnabled: true, imprintEnabled: true, dedicationEnabled: true, dedicationText: '<i>\nb\n\nc' },
    'Ilse',
  );
  expect(source.querySelector('.v48-title')?.textContent).toBe('Moor <b>');
  expect(source.querySelector('.v48-book-matter-dedication')?.innerHTML).toBe('<p>&lt;i&gt;<br>b</p><p>c</p>');
  const imprint = [...source.querySelectorAll('.v48-book-matter-imprint p')].map(line => line.textContent);
  expect(imprint).toEqual([`© ${new Date().getFullYear()} Ilse`, 'Alle Rechte vorbehalten.']);
});

test('an author who stands only on the title page of the text is known to e-book and running heads', () => {
  localStorage.setItem('tintenkate.activeWorkId', 'w');
  const line = (text: string, frontMatterGapMm: number) => ({ type: 'paragraph', runs: [{ text }], frontMatterGapMm });
  const open = (workId: string, author: string) => {
    const blocks = [line('Moor', 25), line(author, 17), { type: 'page-break', runs: [] }, { type: 'h1', runs: [{ text: 'Ebbe' }] }];
    window.ManuscriptCore = { getState: () => ({ workId, blocks }) } as unknown as ManuscriptCore;
  };
  const known = [
    ['w', 'Ilse Harmsen'],
    ['w', 'Autor'],
    ['anderes', 'Ilse Harmsen'],
  ].map(([workId, author]) => {
    open(workId!, author!);
    return titleAndAuthor().author;
  });
  expect(known).toEqual(['Ilse Harmsen', '', '']);
});

test('title pages in the text begin on a page of their own behind generated ones', () => {
  const titlePage = '<p data-tk-frontmatter-gap-mm="40">Moor</p><div data-manual-page-break="1"></div><h1>Ebbe</h1>';
  const starts = (record: Partial<BookMatterSettings>) =>
    [...build(titlePage, record).children].map(block => block.hasAttribute('data-v48-force-page'));
  expect(starts({ titlePageEnabled: true })).toEqual([true, true, false, false]);
  expect(starts({})).toEqual([false, false, false]);
});
