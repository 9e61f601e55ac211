import { expect, test } from 'vitest';
import { chapterText, nextChapterNumber, previewText } from './chapter-text';

test.each([
  [['--- Kapitel 1 ---', 'Kapitel 3: Der Sturm', '## Kapitel 12a'], 4],
  [['Prolog', 'Kapitel Eins', 'Das 7. Kapitel'], 1],
  [['§ KAPITEL 9', 'Kapitel 2'], 10],
])('after the headings %j comes chapter %i', (headings, next) => {
  expect(nextChapterNumber(headings)).toBe(next);
});

test('chapters without a number are counted, a prologue is not', () => {
  const titles = ['Prolog', 'Erstes Kapitel', 'Zweites Kapitel'];
  expect([nextChapterNumber(titles, titles), nextChapterNumber([], [])]).toEqual([3, 1]);
});

test.each([
  ['## Kapitel 2 – Nebel\n\nEs zog.', 5, '--- Kapitel 5 ---\n\nEs zog.'],
  ['**Kapitel 2**\r\n\r\n\r\n– Wer da?', 5, '--- Kapitel 5 ---\n\n– Wer da?'],
  ['--- Kapitel Eins ---\nEs zog.', 5, '--- Kapitel Eins ---\nEs zog.'],
  ['Es zog.<br/>Sehr.', 2, '--- Kapitel 2 ---\n\nEs zog.\nSehr.'],
  ['--- Kapitel 3 ---', 3, ''],
  ['<p>Eins.</p>\n<p>Zwei <img src=x onerror=alert(1)>.</p>', null, 'Eins.\n\nZwei .'],
  ['>>Komm<<, sagte sie. >>Gleich.<<\n<<Ja>>, sagte er <i>leise</i>.', null, '>>Komm<<, sagte sie. >>Gleich.<<\n<<Ja>>, sagte er leise.'],
  ['--- Kapitel 2: Nord-Süd ---\nEs zog.', 3, '--- Kapitel 3 ---\n\nEs zog.'],
  ['Epilog\n--- Szene ---\nDie Tür ging auf.', null, 'Die Tür ging auf.'],
  ['Prologe mochte sie nie.', null, 'Prologe mochte sie nie.'],
  ['Kapitel 3 las sie nie zu Ende.\nEs zog.', null, 'Kapitel 3 las sie nie zu Ende.\nEs zog.'],
])('the preview of %j has the right heading and all of its prose', (answer, number, preview) => {
  expect(previewText(answer, number)).toBe(preview);
});

test.each([
  ['Eins.\nZwei.\nKapitel 7\n---\n* * *\n### Danach', 'Eins.\n\nZwei.\n\n--- Kapitel 7 ---\n\n* * *\n\n### Danach'],
  ['**Kapitel 2**\nSie war **sehr** leise.', '--- Kapitel 2 ---\n\nSie war **sehr** leise.'],
  ['Es zog.', '--- Kapitel 4 ---\n\nEs zog.'],
  ['Kapitel 3 las sie nie zu Ende.\n## Prolog', 'Kapitel 3 las sie nie zu Ende.\n\n--- Prolog ---'],
  ['------\n--- Nacht ---', '--- Nacht ---'],
])('the preview %j becomes a chapter with one heading for certain', (text, chapter) => {
  expect(chapterText(text, 4)).toBe(chapter);
});
