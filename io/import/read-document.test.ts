// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { strFromU8, strToU8 } from 'fflate';
import { expect, test } from 'vitest';
import { type ManuscriptBlock, toLongText } from '../../core/model/published';
import { openNow, packNow } from '../archive-now';
import { binaryText } from '../bytes';
import { toNormseiten } from '../export/normseiten';
import { takeTexts } from '../export/source';
import { docxToHtml } from '../readers/docx';
import { kindOfFile, titleOfFile } from '../readers/file-kind';
import { readForeignHtml, withoutLayout } from '../readers/foreign-html';
import { markTitlePage } from '../readers/looks';
import { odtToHtml } from '../readers/odt';
import { remarksOn } from '../readers/remarks';
import { rtfToHtml } from '../readers/rtf';
import { decodeHtml, decodeText, paragraphsOf } from '../readers/text';

const file = (extension: string, name = 'moewen') => new Uint8Array(readFileSync(`tests/fixtures/documents/${name}.${extension}`));
const inert = (html: string) => new DOMParser().parseFromString(html, 'text/html');

const read = {
  async docx(bytes = file('docx')) {
    const { html, pictures } = await docxToHtml(openNow(bytes));
    const document = inert(html);
    return readForeignHtml(document, { pictures });
  },
  async odt(bytes = file('odt')) {
    const { html, pictures } = await odtToHtml(openNow(bytes));
    return readForeignHtml(inert(html), { pictures });
  },
  rtf: async (bytes = file('rtf')) => readForeignHtml(inert(rtfToHtml(binaryText(bytes)))),
  html: async () => readForeignHtml(inert(withoutLayout(decodeHtml(file('html'))))),
};

/** By what the file holds, as the import does it. */
async function readAny(name: string) {
  const bytes = new Uint8Array(readFileSync(`tests/fixtures/documents/${name}`));
  const kind = kindOfFile(name, bytes);
  if (kind === 'docx' || kind === 'odt' || kind === 'rtf') return read[kind](bytes);
  return kind === 'html' ? readForeignHtml(inert(withoutLayout(decodeHtml(bytes)))) : paragraphsOf(decodeText(bytes));
}

const plain = ({ type, listType, align, src, runs, pageBreakBefore }: ManuscriptBlock) =>
  `${type}${listType ? ` ${listType}` : ''}${align ? ` ${align}` : ''}${pageBreakBefore ? ' neue Seite' : ''}: ${src && src.length > 99 ? src.slice(0, 14) : ''}${(
    runs ?? []
  )
    .map(({ text, marks }) => (marks.italic ? `_${text}_` : marks.bold ? `*${text}*` : marks.sup ? `^${text}` : text))
    .join('')}`;

const book = [
  'h1: Möwen über Föhr',
  'paragraph: Sie ging über den Weg und öffnete die _alte Tür_, die nach Öl und *Äpfeln* roch. „Wo warst du?“, fragte Käthe – und schloß das Fenster^[1].',
  'paragraph: Ein  Absatz mit\tTabulator\nund Zeilenumbruch, x^2 und unterstrichen. Ein Wort fehlt.',
  'paragraph center: * * *',
  'paragraph: Nach dem Szenenwechsel kamen die Ost-West-Fahrer mit dem großen Schiffsrumpf, und Überraschungen blieben nicht aus, denn der Hafenmeister zählte jede Kiste zweimal, schrieb jede Zahl in sein schwarzes Heft und vergaß dabei, dass der Wind längst gedreht hatte und die Flut schon an den Pfählen leckte.',
  'paragraph: ',
  'paragraph: Auf der Liste stand:',
  'list-item ol: Brot und Käse',
  'list-item ol: Größere Stiefel',
  'paragraph: Und außerdem:',
  'list-item ul: Seil',
  'list-item ul: zwölf Meter',
  'list-item ul: Laterne',
  'image: data:image/png',
  'h1 neue Seite: Zweites Kapitel',
  'h2: Am Südstrand',
  'paragraph: Neben dem Rahmen steht Fließtext.',
  'paragraph: Text im Rahmen',
  'paragraph: Hochwasser',
  'paragraph: sechs Uhr früh',
  'paragraph: Zuletzt _schlief_ das Dorf.^[2]',
  'divider: ',
  'list-item ol: Im Original heißt es _Luke_.',
  'list-item ol: Föhrer Friesisch.',
];
const withoutFrame = (lines: string[]) => lines.filter(line => line !== 'paragraph: Text im Rahmen');

/** Written by LibreOffice, with a comment and a deletion that is only proposed; neither is text. */
test('a document of another program comes in whole, in its order and once', async () => {
  expect((await read.odt()).map(plain)).toEqual(book);
  // Here the frame stands before its paragraph.
  const rtf = (await read.rtf()).map(plain);
  expect(rtf).toHaveLength(book.length);
  expect(withoutFrame(rtf)).toEqual(withoutFrame(book));
  const docx = (await read.docx()).map(plain);
  expect(docx.splice(docx.indexOf('page-break: '), 2)).toEqual(['page-break: ', 'h1: Zweites Kapitel']);
  expect(docx).toEqual(book.filter(line => !line.includes('Zweites Kapitel')));
});

test.each([
  ['szenen.txt', 'Sie ging hinaus.|Die Tür fiel zu.||Drei Jahre später stand sie wieder dort.|Es regnete.'],
  ['szene-als-linie.odt', 'Sie ging hinaus.|<>|Drei Jahre danach kam er wieder.|Er blieb.|<>|Ende des Tages.||<>|Neuer Tag.|'],
  ['szene-als-linie.docx', 'Sie ging hinaus.|<>|Dann kam der Regen.'],
  [
    'szene-als-abstand.docx',
    '#Kapitel eins|Sie ging hinaus.|Dann kam der Regen.||Drei Jahre später stand er wieder dort.|Sie ging hinaus.',
  ],
  ['falscher-zeichensatz.html', /^Grüße aus Köln\. .Schön., sagte sie, .daß du da bist\..$/],
  ['ein-ansi-zeichen.txt', /^(Grüße aus Köln\. „Schön“, sagte sie, „daß du da bist\.“\|){2}Er kam . und ging\.\|Grüße/],
  ['bild-im-satz.docx', 'Sie ging langsam hinaus und kam nicht wieder.|[Bild]|Dann kam der Regen.'],
  ['bild-im-satz.odt', 'Sie ging langsam hinaus und kam nicht wieder.|[Bild]|Dann kam der Regen.'],
  ['textfeld-ellipse.docx', 'Sie ging hinaus.|Lieber Karl, komm bald.|Dann kam der Regen.'],
  ['altes-openoffice.rtf', 'Sie ging sofort hinaus.'],
  ['ornament-wingdings.odt', /^Sie ging hinaus\.\|[^\ue000-\uf8ff|]{4,8}\|Dann kam der Regen\.$/],
  ['verborgen.odt', 'Sie ging hinaus.|Dann kam der Regen.'],
  ['inhaltsverzeichnis.docx', '#Der Sturm|Sie ging hinaus.'],
  ['zitat.odt', 'Sie las:|>Lieber Karl, komm bald.|Dann ging sie.'],
])('scenes, sentences and signs arrive as the author saw them: %s', async (name, expected) => {
  const signs: Record<string, string> = { 'scene-divider': '<>', image: '[Bild]', blockquote: '>', h1: '#' };
  const lines = (await readAny(name)).map(({ type, runs }) => (signs[type] ?? '') + (runs ?? []).map(({ text }) => text).join(''));
  expect(lines.join('|')).toEqual(typeof expected === 'string' ? expected : expect.stringMatching(expected));
});

test('quotations and initials come back from Word documents that the studio wrote when it had no styles for them', async () => {
  const blocks = await read.docx(file('docx', 'altes-studio'));
  const initials = blocks.flatMap(({ runs }) => runs?.filter(({ marks }) => marks.dropCap).map(({ text }) => text) ?? []);
  expect(initials).toEqual(['E', '„D']);
  expect(blocks.slice(3, 7).map(plain)).toEqual([
    'blockquote: Lieber Karl!',
    'blockquote right: Anna',
    'paragraph: _Alles kursiv hier._',
    'list-item ul: _Kursiv_',
  ]);
});

test('a picture takes as much of the line as in its document, and never more than all of it', async () => {
  const entries = openNow(file('docx'));
  const text = strFromU8(entries['word/document.xml']!);
  const pictures = async (blocks: Promise<ManuscriptBlock[]>) =>
    (await blocks).flatMap(({ type, widthPercent, alt }) => (type === 'image' ? [widthPercent, alt] : []));
  const withText = (xml: string) =>
    read.docx(packNow(Object.entries(entries).map(([name, content]) => ({ name, content: name === 'word/document.xml' ? xml : content }))));
  expect(await pictures(read.odt())).toEqual([18, 'Leuchtturm']);
  expect(await pictures(read.docx())).toEqual([18, '']);
  expect(await pictures(withText(text.replace('cx="1080135"', 'cx="9000000"')))).toEqual([100, '']);
  // As Word keeps it since before 2007.
  const old =
    '<w:pict><v:shape xmlns:v="urn:schemas-microsoft-com:vml" style="width:90pt;height:45pt"><v:imagedata r:id="$1" o:title="Boot" xmlns:o="urn:schemas-microsoft-com:office:office"/></v:shape></w:pict>';
  expect(
    await pictures(withText(text.replace(/<w:drawing>(?:(?!<\/w:drawing>)[\s\S])*?r:embed="(\w+)"[\s\S]*?<\/w:drawing>/, old))),
  ).toEqual([19, 'Boot']);
  // As high as its page.
  expect(await pictures(withText(text.replace(/(cx="1080135" cy=)"\d+"/, '$1"9000000"')))).toEqual([100, '']);
});

test.each(['zentraldokument', 'eingebetteter-teil'])('a Word document says that parts of it lie elsewhere: %s', async name => {
  expect((await docxToHtml(openNow(file('docx', name)))).remarks).toEqual([expect.stringContaining('Teile des Dokuments')]);
});

test('the author is told what a document held that a book has not, its tables too', async () => {
  const all = [/^Tabellen /, /^Die Kommentare /, /^Nachverfolgte Änderungen /].map(text => expect.stringMatching(text));
  expect((await docxToHtml(openNow(file('docx')))).remarks).toEqual(all);
  expect((await odtToHtml(openNow(file('odt')))).remarks).toEqual(all);
  expect(remarksOn('rtf', binaryText(file('rtf')))).toEqual(all);
  expect((await docxToHtml(openNow(file('docx', 'nummern')))).remarks).toEqual([]);
});

test('what lies at the foot of neighbours or above many paragraphs ends no scene, and a chapter may be one by itself', async () => {
  const paragraph = (properties: string, text: string) => `<w:p><w:pPr>${properties}</w:pPr>${run(text)}</w:p>`;
  const line = '<w:pBdr><w:bottom w:val="single"/></w:pBdr>';
  const wide = '<w:spacing w:before="480"/>';
  const html = async (...paragraphs: string[]) => wordHtml(paragraphs.join(''));
  expect(await html(paragraph(line, 'a'), paragraph(line, 'b'), paragraph('', 'c'))).toBe(
    '<p>a</p><p>b</p><div class="scene-divider">* * *</div><p>c</p>',
  );
  expect(await html(paragraph('', 'a'), ...['b', 'c'].map(text => paragraph(wide, text)))).toBe('<p>a</p><p>b</p><p>c</p>');
  expect(await html(paragraph('<w:outlineLvl w:val="0"/>', 'Eins'), paragraph('', 'a'))).toBe('<h1>Eins</h1><p>a</p>');
  const rtf = String.raw`{\rtf1{\fonttbl{\f0 Times;}{\f3\fcharset2 Wingdings;}}\pard\brdrb\brdrs a\par b\par\pard c{\f3\'a7}\par\pard\sb600 d\par\pard e\par}`;
  expect(rtfToHtml(rtf)).toBe('<p>a</p><p>b</p><div class="scene-divider">* * *</div><p>c▪</p><p></p><p>d</p><p>e</p>');
});

test.each(['odt', 'docx', 'rtf'] as const)(
  'chapter numbers, cross-references, initials and italics by style come along: %s',
  async kind => {
    const lines = (await read[kind](file(kind, 'nummern'))).map(plain).filter(line => line !== 'page-break: ');
    expect(lines.map(line => line.replace(' neue Seite', ''))).toEqual([
      'h1: Prolog',
      'paragraph: Siehe Der Sturm.',
      'h1: Kapitel 3 Der Sturm',
      'paragraph: Es war Nacht.',
      'h2: 3.I) Ebbe',
      'h2: 3.II) Flut',
      'paragraph: _Liebe Käthe!_',
      'h1: Kapitel 4',
      'h2: 4.I) Morgen',
      'paragraph: Ende.',
    ]);
    // LibreOffice leaves the page break of a style out of RTF.
    expect(lines).toContain(kind === 'rtf' ? 'paragraph neue Seite: Ende.' : 'h1 neue Seite: Kapitel 4');
  },
);

test('headings that are counted in lists, or as Word writes them into RTF, keep their numbers', async () => {
  const list = (title: string, goesOn: boolean) =>
    `<text:list text:style-name="L" text:continue-numbering="${goesOn}"><text:list-item><text:h>${title}</text:h></text:list-item></text:list>`;
  const content = `<office:document xmlns:office="o" xmlns:text="t" xmlns:style="s">
    <text:list-style style:name="L"><text:list-level-style-number text:level="1" style:num-format="A" style:num-suffix=" &lt;"/></text:list-style>
    <office:text>${list('Eins', false)}${list('', true)}${list('Neu', false)}<text:h><text:number>7.</text:number>Sieben</text:h></office:text></office:document>`;
  expect((await odtToHtml({ 'content.xml': strToU8(content) })).html).toBe(
    '<h1>A &lt; Eins</h1><h1>B &lt;</h1><h1>A &lt; Neu</h1><h1>7. Sieben</h1>',
  );
  expect(
    rtfToHtml(String.raw`{\rtf1{\listtext Kapitel 1\tab}\pard\outlinelevel0 Eins\par{\listtext 1.\tab}\pard\ls2 a\par\pard b\par}`),
  ).toBe('<h1>Kapitel 1 Eins</h1><ol><li data-tk-label="1."><p>a</p></ol><p>b</p>');
});

/** As a text file has it, with the numbers of its lists. */
async function numbered(blocks: readonly ManuscriptBlock[]): Promise<string[]> {
  Object.assign(window, { saveLocal: async () => true, ManuscriptCore: { toLongText: () => toLongText(blocks) } });
  return (await takeTexts()).text.split('\n\n');
}

test.each(['odt', 'docx', 'rtf'] as const)('the items of lists keep the numbers and letters that the text refers to: %s', async kind => {
  expect(await numbered(await read[kind](file(kind, 'listen')))).toEqual([
    '1. Nis',
    'Er blieb auf dem Hof.',
    '1. Pate',
    'Er starb früh.',
    ...['2. Anna', 'a) Hans', 'b) Elsabe', '3. Peter'],
    'Er ging nach Iowa.',
    'a) Metta',
    ...['2. Patin', '', '1. Neu', '', '1. Noch einmal', '7. Sieben'],
    ...['I. Hans', '1. Sohn', 'II. Momme', '§ 1 Der Hof', '1.1 Er bleibt.'],
  ]);
});

test('a list in a text box is counted once, and a line without a number between two items belongs to the upper one', async () => {
  const level = (depth: number, format: string, label: string) =>
    `<w:lvl w:ilvl="${depth}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${label}"/></w:lvl>`;
  const numbering = `<w:abstractNum w:abstractNumId="0">${level(0, 'decimal', '%1.')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>
    <w:abstractNum w:abstractNumId="1">${level(0, 'none', '')}</w:abstractNum><w:num w:numId="2"><w:abstractNumId w:val="1"/></w:num>`;
  const item = (text: string, list = 1, more = '') =>
    `<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="${list}"/></w:numPr></w:pPr>${run(text)}${more}</w:p>`;
  const box = `<w:r><mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006">${['Choice', 'Fallback']
    .map(
      name =>
        `<mc:${name}><w:pict><v:textbox xmlns:v="urn:schemas-microsoft-com:vml"><w:txbxContent>${item('im Kasten')}</w:txbxContent></v:textbox></w:pict></mc:${name}>`,
    )
    .join('')}</mc:AlternateContent></w:r>`;
  const body = item('eins') + item('ohne', 2) + item('zwei', 1, box) + item('vier');
  const blocks = await read.docx(wordFile(body, '', numbering));
  expect(await numbered(blocks)).toEqual(['1. eins', 'ohne', '2. zwei', '3. im Kasten', '4. vier']);
});

test('the numbers below each bullet of a list begin with 1', async () => {
  const item = (name: string) =>
    `<t:list-item><t:p>${name}</t:p><t:list><t:list-item><t:p>a</t:p></t:list-item><t:list-item><t:p>b</t:p></t:list-item></t:list></t:list-item>`;
  const content = `<office:document xmlns:office="o" xmlns:t="t" xmlns:s="s">
    <t:list-style s:name="L"><t:list-level-style-bullet t:level="1"/><t:list-level-style-number t:level="2" s:num-format="1" s:num-suffix="."/></t:list-style>
    <office:text><t:list t:style-name="L">${item('Nis')}${item('Anna')}</t:list></office:text></office:document>`;
  const { html } = await odtToHtml({ 'content.xml': strToU8(content) });
  const blocks = await readForeignHtml(inert(html));
  expect(await numbered(blocks)).toEqual(['• Nis', '    1. a', '    2. b', '• Anna', '    1. a', '    2. b']);
});

test('a note that begins with a list has its number, and a bullet that is a letter in a font of ornaments is none', async () => {
  const rtf = String.raw`{\rtf1 a{\footnote{\listtext a)\tab}\pard x\par}b{\footnote y}\par{\listtext J\tab}\pard c\par}`;
  const blocks = await readForeignHtml(inert(rtfToHtml(rtf)));
  expect(await numbered(blocks)).toEqual(['a[1]b[2]', '• c', '', '1. a) x', '2. y']);
});

test('a web page keeps every word, though not the blanks between its lines', async () => {
  const words = (lines: string[]) => lines.join(' ').match(/[\p{L}\d]+/gu);
  const texts = (await read.html()).filter(block => block.runs).map(plain);
  // This program writes the proposed deletion as text, and a text frame as a picture.
  const expected = withoutFrame(book)
    .filter(line => !line.startsWith('image'))
    .join(' ')
    .replace('Ein Wort', 'Ein gestrichenes Wort');
  expect(words(texts)?.filter(word => !/^(paragraph|divider|list|item|ol|ul|\d)$/.test(word))).toEqual(
    words([expected])?.filter(word => !/^(paragraph|divider|list|item|ol|ul|\d)$/.test(word)),
  );
});

test('no word is lost or fused in the corners of an OpenDocument text', async () => {
  const box = (text: string) => `<draw:frame><draw:text-box><text:p>${text}</text:p></draw:text-box></draw:frame>`;
  const content = `<office:document-content xmlns:office="o" xmlns:text="t" xmlns:draw="d" xmlns:style="s">
    <style:style style:name="S" style:family="text"><style:text-properties style:font-name="Symbol"/></style:style><office:body><office:text>
    <text:section><text:p>A${box('B')}<draw:custom-shape><text:p>C</text:p></draw:custom-shape><text:note><text:note-body><text:p>N${box('M')}</text:p></text:note-body></text:note>D${box('E')}</text:p></text:section>
    <text:list><text:list-item><text:h text:outline-level="5">F</text:h></text:list-item></text:list>
    <text:p><text:ruby><text:ruby-base>G</text:ruby-base></text:ruby><text:page-number>7</text:page-number></text:p>
    <text:p>H<text:span text:style-name="S">\uf03c\uf026</text:span>I</text:p>
    <text:list><text:list-item><text:p text:style-name="Quote">J</text:p><text:p text:style-name="Quote">K</text:p></text:list-item></text:list></office:text></office:body></office:document-content>`;
  expect((await odtToHtml({ 'content.xml': strToU8(content) })).html).toBe(
    '<p>A<sup><a href="#footnote-1">[1]</a></sup>D</p><p>B</p><p>C</p><p>E</p><h5>F</h5><p>G7</p><p>H&lt;&amp;I</p><ul><li><p>J</p><blockquote><p>K</p></blockquote></li></ul><ol><li id="footnote-1"><p>N</p><p>M</p></li></ol>',
  );
  const manifest = strToU8('<manifest:encryption-data/>');
  await expect(odtToHtml({ 'content.xml': strToU8('x'), 'META-INF/manifest.xml': manifest })).rejects.toThrow('Passwort');
});

const run = (text: string, properties = '') => `<w:r>${properties && `<w:rPr>${properties}</w:rPr>`}<w:t>${text}</w:t></w:r>`;

function wordFile(body: string, styles = '', numbering = '') {
  const package_ = 'http://schemas.openxmlformats.org/package/2006';
  const relation = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument';
  const spaces = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:m="m"';
  return packNow([
    { name: '[Content_Types].xml', content: `<Types xmlns="${package_}/content-types"/>` },
    {
      name: '_rels/.rels',
      content: `<Relationships xmlns="${package_}/relationships"><Relationship Id="r" Type="${relation}" Target="word/document.xml"/></Relationships>`,
    },
    { name: 'word/styles.xml', content: `<w:styles ${spaces}>${styles}</w:styles>` },
    { name: 'word/numbering.xml', content: `<w:numbering ${spaces}>${numbering}</w:numbering>` },
    { name: 'word/document.xml', content: `<w:document ${spaces}><w:body>${body}</w:body></w:document>` },
  ]);
}

const wordHtml = async (...parts: Parameters<typeof wordFile>) => (await docxToHtml(openNow(wordFile(...parts)))).html;

test('no word is lost in the corners of a Word document', async () => {
  const body = [
    `<w:p><w:fldSimple w:instr="AUTHOR">${run('Feld')}</w:fldSimple><w:r><w:t>a</w:t><w:cr/><w:t>b</w:t><w:ptab w:alignment="left"/><w:t>c</w:t></w:r></w:p>`,
    `<w:p><w:r><w:ruby><w:rt>${run('oben')}</w:rt><w:rubyBase>${run('unten')}</w:rubyBase></w:ruby></w:r><w:bdo w:val="ltr">${run(' quer')}</w:bdo></w:p>`,
    '<w:p><m:oMath><m:sSup><m:e><m:r><m:rPr/><m:t>x</m:t></m:r></m:e><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSup><m:r><m:t>=1</m:t></m:r></m:oMath></w:p>',
    `<w:p><w:pPr><w:jc w:val="right"/></w:pPr>${run('rechts')}</w:p>`,
    `<w:p>${run('a')}${run('\uf03c\uf026', '<w:rFonts w:ascii="Symbol" w:hAnsi="Symbol"/>')}${run('b')}</w:p>`,
  ];
  expect(await wordHtml(body.join(''))).toBe(
    '<p>Felda<br>b\tc</p><p>unten quer</p><p>x<sup>2</sup>=1</p><p style="text-align:right">rechts</p><p>a&lt;&amp;b</p>',
  );
});

const drawingMl = 'http://schemas.openxmlformats.org/drawingml/2006';
const office = 'http://schemas.openxmlformats.org/officeDocument/2006';
const field = (code: string, text: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>${code}</w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r>${text}<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
const cell = (text: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr><w:p>${run(text)}</w:p></w:tc>`;
const row = (cells: string, properties = '') => `<w:tr><w:trPr>${properties}</w:trPr>${cells}</w:tr>`;

test.each([
  [
    'fields show their text, and links in them lead somewhere',
    `<w:p>${field('REF _a', run('Kapitel 3'))}${field(' HYPERLINK "https://a.example/" ', run('Seite'))}${run('.')}</w:p>`,
    '<p>Kapitel 3<a href="https://a.example/">Seite</a>.</p>',
  ],
  [
    'changes are accepted, in tables too',
    `<w:p><w:ins>${run('neu')}</w:ins><w:del><w:r><w:delText>alt</w:delText></w:r></w:del></w:p><w:tbl>${row(cell('weg'), '<w:del/>')}${row(cell('da'))}</w:tbl>`,
    '<p>neu</p><table><tr><td><p>da</p></td></tr></table>',
  ],
  [
    'joined cells are one',
    `<w:tbl>${row(cell('a', '<w:vMerge w:val="restart"/>') + cell('b'))}${row(cell('', '<w:vMerge/>') + cell('c'))}</w:tbl>`,
    '<table><tr><td rowspan="2"><p>a</p></td><td><p>b</p></td></tr><tr><td><p>c</p></td></tr></table>',
  ],
  [
    'the text around a picture that is missing',
    `<w:p><w:r><w:drawing><wp:inline xmlns:wp="${drawingMl}/wordprocessingDrawing"><a:blip xmlns:a="${drawingMl}/main" r:embed="r9" xmlns:r="${office}/relationships"/></wp:inline></w:drawing></w:r>${run('a')}</w:p>`,
    '<p>a</p>',
  ],
])('a Word document comes in as its author saw it: %s', async (_, body, expected) => {
  expect(await wordHtml(body)).toBe(expected);
});

test('a letter that was set in by hand on both sides is a quotation, but not the text of a narrow document', async () => {
  const letter = ['Lieber _Karl_', '_Komm bald._'];
  const emphasis = (line: string, start: string, end: string) => line.replace(/_(.*)_/, `${start}$1${end}`);
  const word = (line: string) =>
    `<w:p><w:pPr><w:ind w:left="567" w:right="567"/></w:pPr>${line.split(/(?=_)/).map(part => run(part.replaceAll('_', ''), part.startsWith('_') ? '<w:i/>' : ''))}</w:p>`;
  const odt = (line: string) => `<text:p text:style-name="L">${emphasis(line, '<text:span text:style-name="I">', '</text:span>')}</text:p>`;
  const odtStyles = `<style:style style:family="paragraph" style:name="L"><style:paragraph-properties fo:margin-left="1cm" fo:margin-right="1cm"/></style:style>
    <style:style style:family="text" style:name="I"><style:text-properties fo:font-style="italic"/></style:style>`;
  const rtf = (line: string) => `\\pard\\li567\\ri567 ${emphasis(line, '{\\i ', '}')}\\par`;
  const files: ((lines: number) => Promise<ManuscriptBlock[]>)[] = [
    lines => read.docx(wordFile(`<w:p>${run('Sie ging.')}</w:p>`.repeat(lines) + letter.map(word).join(''))),
    async lines => {
      const text = '<text:p>Sie ging.</text:p>'.repeat(lines) + letter.map(odt).join('');
      const content = `<office:document xmlns:office="o" xmlns:text="t" xmlns:style="s" xmlns:fo="f">${odtStyles}<office:text>${text}</office:text></office:document>`;
      return readForeignHtml(inert((await odtToHtml({ 'content.xml': strToU8(content) })).html));
    },
    lines => readForeignHtml(inert(rtfToHtml(`{\\rtf1 ${'Sie ging.\\par '.repeat(lines)}${letter.map(rtf).join('')}}`))),
  ];
  for (const file of files) {
    expect((await file(9)).slice(9).map(plain)).toEqual(['blockquote: Lieber _Karl_', 'blockquote: Komm bald.']);
    expect((await file(1)).slice(1).map(plain)).toEqual(['paragraph: Lieber _Karl_', 'paragraph: _Komm bald._']);
  }
});

test('notes that an editor adds count on from those of the book, in RTF files too', async () => {
  const rtf = String.raw`{\rtf1 Ja.{\super [1]}{\footnote Neu.\par}\par}`;
  expect((await readForeignHtml(inert(rtfToHtml(rtf)))).map(plain)).toEqual(['paragraph: Ja.^[1][2]', 'divider: ', 'list-item ol: Neu.']);
});

test('what an author’s own styles in Word mean comes along', async () => {
  const style = (id: string, properties: string, name = id) =>
    `<w:style w:styleId="${id}"><w:name w:val="${name}"/>${properties}</w:style>`;
  const styles = [
    style('Betont', '<w:rPr><w:i/></w:rPr>'),
    style('Brief', '<w:pPr><w:jc w:val="right"/></w:pPr><w:rPr><w:i/></w:rPr>'),
    style('Brieftext', '<w:basedOn w:val="Brief"/>'),
    style('Kapitelanfang', '<w:pPr><w:outlineLvl w:val="1"/></w:pPr><w:rPr><w:b/></w:rPr>'),
    style('Scene Heading', '<w:rPr><w:b/></w:rPr>'),
    style('Heading1', '<w:pPr><w:jc w:val="center"/></w:pPr><w:rPr><w:b/></w:rPr>', 'Überschrift 1'),
  ];
  const paragraph = (id: string, text: string) => `<w:p><w:pPr><w:pStyle w:val="${id}"/></w:pPr>${text}</w:p>`;
  const body = [
    paragraph('Kapitelanfang', run('Eins')),
    `<w:p>${run('sehr', '<w:rStyle w:val="Betont"/>')}${run(' gern', '<w:b/><w:rPrChange><w:rPr><w:i/></w:rPr></w:rPrChange>')}${run('geheim', '<w:vanish/>')}</w:p>`,
    paragraph('Brieftext', run('Liebe ') + run('Käthe', '<w:rStyle w:val="Betont"/>') + run('!', '<w:i w:val="0"/>')),
    paragraph('Scene Heading', run('INNEN. KÜCHE')),
    paragraph('Heading1', run('Zwei')),
  ];
  expect(await wordHtml(body.join(''), styles.join(''))).toBe(
    '<h2>Eins</h2><p><em>sehr</em><strong> gern</strong></p><p style="text-align:right"><em>Liebe </em>Käthe!</p><p><strong>INNEN. KÜCHE</strong></p><h1>Zwei</h1>',
  );
});

test('Word’s own ways with initials, page breaks and chapters that count anew', async () => {
  const paragraph = (properties: string, text: string) => `<w:p><w:pPr>${properties}</w:pPr>${run(text)}</w:p>`;
  const heading = (list: number) =>
    paragraph(`<w:pStyle w:val="K"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="${list}"/></w:numPr>`, 'Titel');
  const numbering = `<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="9"/><w:numFmt w:val="upperRoman"/><w:lvlText w:val="%1. Buch"/></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>
    <w:num w:numId="2"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>`;
  const initial = '<w:framePr w:dropCap="drop" w:lines="3"/>';
  const body = [
    ...[1, 1, 2, 2].map(heading),
    paragraph(`<w:pageBreakBefore/>${initial}`, 'E'),
    `<w:bookmarkEnd w:id="0"/><w:p>${run('s war')}<w:r><w:br w:type="column"/></w:r>${run('Nacht.')}</w:p>`,
    `<w:tbl><w:tr><w:tc>${paragraph('<w:rPr><w:del/></w:rPr>', 'Husum')}</w:tc><w:tc><w:p>${run('Kiel')}</w:p></w:tc></w:tr></w:tbl>`,
    paragraph(`<w:pageBreakBefore w:val="0"/>${initial}`, 'Z'),
  ];
  const bytes = wordFile(body.join(''), '<w:style w:type="paragraph" w:styleId="K"><w:name w:val="heading 1"/></w:style>', numbering);
  expect((await read.docx(bytes)).map(plain)).toEqual([
    ...['IX', 'X', 'I', 'II'].map(number => `h1: ${number}. Buch Titel`),
    'paragraph neue Seite: Es war\nNacht.',
    'paragraph: Husum',
    'paragraph: Kiel',
    'paragraph: Z',
  ]);
});

test('each section of a document begins the page that it began there, and the whole text none', async () => {
  const section = (type: string) =>
    `<w:sectPr>${type && `<w:type w:val="${type}"/>`}<w:sectPrChange><w:sectPr/></w:sectPrChange></w:sectPr>`;
  const last = (text: string, type: string) => `<w:p><w:pPr>${section(type)}</w:pPr>${run(text)}</w:p>`;
  const docx = `${last('Titel', '')}<w:p w:x="1"/>${last('Widmung', 'oddPage')}<w:p>${run('Eins')}</w:p>${last('Zwei', '')}<w:p>${run('Drei')}</w:p>${section('continuous')}`;
  const style = (name: string, rest: string) => `<style:style style:family="paragraph" style:name="${name}" ${rest}/>`;
  const odt = `<office:document xmlns:office="o" xmlns:text="t" xmlns:style="s">${style('K', 'style:master-page-name="Kapitel"')}
    ${style('K1', 'style:parent-style-name="K"')}${style('K2', 'style:parent-style-name="K" style:master-page-name=""')}<office:text>
    ${['K.Titel', 'K.', '.Widmung', 'K1.Eins', '.Zwei', 'K2.Drei'].map(line => line.replace(/(.*)\.(.*)/, '<text:p text:style-name="$1">$2</text:p>')).join('')}
    </office:text></office:document>`;
  const rtf = String.raw`{\rtf1\sectd\sbknone Titel\sect\sectd{\footnote a\par}\par Widmung\sect\sbkodd Eins\par Zwei\sect\sectd\sbknone Drei\par}`;
  const read = [await wordHtml(docx), (await odtToHtml({ 'content.xml': strToU8(odt) })).html, rtfToHtml(rtf)];
  const pages = read.map(html => {
    const document = inert(html.replace(/<sup>.*?<\/sup>|<ol>.*/g, ''));
    return [...document.querySelectorAll('p')].map(({ dataset, textContent }) => (dataset.tkPageBreakBefore ? '/' : '') + textContent);
  });
  expect(pages).toEqual(Array(3).fill(['Titel', '/', 'Widmung', '/Eins', 'Zwei', 'Drei']));
});

test.each([
  ['author, title and subtitle', 'Almut Reiß|T:Deich|S:1447–1867|Kiel 1994|# Einleitung|Text', 'Deich|1447–1867'],
  ['in front of a page break', 'Almut Reiß|T:Deich|S:1447–1867|/Für Paul|# Einleitung|Text', 'Deich|1447–1867'],
  ['below a half title', 'Deich|/Almut Reiß|T:Deich|# Einleitung|Text', 'Deich'],
  ['chapters in the style of titles', 'Almut Reiß|T:Ebbe|Text|T:Flut|Text|# Dank|Text', ''],
  ['chapters in that of subtitles', 'Almut Reiß|T:Deich|S:Ebbe|Text|S:Flut|Text|# Dank|Text', ''],
  ['a first chapter with its text', `T:Deich|S:Ebbe|${'Die Flut kam. '.repeat(20)}|# Flut|Text`, ''],
  ['a title and a chapter, so far', 'T:Deich|S:Ebbe|Text', ''],
])('the styles of title and subtitle tell a title page, but not those of chapters: %s', async (_, text, titleLines) => {
  const styles = { 'T:': ['\\s1 ', 'P1'], 'S:': ['\\s2 ', 'Subtitle'], '# ': ['\\s3 ', 'H'], '/': ['\\pagebb ', 'P2'] };
  const lines = text.split('|').map(line => {
    const [sign = '', [inRtf, inOdt] = ['', '']] = Object.entries(styles).find(([sign]) => line.startsWith(sign)) ?? [];
    const words = line.slice(sign.length);
    const tag = inOdt === 'H' ? 'h' : 'p';
    return {
      rtf: `\\pard ${inRtf}${words.replace('ß', "\\'df").replace('–', '\\endash ').replace('ü', "\\'fc")}\\par`,
      odt: `<text:${tag} text:style-name="${inOdt}">${words}</text:${tag}>`,
    };
  });
  const sheet = '{\\stylesheet{\\s1\\qc Title;}{\\s2\\qc Subtitle;}{\\s3\\b heading 1;}}';
  const odt = `<office:document xmlns:office="o" xmlns:text="t" xmlns:style="s" xmlns:fo="f">
    <style:style style:family="paragraph" style:name="P1" style:parent-style-name="Title"/>
    <style:style style:family="paragraph" style:name="P2"><style:paragraph-properties fo:break-before="page"/></style:style>
    <office:text>${lines.map(line => line.odt).join('')}</office:text></office:document>`;
  const files = [
    rtfToHtml(`{\\rtf1\\ansi ${sheet}${lines.map(line => line.rtf).join('\n')}}`),
    (await odtToHtml({ 'content.xml': strToU8(odt) })).html,
  ];
  for (const html of files) {
    const document = inert(html);
    markTitlePage(document);
    expect([...document.querySelectorAll('[data-tk-title-line]')].map(({ textContent }) => textContent).join('|')).toBe(titleLines);
  }
});

test('a scanned book, whose every page is a section, runs on', async () => {
  const pages = [`${sentence(1)} Dann kam der alte`, `Wirt. ${sentence(2)} Er`, `rief nach ihr, und ${sentence(3)}`, sentence(4)];
  const lines = breakAt(65, pages.join(' ').repeat(3)).split('\n');
  const printed = Array.from({ length: lines.length / 3 }, (_, page) => lines.slice(page * 3, page * 3 + 3).join('</w:t><w:br/><w:t>'));
  for (const texts of [pages, printed]) {
    const docx = texts.map(text => `<w:p><w:pPr><w:sectPr></w:sectPr></w:pPr>${run(text)}</w:p>`).join('');
    expect(await wordHtml(docx)).not.toContain('page-break');
  }
  expect(rtfToHtml(`{\\rtf1 ${pages.join('\\sect ').replace(/[–ü]/g, '')}}`)).not.toContain('page-break');
});

test('a section begins a page only with text of its own', async () => {
  const section = '<w:sectPr w:x="1"/>';
  const styles = ['toc 1', 'heading 1'].map(name => `<w:style w:type="paragraph" w:styleId="${name}"><w:name w:val="${name}"/></w:style>`);
  const line = (text: string, properties = '', more = '') => `<w:p w:x="1"><w:pPr>${properties}</w:pPr>${run(text)}${more}</w:p>`;
  const box = `<w:r><w:pict xmlns:v="urn:schemas-microsoft-com:vml"><v:textbox><w:txbxContent>${line('Kasten')}</w:txbxContent></v:textbox></w:pict></w:r>`;
  const poem = Array(6).fill('und niemand kam').join('</w:t><w:br/><w:t>');
  const pages = async (...lines: string[]) =>
    (await wordHtml(lines.join(''), styles.join('')))
      .replace(/<[^>]*page-break[^>]*>/g, '/')
      .replace(/<\/(?:p|h1)>(?!$)/g, ',')
      .replace(/<[^>]*>/g, '');
  expect(await pages(line('a', section), line('Inhalt', '<w:pStyle w:val="toc 1"/>'), line('', section), line('b'))).toBe('a,,/b');
  expect(await pages(line('a', section), line(''), line('b', '<w:pStyle w:val="heading 1"/>'), line('c'))).toBe('a,,b,c');
  const pageBreak = '<w:r><w:br w:type="page"/></w:r>';
  expect(await pages(line('', section), line('a', section, pageBreak), line('', section), line('b'))).toBe(',a/,,b');
  expect(await pages(line('a', section, box), line('b'))).toBe('a,Kasten,/b');
  expect(await pages(line('a'), line('b', `<w:rPr><w:del w:id="1"/></w:rPr>${section}`), line('c'))).toBe('a,bc');
  expect((await pages(line(poem, section), line(poem, section), line(poem))).match(/,\/u/g)).toHaveLength(2);
});

test('a paragraph that was moved away or deleted leaves no empty line, which would end a scene', async () => {
  const moved = (sign: string, text: string) =>
    `<w:p><w:pPr><w:rPr><w:${sign} w:id="1"/></w:rPr></w:pPr><w:${sign} w:id="2">${run(text)}</w:${sign}></w:p>`;
  const docx = [`<w:p>${run('a')}</w:p>`, moved('moveFrom', 'b'), '<w:p/>', `<w:p>${run('c')}</w:p>`, moved('moveTo', 'b')].join('');
  // As Word writes it, and as LibreOffice does.
  for (const file of [docx, docx.replace(/<(w:\w+) w:id="1"\/>/g, '<$1 w:id="1"></$1>')]) {
    expect(await wordHtml(file)).toBe('<p>a</p><p></p><p>c</p><p>b</p>');
  }
  // As LibreOffice writes it, and as Word does.
  expect(
    rtfToHtml(
      String.raw`{\rtf1 a\par\pard{\deleted b{\footnote\pard n}}\par\pard\par c\par{\mvf b\par}d{\deleted\par}e\par{\deleted ***}\par f\par}`,
    ),
  ).toBe('<p>a</p><p></p><p>c</p><p>de</p><p></p><p>f</p>');
});

test('the studio’s initials come back from other formats, too', async () => {
  const odt = `<office:document xmlns:office="o" xmlns:text="t" xmlns:style="s">
    <style:style style:family="text" style:name="T1"><style:text-properties style:font-weight="bold"/></style:style>
    <office:text><text:p><text:span text:style-name="Tintenkate_20_Initiale"><text:span text:style-name="T1">R</text:span></text:span>egen</text:p></office:text></office:document>`;
  const rtf = String.raw`{\rtf1{\stylesheet{\s0 Normal;}{\*\cs15 \additive\snext15 Tintenkate Initiale;}{\*\cs16 Betont;}}\pard{\cs15\b R}{\cs16 egen}\par}`;
  for (const html of [(await odtToHtml({ 'content.xml': strToU8(odt) })).html, rtfToHtml(rtf)]) {
    const [block] = await readForeignHtml(inert(html));
    expect(block!.runs).toEqual([
      { text: 'R', marks: { dropCap: true } },
      { text: 'egen', marks: {} },
    ]);
  }
});

test('chords from a word processor stand above the same words as there', async () => {
  const chords = ['G      C     G', 'Der Mond ist hell'];
  const line = (text: string) => run(text, '<w:rFonts w:ascii="Courier New"/>').replace('<w:t>', '<w:t xml:space="preserve">');
  // By the letters themselves, and by the style of the paragraph.
  const styles = '<w:style w:type="paragraph" w:styleId="L"><w:name w:val="Lied"/><w:rPr><w:rFonts w:ascii="Courier"/></w:rPr></w:style>';
  const styled = chords.map(text => `<w:p><w:pPr><w:pStyle w:val="L"/></w:pPr>${line(text).replace(/<w:rPr>.*?<\/w:rPr>/, '')}</w:p>`);
  const docx = [chords.map(text => `<w:p>${line(text)}</w:p>`).join(''), styled.join('')];
  const odt = `<office:document xmlns:office="o" xmlns:text="t" xmlns:style="s">
    <style:style style:family="paragraph" style:name="L"><style:text-properties style:font-name="Courier New1"/></style:style>
    <office:text><text:p text:style-name="L">G<text:s text:c="6"/>C<text:s text:c="5"/>G</text:p><text:p text:style-name="L">${chords[1]}</text:p><text:p>Text</text:p></office:text></office:document>`;
  const rtf = `{\\rtf1\\deff0{\\fonttbl{\\f0\\fcharset0 Arial;}{\\f1\\fcharset0 Courier New;}}\\pard\\plain\\f1 ${chords.join('\\par ')}\\par\\pard\\plain Text\\par}`;
  const read = [
    ...(await Promise.all(docx.map(body => wordHtml(`${body}<w:p>${run('Text')}</w:p>`, styles)))),
    (await odtToHtml({ 'content.xml': strToU8(odt) })).html,
    rtfToHtml(rtf),
  ];
  for (const html of read) {
    const blocks = await readForeignHtml(inert(html));
    expect(blocks.map(plain)).toEqual([`pre: ${chords.join('\n')}`, 'paragraph: Text']);
    expect(blocks[0]!.runs).toHaveLength(1);
  }
});

test('a Word document that has lost its styles and addresses still gives its text', async () => {
  const xml = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>
    <w:p><w:pPr><w:pStyle w:val="Titel"/></w:pPr><w:r><w:t>A &amp; B</w:t></w:r></w:p>
    <w:p><w:r><w:rPr><w:b w:val="0"/><w:i/></w:rPr><w:t>kursiv</w:t><w:tab/><w:t>ja</w:t></w:r><w:del><w:r><w:delText>weg</w:delText></w:r></w:del>
    </w:p><w:tbl><w:tblPr><w:tblStyle w:val="Raster"/></w:tblPr><w:tr><w:tc><w:p><w:hyperlink r:id="rId1"><w:r><w:t>Seite</w:t></w:r></w:hyperlink></w:p></w:tc></w:tr></w:tbl></w:body></w:document>`;
  const read = (text: string) => docxToHtml({ 'word/document.xml': strToU8(text) });
  expect((await read(xml)).html).toBe(
    '<h1 data-tk-title-line="1">A &amp; B</h1><p><em>kursiv\tja</em></p><table><tr><td><p>Seite</p></td></tr></table>',
  );
  await expect(read('<w:document')).rejects.toThrow('beschädigt');
});

test('a text file has a paragraph in each line when a word processor wrote it', () => {
  const line = 'Der Wind drehte über dem Deich, und niemand öffnete die Tür, weil die Lampe schon lange brannte und es spät war. '.repeat(
    2,
  );
  const texts = (text: string) => paragraphsOf(text).map(({ runs }) => runs?.[0]?.text ?? '');
  const lines = Array.from({ length: 20 }, (_, index) => `${index} ${line}`.trim());
  expect(texts(`Eins\r\n${lines.join('\r\n')}\r\n\r\n\r\nEnde`)).toEqual(['Eins', ...lines, '', 'Ende']);
  const chapter = ['Kapitel', lines[0], '„Ja.“', lines[1]];
  expect(texts(`${chapter.join('\n')}\n\n${chapter.join('\n')}`)).toEqual([...chapter, '', ...chapter]);
  // Between empty lines a line end stays within its paragraph, but for those that a program has made.
  const letter = [lines[0], `${lines[1]}\nDeine Käthe`, lines[2]];
  expect(texts(letter.join('\n\n'))).toEqual(letter);
  expect(texts(lines.map(each => each.replace(/(.{90,}?) /g, '$1\n')).join('\n\n'))).toEqual(lines);
  expect(texts('Vers\nVers\n\nVers')).toEqual(['Vers\nVers', 'Vers']);
  const poems = Array(6).fill(`ich habe die Fenster geöffnet, damit der Regen hereinkommen kann
und die Möbel ertrinken, die Stühle zuerst, danach der alte Schrank
in dem noch die Mäntel hängen, die niemand mehr trägt seit dem Sommer`);
  expect(texts(poems.join('\n\n'))).toEqual(poems);
  const poem = `${poems.slice(0, 4).join('\n')}\nund schwieg`;
  expect(texts(poem)).toEqual([poem]);
  const chapters = ['Erstes Kapitel', 'Kapitel 7: Am Deich', 'Prolog', 'Kapitel 7 hatte sie nie gelesen.'];
  expect(paragraphsOf(chapters.join('\n\n')).map(({ type }) => type)).toEqual(['h1', 'h1', 'h1', 'paragraph']);
});

const sentence = (number: number) =>
  `Am ${number}. Tag drehte der Wind über dem Deich, und niemand öffnete die Tür – nicht einmal für den Postboten, der um zwölf kam.`;
const breakAt = (width: number, text: string) => text.replace(new RegExp(`(.{1,${width}})(?: |$)`, 'g'), '$1\n').trimEnd();

test.each([
  ['a divided word', 'Der Wind drehte über dem Deich, und niemand öffnete mehr die Haus-\ntür.', 'öffnete mehr die Haustür.'],
  [
    'a line that ended a little earlier',
    'Am Abend drehte der Wind über dem Deich, und niemand öffnete ihm die\nTür, nicht einmal dem alten Postboten, der sonst immer um\nzwölf kam.',
    'die Tür, nicht einmal dem alten Postboten, der sonst immer um zwölf kam.',
  ],
  ['a greeting', `Liebe Käthe,\n${breakAt(70, sentence(7))}`, `Liebe Käthe,\n${sentence(7)}`],
  [
    'hexameters',
    `Hab ich den Markt und die Straßen doch nie so einsam gesehen!
Ist doch die Stadt wie gekehrt! wie ausgestorben! Nicht funfzig,
Deucht mir, blieben zurück von allen unsern Bewohnern.`,
  ],
  ['speeches', `– ${sentence(1).slice(0, 60)}.\n– Ja.\n– ${sentence(2).slice(0, 67)}\n– Nein.`],
  ['a quoted mail', breakAt(68, sentence(3)).replace(/^/gm, '> ')],
  ['a table', `| Käthe | ${'x'.repeat(58)} |\n| Luke  | ${'x'.repeat(58)} |`],
])(
  'in a text with lines of a fixed width the sentences are whole, and what has lines of its own keeps them: %s',
  (_, part, read = part) => {
    const sentences = Array.from({ length: 12 }, (_, index) => sentence(index));
    const file = [...sentences.map(text => breakAt(70, text)), part].join('\n\n');
    const texts = paragraphsOf(file).map(({ runs }) => runs![0]!.text);
    expect(texts.slice(0, 12)).toEqual(sentences);
    expect(texts[12]).toContain(read);
  },
);

test('first lines that are set in begin the paragraphs of a text without empty lines', () => {
  const sentences = Array.from({ length: 12 }, (_, index) => `${sentence(index)} Sie schwieg${index % 2 ? '' : ' und ging hinaus'}.`);
  const file = sentences.map(text => breakAt(70, `   ${text}`)).join('\n');
  expect(paragraphsOf(file).map(({ runs }) => runs![0]!.text)).toEqual(sentences);
});

test.each([
  ['divides no words keeps the hyphens at the ends of its lines', ['deutsch-\nenglischen'], 'deutsch-englischen'],
  ['divides them in one letter alone has them whole', ['böhmi-\nschen', 'Kapi-\ntän', 'Wan-\nderer'], 'böhmischen'],
])('a long text file that %s', (_, words, read) => {
  const sentences = Array.from({ length: 1100 }, (_, index) => breakAt(70, sentence(index)));
  const letter = words.map(word => `Der Wind drehte, und niemand öffnete mehr die Tür zu dem alten ${word} Haus.`);
  expect(paragraphsOf([...sentences, ...letter].join('\n\n'))[1100]!.runs![0]!.text).toContain(read);
});

test('standard manuscript pages come back as the text that they were made of', () => {
  const word = 'Donaudampfschifffahrtsgesellschaft';
  const text = [
    'Prolog',
    ...[1, 2, 3, 4].map(sentence),
    `Der Kapitän der alten, treuen ${word}.`,
    'Abends\nspät.',
    `1. ${sentence(1)}`,
    `• ${sentence(2)}`,
    '',
    ...[5, 6, 7, 8, 9].map(sentence),
  ];
  const pages = toNormseiten(text.join('\n\n'), 'Die große Reise');
  expect(pages.pages).toBeGreaterThan(1);
  expect(paragraphsOf(pages.text).map(({ runs }) => runs?.[0]?.text ?? '')).toEqual(text);
});

test('old files keep their umlauts', () => {
  const windows = Uint8Array.from([0x47, 0x72, 0xf6, 0xdf, 0x65]);
  expect(decodeText(windows)).toBe('Größe');
  expect(decodeText(new TextEncoder().encode('\ufeffGröße'))).toBe('Größe');
  expect(decodeText(Uint8Array.from([0xff, 0xfe, 0xf6, 0]))).toBe('ö');
  expect(decodeHtml(Uint8Array.from([...new TextEncoder().encode('<meta charset="iso-8859-2">'), 0xb3]))).toMatch(/ł$/);
  expect(() => decodeText(Uint8Array.from([65, 0, 1, 2]))).toThrow('keinen Text');
  expect(rtfToHtml("{\\rtf1{\\fonttbl{\\f1\\fnil\\fcharset238 Arial;}}{\\f1 \\'b3}\\'fc\\par}")).toBe('<p>łü</p>');
  expect(rtfToHtml("{\\rtf1\\ansicpg1250 Cze\\'9c\\u263\\'e6 {\\*\\unbekannt weg}{\\b fett}\\par}")).toBe(
    '<p>Cześć <strong>fett</strong></p>',
  );
  expect(rtfToHtml('{\\rtf1{\\stylesheet{\\s0 Normal;}{\\s3\\sb240\\b heading 2;}}\\pard\\s3 Eins\\par\\pard\\s0 a\\par}')).toBe(
    '<h2>Eins</h2><p>a</p>',
  );
});

test('an ü that a file has as u and dots is the one that is typed, and so is that of its name', async () => {
  const text = 'Möwen über Łódź';
  const apart = text.normalize('NFD');
  const blocks = [...(await readForeignHtml(inert(`<p>${apart}</p>`))), ...paragraphsOf(apart)];
  expect([...blocks.map(({ runs }) => runs![0]!.text), titleOfFile(`${apart}.docx`)]).toEqual([text, text, text]);
});

test('a novel whose every paragraph names its font does not keep the window waiting for minutes', () => {
  const sentence = 'Der Nebel kam in jenem Herbst, früher als sonst über die Marsch.';
  const paragraphs = `\\f0\\fs24 ${sentence}\\par\n`.repeat(40_000);
  const html = rtfToHtml(`{\\rtf1\\ansi{\\fonttbl\\f0\\froman\\fcharset0 Times-Roman;}\n${paragraphs}}`);
  expect(html === `<p>${sentence}</p>`.repeat(40_000)).toBe(true);
});

test.each([
  ['leer.docx', [], 'leer'],
  ['alt.doc', [0xd0, 0xcf, 0x11, 0xe0, 1, 1], 'alten Word-Format'],
  ['geheim.docx', [0xd0, 0xcf, 0x11, 0xe0, ...new TextEncoder().encode([...'EncryptedPackage'].join('\0')), 0], 'Passwort'],
  ['kaputt.docx', [1, 2, 3], 'beschädigt'],
  ['kaputt.pdf', [1, 2, 3], 'beschädigt'],
  ['archiv.doc', [...new TextEncoder().encode('MIME-Version: 1.0\r\n')], 'kein Word-Dokument'],
  ['alt.doc', [...new TextEncoder().encode('<?xml version="1.0"?>\n<?mso-application progid="Word.Document"?>')], 'kein Word-Dokument'],
  ['bilder.txt', [...new TextEncoder().encode('PK\x03\x04')], 'Archiv'],
])('%s ends in a clear sentence', (name, bytes, sentence) => {
  expect(() => kindOfFile(name, Uint8Array.from(bytes))).toThrow(sentence);
});

test('a file is known by what it holds, and a work by its file', () => {
  const bytes = (text: string) => new TextEncoder().encode(text);
  expect(kindOfFile('Brief.DOC', bytes('{\\rtf1 a}'))).toBe('rtf');
  expect(kindOfFile('Brief.doc', bytes('<html><body>a'))).toBe('html');
  expect(kindOfFile('a.docx', file('odt'))).toBe('odt');
  expect(
    ['LIESMICH', 'Bild 28.12.2026', 'Archiv.zip'].map((name, turn) =>
      kindOfFile(name, bytes(['a', '', 'PK\x03\x04 Roman.docx word/document.xml'][turn]!)),
    ),
  ).toEqual([null, null, null]);
  // As earlier versions have named them.
  const project = bytes(JSON.stringify({ app: 'Die Tintenkate' }, null, 2));
  expect([kindOfFile('Mondblut 28.12.2026', project), kindOfFile('Mein Buch.docx', project)]).toEqual(['project', 'project']);
  expect([kindOfFile('Mein Buch 2.0', file('docx')), kindOfFile('Mein Buch 2.0', file('pdf'))]).toEqual(['docx', 'pdf']);
  expect(['Roman_Teil-1.final.docx', 'Mein Buch 2.0', '.docx', '_.txt'].map(titleOfFile)).toEqual([
    'Roman Teil 1.final',
    'Mein Buch 2.0',
    'Importiertes Werk',
    'Importiertes Werk',
  ]);
});
