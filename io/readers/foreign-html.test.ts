// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ManuscriptBlock } from '../../core/model/published';
import { readForeignHtml, withoutLayout } from './foreign-html';

const plain = ({ type, listType, mark, align, src, runs }: ManuscriptBlock) =>
  [
    type + (listType ? ` ${listType}` : '') + (align ? ` ${align}` : ''),
    (runs ?? []).map(({ text, marks }) => Object.keys(marks).join('+') + (Object.keys(marks).length ? `(${text})` : text)).join(''),
    mark ?? src ?? '',
  ]
    .filter(Boolean)
    .join(': ');
const read = async (html: string) => (await readForeignHtml(new DOMParser().parseFromString(withoutLayout(html), 'text/html'))).map(plain);

const picture = 'data:image/png;base64,AA==';

test.each([
  [
    'a picture that begins a page',
    `<p>a</p><p data-tk-page-break-before="1"><img src="${picture}"></p><p>b</p>`,
    ['paragraph: a', 'page-break', `image: ${picture}`, 'paragraph: b'],
  ],
  [
    'loose text, cells and definitions',
    'Los <b>ge</b>lassen<p>a</p>und <i>los</i><table><tr><td>x <b>y</b><td>z</table><dl><dt>D<dd>E</dl>',
    [
      'paragraph: Los bold(ge)lassen',
      'paragraph: a',
      'paragraph: und italic(los)',
      'paragraph: x bold(y)',
      'paragraph: z',
      'paragraph: D',
      'paragraph: E',
    ],
  ],
  [
    'pictures, rules and dividers',
    `<p>a<img src="${picture}">b</p><hr><div class="scene-divider">*</div><img src="${picture}">`,
    ['paragraph: ab', `image: ${picture}`, 'divider', 'scene-divider: *', `image: ${picture}`],
  ],
  [
    'paragraphs with empty lines between them',
    'Eins<br>\nzwei<br>\n<br>\n<i>drei</i><br><br><br>vier<br><br><div style="text-align:center">a<br><br>b</div><p>c<br><br>d</p>',
    [
      'paragraph: Eins\nzwei',
      'paragraph: italic(drei)',
      'paragraph: vier',
      'paragraph center: a',
      'paragraph: b',
      'paragraph: c',
      'paragraph: d',
    ],
  ],
  ['numbered and other lists', '<ol><li>a<ul><li>b</ul><li>c</ol>', ['list-item ol: a', 'list-item ul: b', 'list-item ol: c']],
  [
    'bold titles that count by themselves',
    '<ol><li data-tk-label="I."><p><b>Ebbe</b></p></li></ol><p>a</p>',
    ['paragraph: bold(I. Ebbe)', 'paragraph: a'],
  ],
  [
    'line ends of the file and of the text',
    '<p>\n  Ein\n  <i>Satz </i> hier<br>\n neu<br></p><p></p><pre>a\n b</pre>',
    ['paragraph: Ein italic(Satz )hier\nneu', 'paragraph', 'pre: a\n b'],
  ],
  [
    'words between the line ends of a web page',
    '<p>\n  <span>\n <i>\n Ein </i>\n </span>\n Satz <img src="zierde.gif" alt="">hier </p>\n <p>\n und </p>\n lose',
    ['paragraph: italic(Ein )Satz hier', 'paragraph: und', 'paragraph: lose'],
  ],
  [
    'photos of word processors that lie beside the page or can’t be read',
    '<p>Vater</p><p><img src="buch_html_1.jpg" name="Bild1"/>\n</p><p><img src="" alt=""></p>',
    ['paragraph: Vater', 'paragraph: [Bild]', 'paragraph: [Bild]'],
  ],
  [
    'italics by style',
    '<p><span style="font-style:italic;font-family:X">a</span>b</p><center>* * *</center>',
    ['paragraph: italic(a)b', 'paragraph center: * * *'],
  ],
  [
    'lists of Word',
    `<p class=MsoList style='mso-list:l0 level1'><span style='mso-list:Ignore'>1.<span>&nbsp; </span></span>eins</p><p class=MsoNormal>a</p>`,
    ['list-item ol: eins', 'paragraph: a'],
  ],
  [
    'notes',
    '<p>Wort<a href="#n1"><sup>1</sup></a></p><div id="n1"><p><a href="#a1">1</a>Anmerkung</p></div>',
    ['paragraph: Wortsup(1)', 'paragraph: 1 Anmerkung'],
  ],
  [
    'markup that would act',
    '<p onclick="x()">a<script>b</script></p><a href="javascript:x()">c</a><img src="https://spion.de/x.png" alt="Spion"><p><img src="x.emf" alt="Karte"></p>',
    ['paragraph: a', 'paragraph: c[Bild: Spion]', 'paragraph: [Bild: Karte]'],
  ],
])('nothing of a foreign text is lost: %s', async (_, html, blocks) => {
  expect(await read(html)).toEqual(blocks);
});

test('a long text is read in slices', async () => {
  const html = Array.from({ length: 900 }, (_, index) => `<p>${index} ${'Wort '.repeat(20)}</p>lose <i>${index}</i>`).join('');
  const steps: number[] = [];
  const document = new DOMParser().parseFromString(html, 'text/html');
  const blocks = await readForeignHtml(document, { progress: done => steps.push(done) });
  expect(steps.length).toBeGreaterThan(2);
  expect(blocks).toHaveLength(1800);
  expect(plain(blocks[1799]!)).toBe('paragraph: lose italic(899)');
});
