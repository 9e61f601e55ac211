// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { cleanHtml, parseInert } from './clean-html';
import { LongText } from './store/long-text';

test.each([
  ['<p onclick="x()">Hallo <script>x()</script><b>Welt</b></p>', '<p>Hallo <b>Welt</b></p>'],
  ['<a href="java&#10;script:x()">Link</a> <a href="https://a.de">gut</a>', '<a>Link</a> <a href="https://a.de">gut</a>'],
  [
    '<img src="https://spion.de/x.png"><img src="data:image/png;base64,AA==" alt="Bild">',
    '<img src="data:image/png;base64,AA==" alt="Bild">',
  ],
  ['<p style="position:fixed">a</p><p style="text-align: center">b</p>', '<p>a</p><p style="text-align: center">b</p>'],
  [
    '<div data-manual-page-break="true" class="x">a</div><svg><style>b</style></svg>',
    '<div data-manual-page-break="true" class="x">a</div>',
  ],
  [
    `<span style='color:red/*"*/;background-image:image-set(&apos;http://fremd.invalid/x&apos; 1x);/*"*/'>a</span>`,
    '<span style="color:red">a</span>',
  ],
  ['<p style="color: #a00; inset: 0; transform: none; font-family: Font 2;">a</p>', '<p style="color: #a00; font-family: Font 2;">a</p>'],
  ['<p style="color:var(--x, url(http://fremd.invalid/x))">a</p>', '<p>a</p>'],
  ['<frameset><frame src="x"><p>Text</p></frameset>', '<p>Text</p>'],
  ['<p>Ein <unbekannt>Wort</unbekannt> bleibt</p>', '<p>Ein Wort bleibt</p>'],
])('foreign markup keeps its text and loses its powers: %s', (html, clean) => {
  expect(cleanHtml(html).innerHTML).toBe(clean);
});

test('a book that is too long for one text is parsed in several, and is the same book', () => {
  const parts = ['<h2>Mai</h2>', '<p>Am <em>Meer</em></p>', '<img alt="">', '<ul><li>Im Wald</li></ul>'].map(html => ({ html }));
  const book = new LongText(parts);
  for (const longest of [1, 40, undefined]) expect(parseInert(book, longest).innerHTML).toBe(String(book));
});
