// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { unicodeWordCount } from '../count';
import { pageChunks, splitBlockByWords } from '../pages/page-chunks';
import { blocksFromHtmlAsync, blocksFromPages } from '../pages/read-pages';
import { type ManuscriptBlock, runsText } from '../records';
import { blocksFromHtml, blocksFromHtmlSmart } from './read-blocks';
import { renderBlock, renderBlocks } from './write-block';

/** A block without its id, runs as "text[marks]". */
const short = ({ id, runs, ...rest }: ManuscriptBlock) => ({
  ...rest,
  text: runs?.map(({ text, marks }) => text + (Object.keys(marks).length ? JSON.stringify(marks) : '')).join('|'),
});
const read = (html: string) => blocksFromHtml(html).map(short);
const plain = (...all: string[]) => all.map(text => ({ type: 'paragraph', text }));

test.each<[name: string, html: string, blocks: unknown[]]>([
  ['an empty book is one empty paragraph', '  ', plain('')],
  ['a line that holds only a break is empty', '<p><br></p><p></p><p><br><br></p>', plain('', '', '\n\n')],
  ['text without a block around it is kept', 'lose<!-- x --> <b>fett</b>', plain('lose', 'fett')],
  ['wrappers leave their blocks', '<section><div><p>a</p>b</div></section><table><td>c<td>d</table>', plain('a', 'b', 'c', 'd')],
  ['a div of text is a paragraph', '<div>a <em>b</em></div>', plain('a |b{"italic":true}')],
  [
    'labels inside breaks are no text',
    '<div data-manual-page-break="1"><span>┼ Seitenumbruch</span></div><p class="scene-divider" data-manual-page-break> </p>',
    [
      { type: 'page-break', text: '' },
      { type: 'scene-divider', mark: '§', text: '' },
    ],
  ],
  [
    'several paragraphs in a quotation or item stay apart, an image in a paragraph is kept',
    '<blockquote><p>a</p><p style="text-align:center">b</p></blockquote><ul><li>c<ol start="3"><li>d</li></ol></li></ul><p>e<img src="x.png">f</p>',
    [
      { type: 'blockquote', text: 'a' },
      { type: 'blockquote', align: 'center', joins: 1, text: 'b' },
      { type: 'list-item', listType: 'ul', text: 'c' },
      { type: 'list-item', listType: 'ol', within: 'ul li ol=3 li', joins: 2, text: 'd' },
      { type: 'paragraph', text: 'e' },
      expect.objectContaining({ type: 'image', src: 'x.png' }),
      { type: 'paragraph', text: 'f' },
    ],
  ],
  ['a heading made of several lines is one heading', '<h2><div>a</div><div>b</div></h2>', [{ type: 'h2', text: 'a\nb' }]],
  [
    'only what a layout may hold is taken',
    '<p style="TEXT-ALIGN: CENTER; text-align: center:position; line-height:1.50" data-tk-first-line-mm="30.5" data-tk-widow-control="off">a</p>' +
      '<p style="line-height:1.3" data-tk-toc-role="entry" data-tk-toc-id="a b">b</p><h2 class="editor-textbox">c</h2>',
    [
      { type: 'paragraph', align: 'center', lineHeight: '1.5', widowOrphan: false, text: 'a' },
      { type: 'paragraph', text: 'b' },
      { type: 'h2', text: 'c' },
    ],
  ],
  [
    'styles add up from outside to inside, analysis marks vanish, unsafe links lose their address',
    '<p><span style="font-family: A; margin:0"><span style="FONT-SIZE : 24px">a</span></span><span class="spell-inline-mark" style="color:red">b</span>' +
      '<a href="java&#10;script:alert(1)">c</a></p>',
    [{ type: 'paragraph', text: 'a{"style":"font-family:A;font-size:24px"}|bc' }],
  ],
  ['bold around italic is italic around bold', '<p><b><i>x</i></b><i><b>y</b></i></p>', plain('xy{"bold":true,"italic":true}')],
])('%s', (_, html, blocks) => {
  expect(read(html)).toEqual(blocks);
});

test('an image keeps its place and a sensible width', () => {
  const html = ['float:left;width:45.55%', 'position:absolute;width:5%', 'width:45 %', 'width:300px'].map(
    style => `<img src="a" style="${style}">`,
  );
  expect(blocksFromHtml(html.join('')).map(block => [block.imageLayout, block.widthPercent])).toEqual([
    ['left', 45.6],
    ['front', null],
    ['block', null],
    ['block', null],
  ]);
  expect(renderBlocks(blocksFromHtml('<img src="a" style="float:left">'))).toContain('width:45%;');
});

test('unchanged blocks are taken over, and no change hides behind an equal text', () => {
  const before = blocksFromHtml('<p>ab</p><ul><li>c</li></ul><img src="a" title="alt"><p>d</p><p>e</p>');
  const html = renderBlocks(before);
  expect(blocksFromHtmlSmart(html, before)).toEqual({ blocks: before, reused: 5, parsed: 0 });
  const changed = html.replace('>ab<', '>a<br>b<').replace(/ul>/g, 'ol>').replace('<ul', '<ol').replace('title="alt"', 'title="neu"');
  const { blocks } = blocksFromHtmlSmart(changed, before);
  expect(blocks.map(block => block.id)).toEqual(before.map(block => block.id));
  expect([runsText(blocks[0]!.runs), blocks[1]!.listType, blocks[2]!.title]).toEqual(['a\nb', 'ol', 'neu']);
  expect(blocks[3]).toBe(before[3]);
});

test('a copied id is given only once', () => {
  const blocks = blocksFromHtml('<p data-block-id="a">x</p><p data-block-id="a">y</p>');
  expect(blocks[0]!.id).toBe('a');
  expect(blocks[1]!.id).not.toBe('a');
});

test('old pages keep their ends, read at once or in slices', async () => {
  expect(blocksFromPages(['<p>a</p><p>b</p>', '', '<p>c</p>']).map(block => block.legacyPageEnd)).toEqual([
    undefined,
    true,
    true,
    undefined,
  ]);
  const html = '<p>x</p>'.repeat(450);
  const steps: number[] = [];
  expect(await blocksFromHtmlAsync(html, done => steps.push(done))).toHaveLength(450);
  expect(steps).toEqual([200, 400, 450]);
});

test('a paragraph that a page end has cut is one again, whatever stands around it', () => {
  const cut = '<p data-import-continuation="1">ganzer <i>Satz</i></p>';
  const pages = ['<h2>1</h2><p>Ein</p>', `${cut}<p>Neu</p>`, '<ul><li>a</li></ul>', '<ul><li data-import-continuation="1"> b</li></ul>'];
  expect(blocksFromPages(pages).map(block => runsText(block.runs))).toEqual(['1', 'Ein ganzer Satz', 'Neu', 'a b']);
  expect(blocksFromPages([cut, '<hr>', cut])).toHaveLength(3);
  const letter = blocksFromHtml('<blockquote><p>Liebe Anna,</p><p>komm bald.</p></blockquote>');
  expect(blocksFromPages(letter.map(renderBlock)).map(({ joins }) => joins)).toEqual([undefined, 1]);
});

test('a text is cut into pages by its words, without losing one', () => {
  const [long, heading] = blocksFromHtml('<p>eins zwei <b>drei vie</b>r fünf sechs sieben</p><h2>a b c d e f</h2>');
  const parts = splitBlockByWords(long!, 3);
  expect(parts.map(part => runsText(part.runs))).toEqual(['eins zwei drei ', 'vier fünf sechs ', 'sieben']);
  expect(splitBlockByWords(long!, 3, 1).map(part => runsText(part.runs))).toEqual(['eins ', 'zwei drei vier ', 'fünf sechs sieben']);
  expect([parts[0]!.id === long!.id, splitBlockByWords(heading!, 3)]).toEqual([true, [heading]]);
  const book = blocksFromHtml(
    `<p>a</p><div data-manual-page-break></div><p>b</p><div data-intentional-blank></div><p>${'w '.repeat(130)}</p>`,
  );
  expect(pageChunks(book, 50)).toHaveLength(5);
  expect(pageChunks(blocksFromHtml('<div data-manual-page-break></div>'))).toEqual(['<p><br></p>']);
});

test.each([
  ['Mann-zu-Mann rock’n’roll', 2],
  ['3.5 und/oder ab--cd', 6],
  ['z.B. – … a&nbsp;b', 4],
  ['𝟙𝟚 naïve', 2],
  ['', 0],
])('words are counted as a reader would: %s', (text, count) => {
  expect(unicodeWordCount(text)).toBe(count);
});
