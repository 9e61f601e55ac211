import { expect, test } from 'vitest';
import { chapterHtml, nextChapterNumber, previewText } from './chapter-text';

test.each([
  [['--- Kapitel 1 ---', 'Kapitel 3: Der Sturm', '## Kapitel 12a'], 4],
  [['Prolog', 'Kapitel Eins', 'Das 7. Kapitel'], 1],
  [['§ KAPITEL 9', 'Kapitel 2'], 10],
])('after the headings %j comes chapter %i', (headings, next) => {
  expect(nextChapterNumber(headings)).toBe(next);
});

test.each([
  ['## Kapitel 2 – Nebel\n\nEs zog.', 5, '--- Kapitel 5 ---\n\nEs zog.'],
  ['**Kapitel 2**\r\n\r\n\r\n– Wer da?', 5, '--- Kapitel 5 ---\n\n– Wer da?'],
  ['--- Kapitel Eins ---\nEs zog.', 5, '--- Kapitel Eins ---\nEs zog.'],
  ['Es zog.<br/>Sehr.', 2, '--- Kapitel 2 ---\n\nEs zog.\nSehr.'],
  ['--- Kapitel 3 ---', 3, ''],
  ['<p>Eins.</p>\n<p>Zwei <img src=x onerror=alert(1)>.</p>', null, 'Eins.\n\nZwei .'],
  ['Epilog\n--- Szene ---\nDie Tür ging auf.', null, 'Die Tür ging auf.'],
  ['Prologe mochte sie nie.', null, 'Prologe mochte sie nie.'],
])('the preview of %j has the right heading and all of its prose', (answer, number, preview) => {
  expect(previewText(answer, number)).toBe(preview);
});

test.each([
  ['Eins.\nZwei.\nKapitel 7\n---\nEpilog', '<p>Eins.</p><p>Zwei.</p><h2>--- Kapitel 7 ---</h2><p>Epilog</p>'],
  ['a <b> & *c*', '<h2>--- Kapitel 4 ---</h2><p>a &lt;b&gt; &amp; *c*</p>'],
  ['------\n--- Nacht ---', '<h2>--- Nacht ---</h2><p></p>'],
])('the preview %j becomes one heading and plain paragraphs', (text, html) => {
  expect(chapterHtml(text, 4)).toBe(html);
});
