// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { strFromU8 } from 'fflate';
import { beforeAll, expect, test } from 'vitest';
import { joinLists, type ManuscriptBlock, renderBlocks } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { richBook } from '../../tests/support/rich-book';
import { alignTabs } from '../../typesetting/published';
import { openNow, packNow } from '../archive-now';
import { toBase64 } from '../bytes';
import { bookPictures, type Picture, pictureOf } from '../pictures';
import { docxToHtml } from '../readers/docx';
import { readForeignHtml, readForeignHtmlNow } from '../readers/foreign-html';
import { DocxBody } from './docx-body';
import { docxEntries } from './docx-parts';
import { epubEntries } from './epub-book';
import { namesInFile } from './names';
import { chaptersOf } from './source';

const png = readFileSync('images/book.png');
/** Named wrongly, as many programs do. */
const picture = `data:image/jpeg;base64,${toBase64(png)}`;
const bitmap = `data:image/bmp;base64,${toBase64(Uint8Array.from([66, 77, ...new Array(40).fill(0)]))}`;

let book: HTMLElement;
let pictures: Map<string, Picture>;

beforeAll(async () => {
  book = parseInert(renderBlocks(readForeignHtmlNow(richBook(picture, bitmap))));
  joinLists(book);
  pictures = await bookPictures(book, async () => null);
});

/** The beginning of a JPEG file: a camera's note of how it was held, and the size. */
function photo(orientation: number, order: 'II' | 'MM'): string {
  const bytes = new DataView(new ArrayBuffer(60));
  const isLittle = order === 'II';
  const words = [0xffd8, 0xffe1, 34, 0x4578, 0x6966, 0, isLittle ? 0x4949 : 0x4d4d];
  for (const [index, word] of words.entries()) bytes.setUint16(2 * index, word);
  bytes.setUint32(16, 8, isLittle);
  for (const [index, word] of [1, 0x112, 3].entries()) bytes.setUint16(20 + 2 * index, word, isLittle);
  bytes.setUint16(30, orientation, isLittle);
  for (const [index, word] of [0xffc0, 17, 0x0800, 0x2000, 0x4000].entries()) bytes.setUint16(38 + 2 * index, word);
  return `data:image/jpeg;base64,${toBase64(new Uint8Array(bytes.buffer))}`;
}

test('a photo that a camera has turned only by a note is drawn upright; every other picture stays as it is', async () => {
  const drawn: (string | undefined)[] = [];
  const draw = async (_: string, type: string) => {
    drawn.push(type);
    return new Uint8Array(png);
  };
  for (const order of ['II', 'MM'] as const) {
    expect((await pictureOf(photo(6, order), draw))!.bytes).toEqual(new Uint8Array(png));
    expect(toBase64((await pictureOf(photo(1, order), draw))!.bytes)).toBe(photo(1, order).split(',')[1]);
  }
  expect(drawn).toEqual(['jpeg', 'jpeg']);
  expect(await pictureOf(photo(8, 'II'), async () => null)).toMatchObject({ type: 'jpeg', width: 64, height: 32 });
});

const about = {
  id: 'urn:uuid:0f8fad5b-d9cb-469f-a165-70867728950e',
  title: 'Öl & <Wind>',
  subtitle: 'Roman',
  author: 'A. „B“',
  modified: new Date(0),
  publisher: 'Sielverlag',
  indentMm: 5,
};

test('an e-book has the book’s chapters, text and pictures', async () => {
  const entries = openNow(packNow(await epubEntries(about, chaptersOf(book, about.title), pictures, null)));
  const text = (name: string) => strFromU8(entries[`OEBPS/${name}`]!);
  expect(Object.keys(entries)[0]).toBe('mimetype');
  expect(chaptersOf(book, about.title).map(chapter => chapter.title)).toEqual([
    'Auftakt / Prolog',
    'Ärger & Öl',
    'Kapitel 3',
    'Leeres Kapitel',
  ]);
  const chapter = text('chapter_2.xhtml');
  expect(chapter).toContain('<span class="drop-cap">E</span>in <strong>fetter </strong><strong><em>und kursiver</em></strong>');
  expect(chapter.match(/<p><br\/><\/p>/g)).toHaveLength(1);
  expect(chapter).toContain('<ol><li>wieder eins</li></ol>');
  expect(chapter).toContain('<p class="no-indent">[Bild: Bitmap]</p>');
  expect(chapter.match(/images\/img_1\.png/g)).toHaveLength(2);
  expect(chapter).not.toContain('Umbruch');
  expect(text('content.opf')).toContain('<item id="img_1" href="images/img_1.png" media-type="image/png"/>');
});

test('an e-book begins with the author’s title pages, can be read at night and is described for everyone', async () => {
  const line = (text: string, rest = '') =>
    `<p data-tk-frontmatter-gap-mm="25" style="margin-top:25mm;text-align:center"><span style="font-size:24pt">${text}</span></p>${rest}`;
  const pageBreak = '<div data-manual-page-break="1"><br></div>';
  const start = `${line('Wellen', pageBreak)}${line('Wellen')}${line('Eduard', pageBreak)}${pageBreak}`;
  const chapters = chaptersOf(parseInert(`${start}<h2>Eins</h2><p>Text</p><img src="${picture}" alt="IMG_2034.png">`), about.title);
  const entries = openNow(packNow(await epubEntries(about, chapters, pictures, null)));
  const text = (name: string) => strFromU8(entries[`OEBPS/${name}`]!);
  expect(text('content.opf').match(/idref="\w+"/g)).toEqual(['idref="front_0"', 'idref="front_1"', 'idref="chapter_1"']);
  expect(text('nav.xhtml').match(/<li>.*?<\/li>/g)).toEqual(['<li><a href="chapter_1.xhtml">Eins</a></li>']);
  expect(text('front_1.xhtml')).toContain(
    '<p style="margin-top:17%;text-align:center;text-indent:0;line-height:1.3;"><span style="font-size:2.00em;">Eduard</span></p>',
  );
  expect(text('chapter_1.xhtml')).toContain('lang="de" xml:lang="de"');
  expect(text('chapter_1.xhtml')).toContain('alt=""');
  expect(text('style.css')).not.toMatch(/[{;]color:/);
  expect(text('content.opf')).toContain('<meta property="schema:accessMode">textual</meta>');
  expect(chaptersOf(parseInert(`${pageBreak}<h1>Eins</h1>`), about.title).map(({ title }) => title)).toEqual(['Eins']);
});

test('the message after an export says how the book is called, and when its cover says something else', () => {
  expect(namesInFile({ title: 'der stechlin' }, { title: 'Der Stechlin', author: 'Fontane' })).toMatch(
    /^Titel: der stechlin\n\nAuf dem Cover steht „Der Stechlin“\./,
  );
  expect(namesInFile({ title: 'Wellen', author: 'A' }, { title: 'Wellen ', author: '' })).toBe('Titel: Wellen · Autor: A');
});

const noPictures = new Map<string, Picture>();
const page = { width: 148, height: 210, margins: { top: 18, right: 16, bottom: 18, left: 18 } };

function writeDocx() {
  const body = new DocxBody(pictures, { width: 400, height: 600 });
  const text = [...book.childNodes].map(node => body.block(node)).join('');
  return packNow(docxEntries(text, page, body.pictures, body.lists));
}

test('another reader finds the whole book in the Word document', async () => {
  const { html } = await docxToHtml(openNow(writeDocx()));
  const found = parseInert(html);
  const words = (element: Element) => (element.innerHTML.replace(/<[^>]+>/g, ' ').match(/[\p{L}\d]+/gu) ?? []).join(' ');
  const expected = book.cloneNode(true) as HTMLElement;
  for (const label of expected.querySelectorAll('[data-manual-page-break],[data-intentional-blank]')) label.remove();
  expect(words(found).replace('Bitmap ', '')).toBe(words(expected));
  expect([...found.querySelectorAll('img[src]')]).toHaveLength(2);
  expect([...found.querySelectorAll('ol')].map(list => list.textContent)).toEqual(['einsinnenzwei', 'wieder eins', 'vier']);
  expect(found.querySelector('h1')!.textContent).toBe('--- Ärger & Öl ---');
  expect(found.querySelector('.scene-divider')?.textContent).toBe('§');
});

test('an upright photo fills its page of the Word document but for a title above it and a caption, which stays there', () => {
  const write = (image: string, above = '') => {
    const tall = { ...pictures.get(picture)!, width: 400, height: 900 };
    const body = new DocxBody(new Map([[picture, tall]]), { width: 400, height: 600 });
    const blocks = [...parseInert(`${above}<img src="${picture}"${image}>`).children].map(node => body.block(node));
    return { isKept: blocks.at(-1)!.includes('<w:keepNext/>'), height: Number(/cy="(\d+)"/.exec(blocks.at(-1)!)![1]) / 9525 };
  };
  expect(write('')).toEqual({ isKept: false, height: 600 });
  expect(write(' data-captioned="20"')).toEqual({ isKept: true, height: 552 });
  const title = '<h2>Igel</h2>';
  const heights = [title, `${title}<p></p>`, `${title}<div data-manual-page-break="1"></div>`, '<p>Er schläft.</p>'].map(
    above => write('', above).height,
  );
  expect(heights).toEqual([528, 492, 600, 600]);
});

test('a picture made smaller for its title comes back from the Word document as wide as it was, unless an editor has changed it', async () => {
  const body = new DocxBody(new Map([[picture, { ...pictures.get(picture)!, width: 800, height: 1180 }]]), { width: 400, height: 600 });
  const book = parseInert(`<h2>Igel</h2><img src="${picture}" style="width: 90%"><p>Er schläft.</p>`);
  const text = [...book.children].map(node => body.block(node)).join('');
  const widthOf = async (text: string) => {
    const read = parseInert((await docxToHtml(openNow(packNow(docxEntries(text, page, body.pictures, []))))).html);
    return read.querySelector('img')!.style.width;
  };
  expect(await widthOf(text)).toBe('90%');
  expect(await widthOf(text.replace(/cx="\d+"/g, 'cx="2057400"'))).toBe('50%');
});

test('an initial is larger than its text, whatever size that has, and a letter like the others in a centred line', () => {
  const set = (size: number, text: string) => `<span style="font-size:${size}pt">${text}</span>`;
  const begin = (initial: string, rest: string, align = 'justify') =>
    `<p style="text-align:${align}"><span class="drop-cap">${initial}</span>${rest}</p>`;
  const lines = [
    begin('A', 'b'),
    begin(set(11, 'A'), set(11, 'b')),
    begin(set(30, 'A'), set(11, 'b')),
    begin(set(20, '„') + set(11, 'A'), set(11, 'b')),
    begin(set(30, 'A'), `${set(30, 'ber ')}es regnete.`),
    begin(set(11, 'A'), set(11, 'b'), 'center'),
  ];
  const paragraphs = [...parseInert(lines.join('')).children];
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const sizes = paragraphs.map(paragraph => body.block(paragraph).match(/(?<=<w:sz w:val=")\d+/g));
  expect(sizes).toEqual([['68'], ['62', '22'], ['60', '22'], ['40', '62', '22'], ['60', '60'], ['22', '22']]);
});

test('the number of an item is as large as its words in the Word document, whatever a note or one word among them has', () => {
  const set = (size: number, text: string) => `<span style="font-size:${size}pt">${text}</span>`;
  const items = [set(16, 'Segel'), `<p>${set(16, 'Anker')}<sup>${set(8, '1')}</sup></p>`, '<br>', `Ein ${set(24, 'großes')} Boot`];
  const list = parseInert(`<ol>${items.map(item => `<li>${item}</li>`).join('')}</ol>`).firstChild!;
  const written = new DocxBody(new Map(), { width: 400, height: 600 }).block(list);
  const signs = [...written.matchAll(/<w:pPr>(.*?)<\/w:pPr>/g)].map(([, properties]) => /(?<=<w:sz w:val=")\d+/.exec(properties!)?.[0]);
  expect(signs).toEqual(['32', '32', '32', undefined]);
});

test('a justified letter stays justified in the Word document, but not the lines that its writer has ended', () => {
  const letter = parseInert('<p style="text-align: justify">Liebe Mutter,<br>es regnet.</p>').firstChild!;
  const files = openNow(packNow(docxEntries(new DocxBody(noPictures, { width: 400, height: 600 }).block(letter), page, noPictures, [])));
  const text = (name: string) => strFromU8(files[name]!);
  expect(text('word/document.xml')).toContain('<w:jc w:val="both"/>');
  expect(text('word/settings.xml')).toContain('<w:doNotExpandShiftReturn/>');
  for (const name of ['[Content_Types].xml', 'word/_rels/document.xml.rels']) expect(text(name)).toContain('settings.xml"');
});

test('the cells of a list with tabs and their further lines stand below each other in the Word document, behind its indent and in the size of its letters', async () => {
  const small = '<p data-tk-first-line-mm="5"><span style="font-size: 10pt">Jo\t\tder Erste</span></p>';
  const list = parseInert(`${small}<p>Katharina\tdie Zweite</p>`);
  alignTabs([...list.children] as HTMLElement[]);
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const written = [...list.children].map(line => body.block(line));
  expect(written.map(line => line.match(/(?<=w:pos=")\d+/g))).toEqual([[`${6 * 200 + 263}`, `${6 * 200 + 283}`], [`${6 * 240}`]]);
  // Its further lines begin there, too.
  expect(written[1]).toContain(`<w:ind w:left="${6 * 240}" w:hanging="${6 * 240}"/>`);
  expect(written[0]).toContain('<w:ind w:firstLine="283"/>');
  const { html } = await docxToHtml(openNow(packNow(docxEntries(written.join(''), page, noPictures, []))));
  expect(parseInert(html).textContent).toBe('Jo\t\tder ErsteKatharina\tdie Zweite');
});

test('pages end in the Word document without a line that a full page has no room for, and come back with their page breaks', async () => {
  const line = '<p><br></p>';
  const pageBreak = '<div data-manual-page-break="1"></div>';
  const image = `<img src="${picture}">`;
  const ends = [
    image + pageBreak + image + line + line,
    line,
    `<p>Eins</p>${line}<h2 data-tk-page-break-before="1">Neu</h2>`,
    `<div data-intentional-blank="1"></div><p>Zwei</p>`,
    `<ul><li>Drei</li></ul>`,
    `<blockquote><p>Vier</p></blockquote>${image}${line}`,
  ];
  const pages = parseInert(renderBlocks(readForeignHtmlNow(`<p>Null</p>${pageBreak}${ends.join(pageBreak)}${pageBreak}`)));
  const body = new DocxBody(pictures, { width: 400, height: 600 });
  const text = [...pages.children].map(node => body.block(node)).join('');
  expect(text).not.toContain('<w:br');
  // One stands on its own page, one is the blank page.
  expect(text.match(/<w:p>(?:(?!<w:t[ >][^<]*>[^<]|<w:drawing|<\/w:p>).)*<\/w:p>/g)).toHaveLength(2);
  const fromLibreOffice = text.replace(/<\/w:p><w:p><w:pPr>((?:(?!<\/w:pPr>).)*)<w:pageBreakBefore\/>/g, (_, properties) => {
    return `<w:r><w:br w:type="page"/></w:r></w:p>\n<w:p><w:pPr>${properties}`;
  });
  // Empty lines at a page's end show nothing, nor does the last page break.
  const looks = (blocks: readonly ManuscriptBlock[]) =>
    blocks.map(({ type, runs }) => type + (runs ?? []).map(run => run.text).join('')).join(' ');
  const expected = looks(readForeignHtmlNow(pages.innerHTML))
    .replace(/(image|Eins)( paragraph)+(?= page| h2|$)/g, '$1')
    .replace(/ page-break$/, '');
  // Here each break stands in the paragraph above, also in an empty one.
  const inLibreOffice = expected.replace('Eins h2', 'Eins page-break h2').replace(' paragraph page-break', ' page-break');
  for (const [version, looked] of [
    [text, expected],
    [fromLibreOffice, inLibreOffice],
  ] as const) {
    const { html, pictures } = await docxToHtml(openNow(packNow(docxEntries(version, page, body.pictures, body.lists))));
    const document = new DOMParser().parseFromString(html, 'text/html');
    expect(looks(await readForeignHtml(document, { pictures }))).toBe(looked);
  }
});

test('a title that was pushed overleaf with the Enter key leaves no empty page in the Word document, one on a title page stays', async () => {
  const lines = '<p><br></p>'.repeat(12);
  const book = parseInert(
    `<p>Ilse Grau</p>${lines}<h1>Wohin?</h1>${lines}<h2>Eins</h2><p>Sie ging.</p>${lines}<h2>Zwei</h2><p>Er blieb.</p>`,
  );
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...book.children].map(node => body.block(node)).join('');
  expect(text.split('<w:pageBreakBefore/>').map(part => part.split('</w:p>').length - 1)).toEqual([28, 2]);
  const { html } = await docxToHtml(openNow(packNow(docxEntries(text, page, noPictures, []))));
  const document = new DOMParser().parseFromString(html, 'text/html');
  const blocks = await readForeignHtml(document);
  expect(blocks.map(({ type }) => type).join(' ')).toMatch(/^(paragraph ){13}h1 (paragraph ){12}h2 paragraph h2 paragraph$/);
});

test.each([
  ['leaves it as it is', '$&', 'paragraph blank-page paragraph'],
  ['takes it away', '', 'paragraph paragraph'],
  ['writes on it', '<w:p><w:pPr>$1</w:pPr>$2<w:r><w:t>Für Paul</w:t></w:r></w:p>', 'paragraph paragraph paragraph'],
])('what follows a blank page of the Word document still begins a page when an editor %s', async (_, instead, expected) => {
  const body = new DocxBody(pictures, { width: 400, height: 600 });
  const book = parseInert('<p>Eins</p><div data-intentional-blank="1"></div><p>Zwei</p>');
  const text = [...book.children].map(node => body.block(node)).join('');
  const edited = text.replace(/<w:p><w:pPr>(<w:pStyle [^>]*><w:pageBreakBefore\/>)<\/w:pPr>((?:(?!<\/w:p>).)*)<\/w:p>/, instead);
  const { html } = await docxToHtml(openNow(packNow(docxEntries(edited, page, noPictures, []))));
  const blocks = await readForeignHtml(new DOMParser().parseFromString(html, 'text/html'));
  expect(blocks.map(({ type }) => type).join(' ')).toBe(expected);
  expect(blocks.at(-1)!.pageBreakBefore).toBe(true);
});

test('no heading stands alone at the foot of a page of the Word document, also with empty lines below it', () => {
  const body = new DocxBody(pictures, { width: 400, height: 600 });
  const book = parseInert('<h1>Eins</h1><p><br></p><p><br></p><p>Zwei</p><p><br></p><p>Drei</p>');
  const text = [...book.children].map(node => body.block(node)).join('');
  expect(text.split('</w:p>').map(paragraph => paragraph.includes('<w:keepNext/>'))).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
});

test('a line that belongs to the text below it stays on its page in the Word document', () => {
  const body = new DocxBody(pictures, { width: 400, height: 600 });
  const divider = '<div class="scene-divider">***</div>';
  const kept = '<p data-tk-keep-next="1">LENE</p><p>Ja.</p><hr data-tk-keep-next="1"><p>Nein.</p><hr>';
  const book = parseInert(`${kept}<p>Ebbe</p>${divider}<p><br></p><p>Flut</p>${divider}<h2>Zwei</h2>`);
  const lines = [...book.children].flatMap(line => body.block(line).split('</w:p>')).filter(line => line.includes('<w:keepNext/>'));
  expect(lines.map(line => line.replace(/<[^>]+>/g, ''))).toEqual(['LENE', '', '***', '', 'Zwei']);
});

test('titles of a book in large print are larger than its text in the Word document', () => {
  const titleSize = (points: number) => {
    const body = new DocxBody(new Map(), { width: 400, height: 600 });
    const book = parseInert(`<h2>Eins</h2><p><span style="font-size:${points}pt">Der Ball ist rot.</span></p>`);
    const entries = docxEntries([...book.children].map(node => body.block(node)).join(''), page, noPictures, []);
    const styles = String(entries.find(({ name }) => name === 'word/styles.xml')!.content);
    return Number(/"heading 2".*?<w:sz w:val="(\d+)"/.exec(styles)![1]) / 2;
  };
  expect([titleSize(11), titleSize(12), titleSize(18)]).toEqual([15, 15, 22.5]);
});

test('chapter titles are centred in the Word document as on the sheet and in print, whether or not they say so themselves', () => {
  const styles = String(docxEntries('', page, noPictures, []).find(({ name }) => name === 'word/styles.xml')!.content);
  const centred = styles.split('</w:style>').filter(style => style.includes('<w:jc w:val="center"/>'));
  expect(centred.map(style => /<w:name w:val="([^"]*)"/.exec(style)![1])).toEqual(
    expect.arrayContaining(['heading 1', 'heading 2', 'heading 3', 'Title', 'Subtitle']),
  );
});

test('title pages come back from the Word document as title pages, and the text behind them as text', async () => {
  const line = (gap: number, size: number, text: string) =>
    `<p data-tk-frontmatter-gap-mm="${gap}" style="text-align:center"><span style="font-size:${size}pt">${text}</span></p>`;
  const start = `${line(25, 24, 'Ebbe')}${line(2, 9, 'Ilse')}${line(17, 14, 'Selbstverlag')}<div data-manual-page-break="1"><br></div>`;
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...parseInert(`${start}<p>Vorab</p>`).children].map(node => body.block(node)).join('');
  const { html } = await docxToHtml(openNow(packNow(docxEntries(text, page, noPictures, []))));
  const document = new DOMParser().parseFromString(html, 'text/html');
  const read = (await readForeignHtml(document)).map(({ frontMatterGapMm, align, runs }) => [
    frontMatterGapMm,
    align,
    runs?.[0]?.marks.style,
  ]);
  expect(read).toEqual([
    [25, 'center', 'font-size:24pt'],
    [2, 'center', 'font-size:9pt'],
    [17, 'center', 'font-size:14pt'],
    [undefined, undefined, undefined],
    [undefined, undefined, undefined],
  ]);
});

test('a quotation comes back from the Word document with its emphasis', async () => {
  const quotation = parseInert(
    '<blockquote><p>Lieber <em>Karl</em>!</p><p style="text-align:right"><em>Anna</em></p></blockquote><p>Ende</p>',
  );
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const entries = docxEntries([...quotation.children].map(node => body.block(node)).join(''), page, noPictures, []);
  expect((await docxToHtml(openNow(packNow(entries)))).html).toBe(
    '<blockquote><p>Lieber <em>Karl</em>!</p><p style="text-align:right">Anna</p></blockquote><p>Ende</p>',
  );
});

test('links come back from the Word document with their addresses', async () => {
  const links =
    '<p><a href="https://a.example/?a=1&amp;b=%C3%A4">Eins, <strong>zwei</strong></a><a href="mailto:ilse@a.example">drei</a> vier</p>' +
    '<ul><li><p><a href="http://b.example/">fünf</a></p></li></ul>';
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...parseInert(links).children].map(node => body.block(node)).join('');
  const { html } = await docxToHtml(openNow(packNow(docxEntries(text, page, noPictures, []))));
  const document = new DOMParser().parseFromString(html, 'text/html');
  expect(document.body.innerHTML).toBe(links);
});

test('the line above the notes comes back from the Word document as a line, with what an editor has written on it', async () => {
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...parseInert('<p>Amen.</p><hr><p>Vgl. Mt 21.</p>').children].map(node => body.block(node)).join('');
  for (const written of ['', 'Noten']) {
    const inLibreOffice = text.replace('"TintenkateLinie"/>', '$&<w:pBdr><w:bottom w:val="single"/></w:pBdr>');
    const edited = inLibreOffice.replace(/(?<="TintenkateLinie"\/>.*?<w:t [^>]*>)/, written);
    const { html } = await docxToHtml(openNow(packNow(docxEntries(edited, page, noPictures, []))));
    const blocks = await readForeignHtml(new DOMParser().parseFromString(html, 'text/html'));
    const lines = blocks.map(({ type, runs = [] }) => (type === 'paragraph' ? runs.map(({ text }) => text).join('') : type));
    expect(lines).toEqual(['Amen.', 'divider', ...(written ? [written] : []), 'Vgl. Mt 21.']);
  }
});

test('notes that an editor adds in Word count on from those of the book, in the same list', async () => {
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const notes = '<hr><ol><li>Mt 21.</li><li>Lk 2.</li><li>Ebd.</li></ol>';
  const book = parseInert(`<p>Ja.<sup>[1]</sup> Amen.<sup>[2]</sup> Getippt.[3]</p>${notes}`);
  const text = [...book.children].map(node => body.block(node)).join('');
  const space = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
  const note = (id: number) => `<w:footnote w:id="${id}"><w:p><w:r><w:t> Neu ${id}.</w:t></w:r></w:p></w:footnote>`;
  const mark = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`;
  const edited = text.replace(/(?=<w:r>(?:(?!<w:r>).)*\[2\])/, mark(1)).replace('</w:p>', `${mark(2)}</w:p>`);
  const entries = docxEntries(edited, page, noPictures, body.lists);
  entries.push({ name: 'word/footnotes.xml', content: `<w:footnotes ${space}>${note(1)}${note(2)}</w:footnotes>` });
  const document = new DOMParser().parseFromString((await docxToHtml(openNow(packNow(entries)))).html, 'text/html');
  const read = parseInert(renderBlocks(await readForeignHtml(document)));
  joinLists(read);
  expect(read.textContent).toBe('Ja.[1] Amen.[4][2] Getippt.[3][5]Mt 21.Lk 2.Ebd.Neu 1.Neu 2.');
  expect(read.querySelectorAll('hr, ol')).toHaveLength(2);
});

test('text boxes come back from the Word document with their frames', async () => {
  const boxes = '<p data-tk-textbox="1">Achtung!</p><p style="text-align: center;" data-tk-textbox="1">Sechs Wochen</p><p>Danach.</p>';
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...parseInert(boxes).children].map(node => body.block(node)).join('');
  const read = parseInert((await docxToHtml(openNow(packNow(docxEntries(text, page, noPictures, []))))).html);
  expect([...read.children].map(({ outerHTML }) => outerHTML.includes('data-tk-textbox="1"'))).toEqual([true, true, false]);
  expect(read.textContent).toBe('Achtung!Sechs WochenDanach.');
});

test('title and subtitle of an imported book come back from the Word document as such', async () => {
  const centred = 'data-tk-title-line="1" style="text-align:center"';
  const title = `<p>Lena Voss</p><h1 ${centred}>Sommer</h1><h2 ${centred}>1990</h2><h1>Ankunft</h1>`;
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...parseInert(title).children].map(node => body.block(node)).join('');
  const read = parseInert((await docxToHtml(openNow(packNow(docxEntries(text, page, noPictures, []))))).html);
  expect(read.innerHTML).toBe(title);
});

test.each([
  ['nobody has changed anything', /$^/, '', '[„R]egen fiel.'],
  ['an editor has chosen one look for all', /(<w:rStyle [^>]*>).*?(?=<\/w:rPr>)/, '$1', '[„R]egen fiel.'],
  ['an editor writes another word before it', /„R(.*?)egen/, '„Der R$1egen', '[„D]er Regen fiel.'],
  ['an editor joins it to the text above', /(?=<w:r>)/, '<w:r><w:t>Ende. </w:t></w:r>', 'Ende. „Regen fiel.'],
])('a chapter’s initial comes back from the Word document, and a bold letter as a bold letter: %s', async (_, part, instead, expected) => {
  const chapter = parseInert('<p><span class="drop-cap">„R</span>egen fiel.</p><p><strong>S</strong>ie ging.</p>');
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = [...chapter.children].map(node => body.block(node)).join('');
  const entries = docxEntries(text, page, noPictures, []).map(({ name, content }) => ({
    name,
    content: String(content).replace(part, instead),
  }));
  const { html } = await docxToHtml(openNow(packNow(entries)));
  const blocks = await readForeignHtml(new DOMParser().parseFromString(html, 'text/html'));
  const signed = blocks.map(({ runs }) => runs?.map(({ text, marks }) => (marks.dropCap ? `[${text}]` : marks.bold ? `*${text}*` : text)));
  expect(signed.map(runs => runs?.join(''))).toEqual([expected, '*S*ie ging.']);
});

test('marked text is marked in the Word document and when that is opened again; a white or see-through ground marks nothing', async () => {
  const set = (ground: string, text: string) => `<span style="background-color:${ground}">${text}</span>`;
  const grounds = [
    '#fff3a0',
    'rgb(182, 212, 245)',
    // Only in the Word document: its letters come back without their light colour.
    '#1e1e1e',
    '#ffffff',
    'rgb(255, 255, 255)',
    'transparent',
    'rgba(0, 0, 0, 0.05)',
    'rgb(0 0 0 / 5%)',
  ];
  const line = parseInert(`<p>${grounds.map(ground => set(ground, 'a')).join('b')}${set('#fff3a0', `c${set('#fff', 'd')}`)}</p>`)
    .firstChild!;
  const text = new DocxBody(new Map(), { width: 400, height: 600 }).block(line);
  const entries = docxEntries(text, page, noPictures, []);
  const marked = async (files: typeof entries) => (await docxToHtml(openNow(packNow(files)))).html.match(/<span.*?<\/span>/g);
  expect(await marked(entries)).toEqual([
    '<span style="background-color:#FFF3A0">a</span>',
    '<span style="background-color:#B6D4F5">a</span>',
    '<span style="background-color:#FFF3A0">c</span>',
  ]);
  // In other documents it is mostly the ground of a web page.
  const foreign = entries.map(({ name, content }) => ({ name, content: String(content).replace('Tintenkate Initiale', 'Betont') }));
  expect(await marked(foreign)).toBeNull();
});

test('text in the studio’s own font has that of the Word document, which every computer knows', () => {
  const body = new DocxBody(new Map(), { width: 400, height: 600 });
  const text = parseInert('<p><span style="font-family:&quot;Tintenkate&quot;">a</span><span style="font-family:Arial">b</span></p>');
  expect(body.block(text.firstChild!).match(/w:ascii="\w+"/g)).toEqual(['w:ascii="Arial"']);
});

test('pictures keep their proportions, and each numbered list counts for itself', () => {
  const entries = openNow(writeDocx());
  const document = strFromU8(entries['word/document.xml']!);
  const sizes = [...document.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)].map(([, width, height]) => [
    Number(width) / 9525,
    Number(height) / 9525,
  ]);
  const ratio = png.readUInt32BE(20) / png.readUInt32BE(16);
  expect(sizes).toHaveLength(2);
  expect(sizes[1]![0]).toBe(200);
  for (const [width, height] of sizes) expect(Math.abs(height! - width! * ratio)).toBeLessThanOrEqual(1);
  expect(strFromU8(entries['word/numbering.xml']!).match(/startOverride w:val="\d"/g)).toEqual([
    'startOverride w:val="1"',
    'startOverride w:val="1"',
    'startOverride w:val="4"',
  ]);
  // The heading's style says how it looks, so that an editor can change all at once.
  expect(document).toMatch(/<w:pStyle w:val="Heading1"\/>(?:(?!<\/w:p>).)*<w:r><w:t/);
  expect(document).toContain('<w:pgSz w:w="8391" w:h="11906"/><w:pgMar w:top="1020" w:right="907" w:bottom="1020" w:left="1020"');
  expect(document).toContain('<w:spacing w:line="360" w:lineRule="auto"/><w:ind w:firstLine="283"/><w:jc w:val="center"/>');
  expect(document).toContain('<w:color w:val="AABBCC"/><w:sz w:val="144"/>');
});
