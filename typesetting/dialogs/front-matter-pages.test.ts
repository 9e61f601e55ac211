// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { BlockReader, runsText } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { type FrontMatter, frontMatterHtml, isStoredWhole, readTitlePages, unnamedAuthor } from './front-matter-pages';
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

/** The pages before the first chapter once the author has changed these fields of the form and pressed its button; their lines divided by "/". */
function renewed(html: string, values: Partial<FrontMatter>): string[] {
  const book = read(html);
  const now = { ...anna, ...readTitlePages(book), ...values };
  const { front, end } = renewTitlePages(book, read(frontMatterHtml(now)), now);
  expect(book.slice(end).map(({ runs }) => runsText(runs))).toEqual(['Eins', 'Der Nebel kam.']);
  const texts = front.map(
    ({ type, runs }) => ({ 'page-break': '|', 'blank-page': '(leer)', image: '(Bild)' })[type as string] ?? runsText(runs),
  );
  return texts.join('/').replace(/\/\|$/, '').split('/|/');
}

test('corrected title pages take the place of the earlier ones, whatever has changed', () => {
  const all = { ...anna, title: 'Flut', subtitle: '', author: 'A. Berg', year: '2027', publisher: 'Nordwind', isbn: '', dedication: '' };
  const earlier: [string, string][] = [
    ['as they were written', form({})],
    ['with blanks and emphasis', into(copyright, '©2026  Anna <b>Berg</b> ')(form({}))],
    ['without the layout of a line', form({}).replace(/<p[^>]*>(<span[^>]*>©)/, '<p>$1')],
    ['from before they were replaced', form({ title: 'Entwurf', author: 'Autor' }) + form({ title: 'Arbeitstitel', year: '2025' })],
    ['from a version that wrote more lines', form({ isbn: '', dedication: '' }) + form({ title: 'Arbeitstitel' })],
    ['without the heading of the imprint', form({}).replace(/<p[^>]*><span[^>]*><strong>Impressum.*?<\/p>/, '')],
    ['with a title that was corrected on its page alone', into('<strong>Sturm', '<strong>Windstille')(form({}))],
    ['with one page less', form({}).replace(/<div[^>]*><br><\/div>/, '')],
    ['with an empty page and empty lines', form({}).replace('</div>', '</div><p></p><div data-manual-page-break="1"><br></div>')],
  ];
  for (const values of [all, { year: '2027' }, { title: 'Flut', isbn: '979' }, {}]) {
    for (const [name, pages] of earlier) {
      const present = readTitlePages(read(pages + chapter))!;
      expect(renewed(pages + chapter, values), name).toEqual(renewed(chapter, { ...present, ...values }));
    }
  }
});

test('a title page that the author has rebuilt keeps its title, and what she has emptied stays empty', () => {
  const exchanged = (text: string, now: string) => (html: string) =>
    html.replace(new RegExp(`<p[^>]*><span[^>]*><strong>${text}.*?</p>`), now);
  const named = (name: string) => (html: string) =>
    // Enter before the title has left the distance to the line above.
    into('<strong>Sturm', `${name}</span></p><p>Sturm`)(exchanged('Anna Berg', '')(html));
  const now = { year: '2027' };
  const cases: [change: (html: string) => string, expected: string][] = [
    [named('Anna Berg'), 'Anna Berg/Sturm/Roman/Selbstverlag'],
    [named('ANNA BERG'), 'ANNA BERG/Sturm/Roman/Selbstverlag'],
    [
      html => into('<strong>Sturm', '<strong>Anna Berg')(into('<strong>Anna Berg', '<strong>Sturm')(html)),
      'Anna Berg/Roman/Sturm/Selbstverlag',
    ],
    [exchanged('Sturm', picture), 'Sturm/(Bild)/Roman/Anna Berg/Selbstverlag'],
    [html => exchanged('Sturm', picture)(exchanged('Anna Berg', '')(html)), 'Sturm/(Bild)/Roman/Selbstverlag'],
  ];
  for (const [change, expected] of cases) {
    expect(renewed(change(form({})) + chapter, now)).toEqual(renewed(chapter, now).with(1, expected));
  }
  // Her name on the half title, too, or above the title and her own line emptied, and a life whose title is her name.
  const halfTitle = into('>Sturm', '>Anna Berg</span></p><p>Sturm');
  const emptied = (html: string) => into('<strong>Sturm', 'Anna Berg</span></p><p>Sturm')(into('<strong>Anna Berg', '<strong>')(html));
  for (const change of [halfTitle, (html: string) => halfTitle(named('Anna Berg')(html)), emptied])
    expect(readTitlePages(read(change(form({}))))).toMatchObject({ title: 'Sturm', author: 'Anna Berg' });
  const life = { title: 'Anna Berg. Ein Leben', author: 'Anna Berg', publisher: 'Anna Berg Verlag' };
  expect(readTitlePages(read(into('<strong>Anna Berg', `<strong>${life.title}`)(form({ ...life, title: 'Anna Berg' }))))).toMatchObject(
    life,
  );
  const otherImprint = into(': Selbstverlag', ': Nordwind')(form({}));
  expect(readTitlePages(read(exchanged('Sturm', picture)(otherImprint)))?.title).toBe('Sturm');
  expect(renewed(into('<strong>Anna Berg', '<strong>')(form({})) + chapter, { author: unnamedAuthor })[1]).toBe(
    'Sturm/Roman//Selbstverlag',
  );
  expect(renewed(`${picture}${pageBreak}${form({})}${chapter}`, now)).toEqual(['(Bild)', ...renewed(chapter, now)]);
});

test('a dedication that is added later comes before the first chapter and behind the whole imprint', () => {
  const pagesWith = (own: string) =>
    renewed(`${form({ dedication: '' }).replace(/<div[^>]*><br><.div>$/, own)}${pageBreak}${chapter}`, { dedication: 'Für Ida' });
  for (const story of [line('Sie ging.').repeat(30), line('Sie ging. '.repeat(200)).repeat(3)]) {
    const pages = pagesWith(story);
    expect(pages[3]).toBe('„Für Ida“');
    expect(pages[4]).toMatch(/^Sie ging[^„]*$/);
  }
  const pages = pagesWith(line('Mit Dank an Karl Moor').repeat(25));
  expect(pages.slice(2)).toEqual([expect.stringMatching(/^Impressum.*(\/Mit Dank an Karl Moor){25}$/s), '„Für Ida“']);
});

test('what the author has written into her title pages stays in its place, and only the corrected words in it change', () => {
  const now = { subtitle: 'Krimi', year: '2027', publisher: 'Nordwind' };
  const [, titlePage, imprint, dedication] = renewed(chapter, now) as [string, string, string, string];
  const address = 'Hafenstr. 1, Husum';
  const cases: [change: (html: string) => string, page: number, expected: string][] = [
    [into(copyright, `${copyright}, Umschlag: Karl Moor`), 2, into('2027 Anna Berg', '2027 Anna Berg, Umschlag: Karl Moor')(imprint)],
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
    [
      html => html.replace(/(<p[^>]*><span[^>]*>©.*?)(<p[^>]*><span[^>]*>ISBN.*?<\/p>)/, '$2$1'),
      2,
      into('© 2027', 'ISBN: 978-3/© 2027')(into('/ISBN: 978-3', '')(imprint)),
    ],
    [
      html => behind('14pt', picture)(html.replace(/<p[^>]*><span[^>]*><em>Roman.*?<\/p>/, '')),
      1,
      into('/Nordwind', '/(Bild)/Nordwind')(titlePage),
    ],
    [behind('17pt', '<div data-manual-page-break="1"></div>', line('Von ihr: Ebbe')), 1, 'Von ihr: Ebbe'],
  ];
  for (const [change, page, expected] of cases) {
    const once = renewed(change(form({})) + chapter, now);
    expect(once[page]).toBe(expected);
  }
  const contents = '<p data-tk-toc-role="title" data-tk-toc-id="t">Inhalt</p>';
  expect(renewed(contents + form({}) + chapter, now).at(-1)).toBe('Inhalt');
  const blank = '<div data-intentional-blank="1"></div>';
  expect(renewed(form({}).replace(/(<div.*?<\/div>)/, `$1${blank}`) + chapter, now).join('|')).toContain('Sturm|(leer)/Sturm/Krimi');
  expect(renewed(behind('„Für', line('und Moor'))(form({})) + chapter, { dedication: '' })[3]).toBe('und Moor');

  // As she has set them, corrected or not, but for a half title that "Block" has taken along.
  const book = read(
    form({})
      .replace('text-align:center', 'text-align:justify')
      .replace('24pt', '36pt')
      .replace(/text-align:left(.*?Impressum)/, 'text-align:center$1') + chapter,
  );
  const corrected = { ...anna, title: 'Flut' };
  const { front } = renewTitlePages(book, read(frontMatterHtml(corrected)), corrected);
  expect(front.find(({ frontMatterGapMm }) => frontMatterGapMm === 25)?.runs).toMatchObject([
    { text: 'Flut', marks: { style: expect.stringContaining('36pt') } },
  ]);
  expect(front.find(({ frontMatterGapMm }) => frontMatterGapMm === 30)?.align).toBe('center');
  expect(front[0]!.align).toBe('center');
});
