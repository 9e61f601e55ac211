// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { cleanHtml } from './clean-html';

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
  ['<p>Ein <unbekannt>Wort</unbekannt> bleibt</p>', '<p>Ein Wort bleibt</p>'],
])('foreign markup keeps its text and loses its powers: %s', (html, clean) => {
  expect(cleanHtml(html).innerHTML).toBe(clean);
});
