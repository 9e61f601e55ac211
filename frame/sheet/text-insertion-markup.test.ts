import { expect, test } from 'vitest';
import { textToBlocks } from './text-insertion-markup';

test.each([
  ['a < b & <img src=x onerror=alert(1)>', '<p>a &lt; b &amp; &lt;img src=x onerror=alert(1)&gt;</p>'],
  ['Erste Zeile\r\nzweite\n\n\nNeuer Absatz', '<p>Erste Zeile<br>zweite</p><p>Neuer Absatz</p>'],
  [
    'Ein **fettes** und ein *kursives* Wort, `code`, 3 * 4',
    '<p>Ein <b>fettes</b> und ein <i>kursives</i> Wort, <code>code</code>, 3 * 4</p>',
  ],
  ['Kapitel 3: Der Sturm', '<h2>--- Kapitel 3: Der Sturm ---</h2>'],
  ['---Kapitel 3 –---', '<h2>--- Kapitel 3 ---</h2>'],
  ['prolog\n\nEs war einmal.', '<h2>--- prolog ---</h2><p>Es war einmal.</p>'],
  ['# Eins\n\n## Kapitel 2\n\n### Drei\n\n#### Vier', '<h1>Eins</h1><h2>Kapitel 2</h2><h3>Drei</h3><p>#### Vier</p>'],
  ['### Am Siel\nDie Flut kam.\n## Danach\nStille.', '<h3>Am Siel</h3><p>Die Flut kam.</p><h2>Danach</h2><p>Stille.</p>'],
  ['Kapitel 2: Nebel\nEs zog.', '<h2>--- Kapitel 2: Nebel ---</h2><p>Es zog.</p>'],
  [`Kapitel 3 ${'las sie nie zu Ende, '.repeat(4)}sagte er.`, `<p>Kapitel 3 ${'las sie nie zu Ende, '.repeat(4)}sagte er.</p>`],
  [
    'Kapitel 3 las sie nie zu Ende.\n\nProloge mochte sie auch nicht.',
    '<p>Kapitel 3 las sie nie zu Ende.</p><p>Prologe mochte sie auch nicht.</p>',
  ],
  ['Prolog im Himmel\n\nEpilog: was bleibt?', '<h2>--- Prolog im Himmel ---</h2><h2>--- Epilog: was bleibt? ---</h2>'],
  ['* * *\n\n***\n\n*Ja* * ***nein*** 3*4', '<p>* * *</p><p>***</p><p><i>Ja</i> * <b><i>nein</i></b> 3*4</p>'],
  ['Davor\n\n---\n\n------', '<p>Davor</p><p>---</p><p>------</p>'],
])('%j becomes blocks of the book', (text, html) => {
  expect(textToBlocks(text)).toBe(html);
});
