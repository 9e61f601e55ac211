// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../../lib/clean-html';
import type { Picture } from '../pictures';
import { DocxBody } from './docx-body';
import { epubEntries } from './epub-book';
import { chaptersOf } from './source';

const about = {
  id: 'urn:uuid:1',
  title: 'Die Brandung',
  subtitle: '',
  author: 'Ilse Harmsen',
  publisher: 'Sielverlag',
  modified: new Date(0),
  indentMm: 5,
};
const picture: Picture = { type: 'png', width: 900, height: 600, bytes: new Uint8Array(1) };
const pageBreak = '<div data-manual-page-break="1"><br></div>';

/** The files of an e-book by their names, without their heads. */
async function filesOf(html: string, more: Partial<typeof about> = {}) {
  const entries = await epubEntries(
    { ...about, ...more },
    chaptersOf(parseInert(html), more.title ?? about.title),
    new Map([['wal.png', picture]]),
    null,
  );
  return Object.fromEntries(entries.map(({ name, content }) => [name.replace('OEBPS/', ''), String(content).replace(/^.*<body>\n/s, '')]));
}

test('a vignette stays small on a phone, and a map as wide as in the book', async () => {
  const images = [20, 45, 80].map(width => `<img src="wal.png" style="height:auto;max-width:100%;width:${width}%">`);
  const files = await filesOf(`<h2>Eins</h2>${images.join('')}<img src="wal.png">`);
  expect(files['chapter_1.xhtml']!.match(/(?<=\/>|alt=""[^>]*)width:[^;]+|alt=""\/>/g)).toEqual([
    'width:5.4em',
    'width:12.2em',
    'width:80%',
    'alt=""/>',
  ]);
});

test('what the author adds to the title pages of the form is as large as the lines around it, and a title that she pushes down keeps its size', async () => {
  const line = (size: number, text: string, rest: string) => `<p style="${rest}"><span style="font-size:${size}pt">${text}</span></p>`;
  const files = await filesOf(
    '<p data-tk-frontmatter-gap-mm="25" style="text-align:center"><br></p><p><br></p>' +
      line(24, 'Die Brandung', 'text-align:center') +
      line(48, 'Küstenträume', 'text-align:center') +
      line(9, '© 2026', 'text-align:left" data-tk-frontmatter-gap-mm="2') +
      line(9, 'Umschlag: Jan Thoms', '') +
      `<p><span style="font-size:18pt">Band 1</span><br>Roman</p>${pageBreak}<h2>Eins</h2><p>Text</p>`,
  );
  expect(files['front_0.xhtml']!.split('\n').slice(0, 5)).toEqual([
    '<p style="margin-top:21%;text-align:center;text-indent:0;line-height:1.3;"><span style="font-size:2.00em;">Die Brandung</span></p>',
    '<p style="margin-top:0%;text-align:center;text-indent:0;line-height:1.3;"><span style="font-size:2.50em;">Küstenträume</span></p>',
    '<p style="margin-top:1%;text-align:left;text-indent:0;line-height:1.3;"><span style="font-size:0.75em;">© 2026</span></p>',
    '<p style="margin-top:0%;text-align:left;text-indent:0;line-height:1.3;"><span style="font-size:0.75em;">Umschlag: Jan Thoms</span></p>',
    '<p style="margin-top:0%;text-align:left;text-indent:0;line-height:1.3;"><span style="font-size:1.50em;">Band 1</span><br/>Roman</p>',
  ]);
});

test('a title whose words were deleted with all its text is no chapter, and one that has text is', async () => {
  const files = await filesOf('<h1>Eins</h1><p>Text</p><h1><br></h1><p><br></p><h1>Drei</h1><p>Text</p><h1><br></h1><p>Text</p>');
  expect(files['nav.xhtml']!.match(/(?<=">)[^<]+(?=<\/a>)/g)).toEqual(['Eins', 'Drei', 'Kapitel 4']);
});

test('a poem keeps its shape, whether a verse ends with Shift+Enter or with Enter', async () => {
  const files = await filesOf(
    '<h2>Eins</h2><p>Es war, als hätt’ der Himmel<br>  Die Erde <em>still</em> geküßt</p><p>    Der Nebel steigt</p><p data-tk-first-line-mm="0">Schenk ein</p>',
    { indentMm: 0 },
  );
  expect(files['chapter_1.xhtml']).toContain(
    '<p style="text-indent:0;">Es war, als hätt’ der Himmel<br/>\u00a0\u00a0Die Erde <em>still</em> geküßt</p>\n' +
      '<p>\u00a0\u00a0\u00a0\u00a0Der Nebel steigt</p>\n<p style="text-indent:0em;">Schenk ein</p>',
  );
  expect(files['style.css']).toContain('p{margin:0 0 .45em;text-indent:0em;}');
});

test('a link leads to its address, also in a title, and one into the book itself is text', async () => {
  const link = (address: string, text: string) => `<a href="${address}">${text}</a>`;
  const files = await filesOf(
    `<h2>Mehr auf ${link('https://ilse.example/b', 'Ilses <strong>Seite</strong>')}</h2>` +
      `<p>${link('https://ilse.example/?a=%C3%A4&amp;b=100%', '<span class="drop-cap">E</span>ins')}${link('mailto:ilse@a.example?subject=Für &quot;dich&quot;', 'zwei')}</p>` +
      `<p>Web:<br>${link('#drei', 'drei')} ${link('https://', 'vier')} ${link('tel:110', 'fünf')}</p><p>Web:<br>${link('http://a.example/', 'sechs')}</p>`,
  );
  expect(files['chapter_1.xhtml']!.split('\n').slice(0, 4)).toEqual([
    '<h2>Mehr auf <a href="https://ilse.example/b">Ilses <strong>Seite</strong></a></h2>',
    '<p style="text-indent:0;"><a href="https://ilse.example/?a=%C3%A4&amp;b=100%25"><span class="drop-cap">E</span>ins</a>' +
      '<a href="mailto:ilse@a.example?subject=F%C3%BCr%20%22dich%22">zwei</a></p>',
    '<p style="text-indent:0;">Web:<br/>drei vier fünf</p>',
    '<p style="text-indent:0;">Web:<br/><a href="http://a.example/">sechs</a></p>',
  ]);
  expect(files['nav.xhtml']).toContain('<a href="chapter_1.xhtml">Mehr auf Ilses Seite</a>');
});

test('a text box has its frame in the e-book, and in the Word document between the properties that the format wants around it', async () => {
  const box = '<p data-tk-textbox="1" class="editor-textbox" data-tk-widow-control="on" style="line-height:1.5">Atmen Sie aus.</p>';
  const files = await filesOf(`<h2>Eins</h2>${box}<p>Danach.</p>`);
  expect(files['chapter_1.xhtml']).toContain('<p class="text-box">Atmen Sie aus.</p>\n<p>Danach.</p>');
  const written = new DocxBody(new Map(), { width: 400, height: 600 }).block(parseInert(box).firstChild!);
  expect(written).toMatch(/<w:widowControl [^>]*><w:pBdr>(<w:(top|left|bottom|right) [^>]*>){4}<\/w:pBdr><w:spacing/);
});

test('poems begin a page each, as they do in print, without headings and below a common one', async () => {
  const poem = (title: string) => `<p><strong>${title}</strong></p><p></p>${verses}`;
  const files = await filesOf(`${poem('Ebbe')}${pageBreak}<p></p>${poem('Flut')}<p data-tk-page-break-before="1">Priel</p>${verses}`);
  const begun = files['chapter_1.xhtml']!.match(/(?<=<div class="new-page"><p[^>]*>).*/g);
  expect(begun).toEqual(['<strong>Flut</strong></p>', 'Priel</p>']);
  const inLines = (count: number) => `<p>${'Nebel auf der Marsch<br>'.repeat(count)}und du</p>`;
  expect(Object.keys(await filesOf([14, 40].map(inLines).join(pageBreak))).join(), 'none of them is a title page').not.toContain('front');
  const below = async (chapter: string) => (await filesOf(`<h2>Eins</h2>${chapter}`))['chapter_1.xhtml']!.split('new-page').length - 1;
  expect(await below(`${poem('Ebbe')}${pageBreak}${poem('Flut')}${pageBreak}${poem('Priel')}`)).toBe(2);
  expect(await below(`${long}${pageBreak}${long}`)).toBe(0);
  expect(await below(`<p>Mehl</p><p>Zucker</p>${pageBreak}${long}`)).toBe(0);
  expect(await below(`${long}${pageBreak}<p></p><p><strong>2. Der Winter 1947</strong></p>${long}`)).toBe(1);
  const blankPage = '<div data-intentional-blank="1"></div><p></p>';
  expect(await below(`${long}${blankPage}<p><strong>Danksagung</strong></p>${long}`)).toBe(1);
  expect(await below(`${long}${blankPage}${long}`)).toBe(0);
  expect(await below(`${long}<p data-tk-page-break-before="1"><span style="font-size: 24pt;">Die letzte Schicht</span></p>${long}`)).toBe(
    1,
  );
});

test('the title of a poem begins where its verses do, in a book without headings', async () => {
  const indentsOf = async (poem: string, between: string) => {
    const files = await filesOf(['Ebbe', 'Flut'].map(title => `<p><strong>${title}</strong></p><p></p>${poem}`).join(between));
    document.documentElement.innerHTML = `<style>${files['style.css']}</style>${files['chapter_1.xhtml']}`;
    const lines = [...document.querySelectorAll('p')].filter(line => line.textContent);
    return [...new Set(lines.map(line => Number.parseFloat(getComputedStyle(line).textIndent)))];
  };
  expect(await indentsOf(verses, pageBreak)).toEqual([0]);
  expect(await indentsOf(verses, '<p></p>')).toEqual([0]);
  expect(await indentsOf('<p>Der Nebel steigt</p><p>und die Kuh schaut zu</p>', '<p></p>')).toHaveLength(1);
});

test('an empty line behind a page break within a chapter goes on parting scenes', async () => {
  const files = await filesOf(`<h2>Eins</h2>${long}${pageBreak}<p></p>${long}`);
  expect(files['chapter_1.xhtml']).toContain('</p>\n<p><br/></p>\n<p>Der Wind');
});

test('a family tree that was made of blanks keeps its shape', async () => {
  const files = await filesOf(
    `<h2>Eins</h2><p>Ernst       Martha</p><p>1899        1902<br>Kiel        Husum</p><p>Bork\tMagd</p><p><strong>Bork:</strong>\t${'Wer ist da? '.repeat(20)}</p><p>Seite${' '.repeat(40)}7</p>`,
  );
  const chapter = files['chapter_1.xhtml']!.replaceAll('\u00a0', '~');
  expect(chapter).toContain('<p style="text-indent:0;">Ernst~~~~~~ Martha</p>');
  expect(chapter).toContain('1899~~~~~~~ 1902<br/>Kiel~~~~~~~ Husum</p>');
  expect(chapter, 'a name and who that is stay apart').toContain('<p>Bork\u2003 Magd</p>');
  expect(chapter, 'also before a long speech').toContain('<strong>Bork:</strong>\u2003 Wer');
  expect(chapter).not.toContain('Seite~');
});

test('the first entry of a list with tabs begins where the others do', async () => {
  const files = await filesOf('<h2>Leute</h2><p class="entry">Jo<span data-tab-stop="3">\t</span>Sohn</p><p>Wind.</p>');
  expect(files['chapter_1.xhtml']).toContain('<p class="entry">Jo\u2003 Sohn</p>\n<p>Wind.</p>');
});

test('a motto in verse and lines that begin with blanks keep their shape', async () => {
  const files = await filesOf(
    `<p>Ist Ruh,<br>  Spürest du</p>${pageBreak}<h2>Eins</h2><p>    Der Nebel steigt.</p><p>${' '.repeat(60)}Husum</p>`,
  );
  expect(files['front_1.xhtml']).toContain('>Ist Ruh,<br/>\u00a0\u00a0Spürest du</p>');
  expect(files['chapter_1.xhtml']).toMatch(/<p>\u00a0{4}Der Nebel steigt\.<\/p>\n<p> +Husum/);
});

test('a novel whose paragraphs begin with blanks is set in once, and keeps those that set a line to the middle', async () => {
  const long = 'Die Generalin setzte sich auf das Sofa, das frisch mit einem blanken Kattun bezogen war.';
  const files = await filesOf(
    `<h2>Eins</h2><p>${' '.repeat(12)}${long}</p><p>    »Hart«, sagte sie.</p><p>Ist Ruh,<br>  Spürest du</p><p>${' '.repeat(20)}ENDE</p>`,
  );
  expect(files['chapter_1.xhtml']).toContain(`<p>${long}</p>\n<p>»Hart«, sagte sie.</p>`);
  expect(files['chapter_1.xhtml']).toContain('<br/>\u00a0\u00a0Spürest');
  expect(files['chapter_1.xhtml']).toContain(`<p>${'\u00a0'.repeat(20)}ENDE</p>`);
});

test('an initial stands at its word in every paragraph, not only below a heading', async () => {
  const files = await filesOf('<p>Vorab</p><p data-tk-first-line-mm="8"><span class="drop-cap">D</span>er Regen</p>');
  expect(files['chapter_1.xhtml']).toContain('<p style="text-indent:0;"><span class="drop-cap">D</span>er Regen</p>');
});

test('empty lines above a chapter’s title make no empty screen before it', async () => {
  const files = await filesOf(`<h2>Eins</h2><p>Ebbe</p><p></p><p>Flut</p><p></p>${pageBreak}<p></p><h2>Zwei</h2>`);
  expect(files['chapter_1.xhtml']).toContain('<p>Ebbe</p>\n<p><br/></p>\n<p>Flut</p>\n\n</body>');
});

test('the number of a note stays on the line of the full stop before it', async () => {
  const files = await filesOf(
    '<p>Er ging.<sup>[1]</sup> Sie kam <em>spät</em>.<sup>[2]</sup> <em>Zu spät.</em><sup>[3]</sup> 3 m<sup>2</sup></p>',
  );
  const [first, second, third] = ['.', '.', '<em>.</em>'].map(
    (stop, index) => `<span class="with-number">${stop}<sup>[${index + 1}]</sup></span>`,
  );
  expect(files['chapter_1.xhtml']).toContain(
    `<p>Er ging${first} Sie kam <em>spät</em>${second} <em>Zu spät</em>${third} 3 m<sup>2</sup></p>`,
  );
});

test('a long word of a title may end on the next line, with a hyphen where German has one; an address gets none', async () => {
  const word = 'Sommernachtsträumereien';
  const files = await filesOf(`<p>${word}</p>${pageBreak}<h2>»${word}«, <em>Teil</em> 1</h2><p>${word}.</p><h2>www.${word}.de</h2>`, {
    title: word,
  });
  const parts = ['Som', 'mer', 'nachts', 'träu', 'me', 'reien'].join('\u00ad');
  const divided = (text: string) => `<span class="long-word">${text.replace(word, parts)}</span>`;
  expect(files['front_0.xhtml']).toContain(`>${divided(word)}</p>`);
  expect(files['chapter_1.xhtml']).toContain(`<h2>${divided(`»${word}«,`)} <em>Teil</em> 1</h2>\n<p>${word}.</p>`);
  expect(files['chapter_2.xhtml']).toContain(`<h2>www.${word}.de</h2>`);
  expect(files['nav.xhtml']).toContain(`»${word}«, Teil 1`);
});

const page = (...lines: string[]) => lines.map(line => (line.startsWith('<') ? line : `<p>${line}</p>`)).join('') + pageBreak;
const titleLine = (text: string) => `<p style="text-align: center;"><strong>${text}</strong></p>`;
const long = `<p>${'Der Wind kam von der See, und niemand sprach. '.repeat(40)}</p>`;
const chapters = `<h1>Ankunft</h1>${long}<h1>Abfahrt</h1>${long}`;
const verses = `<p>${'Der Nebel steigt<br>'.repeat(24)}</p>`;
const haiku = '<p>Ebbe im Hafen,<br>die Möwen zählen leise<br>die Boote im Schlick.</p>';
const centred = `<p style="text-align:center">${'Der Nebel steigt,<br>'.repeat(24)}</p>`;
const image = '<img src="wal.png">';
/** As it comes from a word processor. */
const importedTitle = (attributes: string) =>
  `<p${attributes} style="text-align: center">Lena Voss</p><h1 data-tk-title-line="1">Sommer</h1><h2 data-tk-title-line="1">Wie ich schwimmen lernte</h2>`;

/** Which pages come before the text, "+" being one that the e-book adds, and what the contents lead to. */
async function planOf(html: string) {
  const files = await filesOf(html);
  const contents = [...files['nav.xhtml']!.matchAll(/<a [^>]*>(.*?)<\/a>/g)].map(([, title]) => title);
  const front = [...files['content.opf']!.matchAll(/idref="(titlepage|front)/g)].map(([, kind]) => (kind === 'front' ? 'F' : '+'));
  return `${front.join('')} ${contents.join(' | ')}`;
}

test.each([
  [page('Ilse Harmsen', 'Die Brandung', 'Roman') + page('Für Paul') + page('', 'Motto') + chapters, 'FFF Ankunft | Abfahrt'],
  [page('Die Brandung von Ilse Harmsen') + chapters, 'F Ankunft | Abfahrt'],
  [page('DIE', '', 'BRANDUNG') + pageBreak + chapters, 'F Ankunft | Abfahrt'],
  [page('Ilse Harmsen: Die Bran-<br>dung. Ein Küstenroman') + page(image) + chapters, 'FF Ankunft | Abfahrt'],
  [page('<h1>Die Brandung</h1>', '<h2>Roman</h2>') + page('Für Paul') + chapters, 'FF Ankunft | Abfahrt'],
  [`<p>Die Brandung</p><p data-tk-page-break-before="1">Für Paul</p>${pageBreak}${chapters}`, 'FF Ankunft | Abfahrt'],
  [`${titleLine('Die Brandung')}${titleLine('von Ilse Harmsen')}${chapters}`, 'F Ankunft | Abfahrt'],
  [`${titleLine('Die Brandung')}<h1>Ankunft</h1><p></p>${long}`, 'F Ankunft'],
  [page(titleLine('Ilse Harmsen'), '<h1>Die Brandung</h1>', titleLine('Roman')) + chapters, 'F Ankunft | Abfahrt'],
  [`<h1>Die Brandung</h1><h2>Roman</h2>${titleLine('Ilse Harmsen')}${chapters}`, 'F Ankunft | Abfahrt'],
  [`${titleLine('Die Brandung')}<h2>Personen</h2><p>Ilse</p><p>Karl</p><p>Paul</p>${chapters}`, 'F Personen | Ankunft | Abfahrt'],
  [importedTitle('') + pageBreak + page('Für Paul') + chapters, 'FF Ankunft | Abfahrt'],
  // Nobody else says how the book is called.
  [page('Für Paul') + chapters, '+F Ankunft | Abfahrt'],
  [page('Die Brandung ist ein Atem.') + page('Impressum', 'Ilse Harmsen: Die Brandung') + chapters, '+FF Ankunft | Abfahrt'],
  // Text that is to be found.
  [`<h1>Die Brandung</h1><h2>Labskaus</h2><p>500 g Kartoffeln</p><h3>Zubereitung</h3>${long}`, 'F Labskaus | Zubereitung'],
  [
    page('<h1>Die Brandung</h1>', '<h2>Packliste</h2>', '<ul><li>Hut</li><li>Karte</li><li>Schal</li></ul>') + chapters,
    'F Packliste | Ankunft | Abfahrt',
  ],
  [page('<h1>Die Brandung</h1>', '<h2>Im Hafen</h2>', image) + chapters, 'F Im Hafen | Ankunft | Abfahrt'],
  [page('<h1>Die Brandung</h1>', '<h2>Erster Teil</h2>') + chapters, 'F Erster Teil | Ankunft | Abfahrt'],
  [`<h1>Die Brandung</h1>${'<p>Der Nebel steigt</p>'.repeat(6)}${chapters}`, '+ Die Brandung | Ankunft | Abfahrt'],
  [page('Die Brandung') + page(long) + chapters, 'F Auftakt / Prolog | Ankunft | Abfahrt'],
  [`${page('Die Brandung')}<p>Es war Mai.</p>${chapters}`, 'F Auftakt / Prolog | Ankunft | Abfahrt'],
  [`${titleLine('Am Anfang war die See.')}${chapters}`, '+ Auftakt / Prolog | Ankunft | Abfahrt'],
  [page('Ein Vers.').repeat(9) + chapters, '+ Auftakt / Prolog | Ankunft | Abfahrt'],
  [page('Die Brandung') + page('Ein Vers').repeat(9), 'F Die Brandung'],
  [page('Die Brandung') + page('Ein Vers').repeat(9) + chapters, 'F Auftakt / Prolog | Ankunft | Abfahrt'],
  [page('Die Brandung'), '+ Die Brandung'],
  [page('<h2>Die Brandung</h2>', verses) + page('<h2>Ebbe</h2>', verses), '+ Die Brandung | Ebbe'],
  [page('Die Brandung') + page('<h2>Die Brandung</h2>', 'Sie kommt,<br>sie geht') + page('<h2>Ebbe</h2>'), 'F Die Brandung | Ebbe'],
  [page('Lena Voss', '<h1>Sommer am Fluss</h1>', '<h2>Roman</h2>') + chapters, 'F Ankunft | Abfahrt'],
  [importedTitle('') + chapters, 'F Ankunft | Abfahrt'],
  [`<p>Sommer</p>${importedTitle(' data-tk-page-break-before="1"')}${chapters}`, 'FF Ankunft | Abfahrt'],
  [importedTitle('') + pageBreak + long, 'F Die Brandung'],
  [importedTitle('') + long + chapters, '+ Sommer: Wie ich schwimmen lernte | Ankunft | Abfahrt'],
  // Without chapters.
  [page('Die Brandung') + page('Für Paul') + long, 'FF Die Brandung'],
  [page('Die Brandung', image) + page('Für Paul') + page(image).repeat(3), 'F Die Brandung'],
  [page('Die Brandung') + page(verses) + page(verses) + long, 'F Die Brandung'],
  [page('Die Brandung') + page('© 2026 Ilse Harmsen', verses) + long, 'FF Die Brandung'],
  [page('Die Brandung') + page('Für Paul') + page(haiku) + page(centred) + page(verses.repeat(3)), 'FF Die Brandung'],
  [page('Die Brandung') + page('Für meine Mutter, die warten kann.') + long, 'FF Die Brandung'],
  [page('<h1>Die Brandung</h1>') + page(haiku) + page(centred) + long, 'F Die Brandung'],
  [long, '+ Die Brandung'],
  ['<p data-tk-frontmatter-gap-mm="40">Die Brandung</p>', 'F Die Brandung'],
  [`<p data-tk-frontmatter-gap-mm="40">Die Brandung</p>${pageBreak}${page('Der Nebel<br>steigt').repeat(4)}`, 'F Die Brandung'],
])('title pages that the author has typed stay apart, and the contents name the text alone: %#', async (html, plan) => {
  expect(await planOf(html)).toBe(plan);
});

test('a chapter’s number and the name below it are one chapter', async () => {
  const numbered = (number: string, name: string) => `<h1>${number}</h1><h1>${name}</h1>${long}`;
  expect(await planOf(numbered('Kapitel 1', 'Ankunft') + numbered('Kapitel 2', 'Abfahrt'))).toBe(
    '+ Kapitel 1: Ankunft | Kapitel 2: Abfahrt',
  );
  expect(await planOf(numbered('– 1 –', 'Ankunft') + numbered('2.', 'Abfahrt'))).toBe('+ 1. Ankunft | 2. Abfahrt');
});
