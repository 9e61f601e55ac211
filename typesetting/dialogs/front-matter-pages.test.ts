// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { BlockReader, type ManuscriptBlock, runsText } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { type FrontMatter, frontMatterHtml, isStoredWhole, ownPublisher, readTitlePages, unnamedAuthor } from './front-matter-pages';
import { renewTitlePages } from './renewed-pages';

function read(html: string) {
  const reader = new BlockReader();
  reader.visit(parseInert(html));
  return reader.take();
}

const least = {
  title: 'Ebbe & <Flut>',
  subtitle: '',
  author: 'Ilse',
  year: '2026',
  publisher: 'Selbstverlag',
  isbn: '',
  disclaimer: '',
  dedication: '',
};

test('what the author typed stands literally on the pages, and empty lines are left out', () => {
  expect(read(frontMatterHtml(least))).toHaveLength(11);
  const blocks = read(
    frontMatterHtml({ ...least, subtitle: 'Roman', isbn: '978-3', disclaimer: 'Eins\n"Zwei"', dedication: 'Für <dich>' }),
  );
  expect(blocks.map(block => (block.type === 'page-break' ? '┼' : runsText(block.runs))).join('|')).toBe(
    'Ebbe & <Flut>|┼|Ebbe & <Flut>|Roman|Ilse|Selbstverlag|┼|Impressum|Ebbe & <Flut>|© 2026 Ilse|Verlag / Veröffentlichung: Selbstverlag|' +
      'ISBN: 978-3|Eins\n"Zwei"|┼|„Für <dich>“|┼',
  );
  expect(blocks[2]).toMatchObject({ align: 'center', lineHeight: '1.5', frontMatterGapMm: 25, runs: [{ marks: { bold: true } }] });
});

test('the form shows again what the title pages say', () => {
  const full = { ...least, subtitle: 'Roman', isbn: '978-3', disclaimer: 'Eins\n"Zwei"', dedication: 'Für „dich“' };
  for (const pages of [least, full]) expect(readTitlePages(read(`${frontMatterHtml(pages)}<h1>Eins</h1>`))).toEqual(pages);
  expect(readTitlePages(read('<h1>Eins</h1><p>Der Nebel kam.</p>'))).toBeNull();
  const inTwoLines = frontMatterHtml({ ...least, title: 'Ebbe\nBand 1' });
  expect(readTitlePages(read(inTwoLines))?.title).toBe('Ebbe Band 1');
});

test('a stored book that lacks the pages or a word of the text is not confirmed', () => {
  const book = '<h1>Eins</h1><p>Der Nebel kam.</p>';
  const pages = frontMatterHtml(least);
  const stored = [pages + book, book, `${pages}<h1>Eins</h1>`, `${pages}<h1>Eins</h1><p>Der Nebel.</p>`, `<p>a</p><p>b</p><p>c</p>${book}`];
  expect(stored.map(html => isStoredWhole(read(html), read(pages + book)))).toEqual([true, false, false, false, false]);
});

const anna: FrontMatter = {
  title: 'Sturm',
  subtitle: 'Roman',
  author: 'Anna Berg',
  year: '2026',
  publisher: 'Selbstverlag',
  isbn: '978-3',
  disclaimer: 'Alle Rechte vorbehalten.',
  dedication: 'Für Karl',
};
const chapter = '<h1>Eins</h1><p>Der Nebel kam.</p>';
const form = (values: Partial<FrontMatter>) => frontMatterHtml({ ...anna, ...values });
const copyright = '© 2026 Anna Berg';
const line = (text: string, gap?: number) => `<p${gap === undefined ? '' : ` data-tk-frontmatter-gap-mm="${gap}"`}>${text}</p>`;
const behind =
  (text: string, ...lines: string[]) =>
  (html: string) =>
    html.replace(new RegExp(`(${text}.*?</p>)`), `$1${lines.join('')}`);
const picture = '<p><img src="data:image/png;base64,iVBORw0KGgo="></p>';
const pageBreak = '<div data-manual-page-break="1"></div>';
const into = (text: string, now: string) => (html: string) => html.replace(text, now);

const pagesOf = (blocks: readonly ManuscriptBlock[]) => {
  const texts = blocks.map(
    ({ type, runs }) => ({ 'page-break': '|', 'blank-page': '(leer)', image: '(Bild)' })[type as string] ?? runsText(runs),
  );
  return texts.join('/').replace(/\/\|$/, '').split('/|/');
};

/** The pages before the first chapter once the author has changed these fields of the form and pressed its button; their lines divided by "/". */
function renewed(html: string, values: Partial<FrontMatter>): string[] {
  const book = read(html + chapter);
  const now = { ...anna, ...readTitlePages(book), ...values };
  const { front, end } = renewTitlePages(book, read(frontMatterHtml(now)), now);
  expect(book.slice(end).map(({ runs }) => runsText(runs))).toEqual(['Eins', 'Der Nebel kam.']);
  return pagesOf(front);
}

test('what is corrected in the form is corrected on all title pages, and nothing else', () => {
  const all = { title: 'Flut', subtitle: '', author: 'A. Berg', year: '2027', publisher: 'Nordwind', isbn: '', dedication: '' };
  const without = (line: RegExp) => (html: string) => html.replace(line, '');
  const shapes: [string, (html: string) => string][] = [
    ['as they were written', html => html],
    ['without the layout of a line', html => html.replace(/<p[^>]*>(<span[^>]*>©)/, '<p>$1')],
    ['without the heading of the imprint', without(/<p[^>]*><span[^>]*><strong>Impressum.*?<\/p>/)],
    ['without the line of the publisher', without(/<p[^>]*><span[^>]*>(Selbstverlag|Nordwind).*?<\/p>/)],
    ['with one page less', without(/<div[^>]*><br><\/div>/)],
    ['with an empty page and empty lines', into('</div>', '</div><p></p><div data-manual-page-break="1"><br></div>')],
  ];
  for (const values of [all, { year: '2027' }, { title: 'Flut', isbn: '979' }, {}]) {
    for (const [name, change] of shapes) expect(renewed(change(form({})), values), name).toEqual(pagesOf(read(change(form(values)))));
  }
  const later = { subtitle: 'Roman', isbn: '978-3', disclaimer: 'Alle Rechte vorbehalten.', dedication: 'Für Karl' };
  const first = form({ subtitle: '', isbn: '', disclaimer: '', dedication: '' });
  expect(renewed(first, later), 'with fields that are filled later').toEqual(pagesOf(read(form({}))));
  const onlyDedication = form({}).replace(/^.*(?=<p[^>]*><span[^>]*><em>„Für)/s, '');
  expect(
    renewed(onlyDedication, { subtitle: 'Roman', title: 'Mein Roman', author: unnamedAuthor, publisher: ownPublisher }),
    'without the page of a new line',
  ).toEqual(['„Für Karl“', 'Roman']);
  expect(renewed('', {}), 'for the first time').toEqual(pagesOf(read(form({}))));
});

test('of title pages that an earlier version has written twice the present ones stay, with what the author has added to the others', () => {
  const older = form({ title: 'Entwurf', author: 'Autor', isbn: '' });
  const now = { title: 'Flut' };
  expect(renewed(form({}) + older + form({ title: 'Arbeitstitel' }), now)).toEqual(pagesOf(read(form(now))));
  const first = form({ isbn: '', dedication: '' });
  expect(renewed(first + older, now)).toEqual(pagesOf(read(form({ ...now, isbn: '', dedication: '' }))));
  const own = older.replace('© 2026 Autor', '© 2026 Autor, Umschlag: Karl Moor').replace('„Für Karl“', '$&</span></p><p>und Ida');
  expect(renewed(form({}) + own, now).slice(4)).toEqual(['© 2026 Autor, Umschlag: Karl Moor', 'und Ida']);
});

test('the form finds title and author again where the author has rebuilt the title page, and leaves it as it is', () => {
  const exchanged = (text: string, now: string) => (html: string) =>
    html.replace(new RegExp(`<p[^>]*><span[^>]*><strong>${text}.*?</p>`), now);
  const named = (name: string) => (html: string) =>
    // Enter before the title has left the distance to the line above.
    into('<strong>Sturm', `${name}</span></p><p>Sturm`)(exchanged('Anna Berg', '')(html));
  const cases: [change: (html: string) => string, expected: string][] = [
    [named('Anna Berg'), 'Anna Berg/Flut/Roman/Selbstverlag'],
    [named('ANNA BERG'), 'ANNA BERG/Flut/Roman/Selbstverlag'],
    [
      html => into('<strong>Sturm', '<strong>Anna Berg')(into('<strong>Anna Berg', '<strong>Sturm')(html)),
      'Anna Berg/Roman/Flut/Selbstverlag',
    ],
    [
      html => into('<strong>Sturm', 'Anna Berg</span></p><p>Sturm')(into('<strong>Anna Berg', '<strong>')(html)),
      'Anna Berg/Flut/Roman//Selbstverlag',
    ],
    [exchanged('Sturm', picture), '(Bild)/Roman/Anna Berg/Selbstverlag'],
  ];
  for (const [change, expected] of cases) {
    const html = change(form({}));
    const { title, author } = readTitlePages(read(html))!;
    expect([title, author.toLowerCase()]).toEqual(['Sturm', 'anna berg']);
    expect(renewed(html, { title: 'Flut' })[1]).toBe(expected);
  }
  const onHalfTitle = into('>Sturm', '>Anna Berg</span></p><p>Sturm')(named('Anna Berg')(form({})));
  expect(readTitlePages(read(onHalfTitle))).toMatchObject({ title: 'Sturm', author: 'Anna Berg' });
  const penName = behind('Verlag / ', line('Anna Berg'), line('Hafenstr. 1'))(into('<strong>Anna Berg', '<strong>Clara Sturm')(form({})));
  expect(readTitlePages(read(penName))?.author, 'her legal name is in the imprint').toBe('Clara Sturm');
  const emptied = into('<strong>Anna Berg', '<strong>')(form({}));
  expect(renewed(emptied, { author: unnamedAuthor })[1], 'no stand-in').toBe('Sturm/Roman//Selbstverlag');
  expect(renewed(`${picture}${pageBreak}${form({})}`, { year: '2027' })).toEqual(['(Bild)', ...renewed(form({}), { year: '2027' })]);
});

test('what the author has written into her title pages stays in its place, and only the corrected words in it change', () => {
  const now = { subtitle: 'Krimi', year: '2027', publisher: 'Nordwind' };
  const [, titlePage, imprint, dedication] = pagesOf(read(form(now))) as [string, string, string, string];
  const address = 'Hafenstr. 1, Husum';
  const cases: [change: (html: string) => string, page: number, expected: string][] = [
    [into(copyright, `${copyright}, Umschlag: Karl Moor`), 2, into('2027 Anna Berg', '2027 Anna Berg, Umschlag: Karl Moor')(imprint)],
    [into(copyright, '©2026 Anna <b>Berg</b>'), 2, into('© 2027', '©2027')(imprint)],
    [into(': Selbstverlag', `: Selbst<b>verlag</b>, ${address}`), 2, into(': Nordwind', `: Nordwind, ${address}`)(imprint)],
    [behind('Verlag / ', line(''), line('Anna Berg'), line(address)), 2, into('/ISBN', `//Anna Berg/${address}/ISBN`)(imprint)],
    // As a word processor continues a line.
    [behind('©', line('Umschlag: Karl Moor', 2)), 2, into('/Verlag', '/Umschlag: Karl Moor/Verlag')(imprint)],
    [into(copyright, 'Copyright 2026 by Clara Sturm'), 2, into('© 2027 Anna Berg', 'Copyright 2027 by Clara Sturm')(imprint)],
    [into('„Für Karl“', '»Für Karl«'), 3, '»Für Karl«'],
    [behind('„Für', line('und Moor')), 3, `${dedication}/und Moor`],
    [into('<strong>Sturm', '<strong>Sturm<br>Band 1'), 1, into('Sturm', 'Sturm\nBand 1')(titlePage)],
    // The Enter key before a line and within one, which the other pages have whole.
    [into('<p data-tk-frontmatter-gap-mm="17"', '<p data-tk-frontmatter-gap-mm="17"></p><p'), 1, into('Anna', '/Anna')(titlePage)],
    [html => into('<strong>Sturm am', '<strong>Sturm</strong></p><p>am')(html.replaceAll('Sturm', 'Sturm am Deich')), 0, 'Sturm am Deich'],
    [behind('17pt', '<div data-manual-page-break="1"></div>', line('Von ihr: Ebbe')), 1, 'Von ihr: Ebbe'],
  ];
  for (const [change, page, expected] of cases) expect(renewed(change(form({})), now)[page]).toBe(expected);
  expect(renewed(behind('„Für', line('und Moor'))(form({})), { dedication: '' })[3]).toBe('und Moor');

  const book = read(form({}).replace('24pt', '36pt') + chapter);
  const corrected = { ...anna, title: 'Flut' };
  const { front } = renewTitlePages(book, read(frontMatterHtml(corrected)), corrected);
  expect(front.find(({ frontMatterGapMm }) => frontMatterGapMm === 25)?.runs).toMatchObject([
    { text: 'Flut', marks: { style: expect.stringContaining('36pt') } },
  ]);
});
