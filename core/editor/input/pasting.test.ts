// @vitest-environment jsdom
import { afterAll, beforeEach, expect, test } from 'vitest';
import { bridge, installBridge } from '../bridge';
import { installKit } from '../sheet/kit';

const stack = document.body.appendChild(document.createElement('div'));

beforeEach(() => {
  installKit();
  installBridge();
  document.elementFromPoint = () => null;
  window.ManuscriptCore = undefined;
  localStorage.setItem('tintenkate.autoInitialen', 'off');
});

// The last change would be told to a window that is gone by then.
afterAll(() => bridge.destroy());

/** A sheet with the caret at the sign "|", or with what stands between two of them selected. */
function mounted(book: string) {
  bridge.mountContinuousEditor(stack, book);
  const { view } = bridge.getEditor()!;
  const marks: number[] = [];
  view.state.doc.descendants((node, position) => {
    for (const { index } of node.text?.matchAll(/\|/g) ?? []) marks.push(position + index);
  });
  const { TextSelection } = window.EditorKit!;
  const tr = view.state.tr;
  for (const mark of marks.toReversed()) tr.delete(mark, mark + 1);
  const selection = TextSelection.create(tr.doc, marks[0]!, marks.length > 1 ? marks[1]! - 1 : undefined);
  view.dispatch(tr.setSelection(selection).setMeta('addToHistory', false));
  return view;
}

/** The sheet after this was pasted there; "|" is then the caret. */
function pasted(html: string, text = '', book = '<p>|</p>'): string {
  const view = mounted(book);
  const event = { clipboardData: { getData: (type: string) => (type === 'text/html' ? html : text) } } as unknown as ClipboardEvent;
  if (html) view.pasteHTML(html, event);
  else view.pasteText(text, event);
  view.dispatch(view.state.tr.insertText('|'));
  return bridge.getHTML().replace(/<span class="drop-cap">(.)<\/span>/g, '$1');
}

const paragraphs = (...lines: string[]) => lines.map(line => `<p>${line || '<br>'}</p>`).join('');

test.each([
  [
    'stanzas',
    'Abend\n\nStill liegt der Steg,\ndie Möwen schlafen.\n\nIch gehe\nohne Lampe.',
    ['Abend', '', 'Still liegt der Steg,', 'die Möwen schlafen.', '', 'Ich gehe', 'ohne Lampe.|'],
  ],
  [
    'stanzas of a writing sheet',
    'Still liegt der Steg,\ndie Möwen schlafen.\n\n\n\nIch gehe\nohne Lampe.',
    ['Still liegt der Steg,', 'die Möwen schlafen.', '', 'Ich gehe', 'ohne Lampe.|'],
  ],
  [
    'scenes',
    'Er ging.\r\nSie blieb.\r\n \r\nAm Morgen kam er.\r\nSie ging.\r\n',
    ['Er ging.', 'Sie blieb.', '', 'Am Morgen kam er.', 'Sie ging.|'],
  ],
  [
    'verses of a word processor',
    'Still liegt der Steg,\vdie Möwen schlafen.\u2028Ich gehe.',
    ['Still liegt der Steg,', 'die Möwen schlafen.', 'Ich gehe.|'],
  ],
  [
    'a mail with an empty line below each paragraph, and two between scenes',
    'Er ging.\n\nSie blieb.\n\nEr kam.\n\n\n\nSie ging.',
    ['Er ging.', 'Sie blieb.', 'Er kam.', '', 'Sie ging.|'],
  ],
])('plain text: %s', (_, text, lines) => {
  expect(pasted('', text)).toBe(paragraphs(...lines));
  // So a text file in a browser tab is copied.
  expect(pasted(`<pre style="overflow-wrap: break-word; white-space: pre-wrap;">${text}</pre>`, text)).toBe(paragraphs(...lines));
});

test('an ü that comes as u and dots, as in some PDFs, is the one that is typed, and Hebrew keeps its points', () => {
  const text = 'Für Gülşah aus İzmir \ufb2a\u05b8\u05c1';
  const apart = text.replace(/\p{Script=Latin}/gu, letter => letter.normalize('NFD'));
  expect(pasted('', apart)).toBe(`<p>${text}|</p>`);
  expect(pasted(`<ul><li><b>${apart}</b></li></ul>`, apart)).toBe(`<ul><li><p><strong>${text}|</strong></p></li></ul>`);
  // As the browser's PDF viewer copies it.
  const lines = `${apart},\n${apart}`;
  expect(pasted(lines, lines)).toBe(`<p>${text}, ${text}|</p>`);
});

test('plain text whose lines a program has broken at a fixed width comes as whole paragraphs', () => {
  const lines = ['Heute früh um sechs stand ich im Garten, und alles war weiß, die Beete,', 'die Bank und die Tomaten.'];
  const text = `Hagel!\r\n8. Mai 2011\r\n\r\n${`${lines.join('\r\n')}\r\n\r\n`.repeat(12)}`;
  expect(pasted('', text)).toBe(paragraphs('Hagel!', '8. Mai 2011', ...Array(12).fill(lines.join(' '))).replace(/(?=<.p>$)/, '|'));
  const verses = [...Array(12).fill('Der Nebel steigt am Abend von den stillen Wiesen auf'), 'Und niemand geht.'];
  expect(pasted('', verses.join('\n')), 'verses of one length').toBe(paragraphs(...verses).replace(/(?=<.p>$)/, '|'));
});

test.each([
  [
    'a page',
    `lag das Boot
im Hafen.
Draußen von der Holzveranda tönte Lärm her-
über, Tellergeklapper und hohe Stimmen. Der
Tisch war gedeckt, und sie schauten mit den
blanken Augen auf das Meer.
»So«, sagte sie.`,
    [
      'lag das Boot im Hafen.',
      'Draußen von der Holzveranda tönte Lärm herüber, Tellergeklapper und hohe Stimmen. Der Tisch war gedeckt, und sie schauten mit den blanken Augen auf das Meer.',
      '»So«, sagte sie.|',
    ],
  ],
  [
    'a sentence',
    'Sie mochte früher das Gesicht ihrer\r\nTöchter gehabt haben.',
    ['Sie mochte früher das Gesicht ihrer Töchter gehabt haben.|'],
  ],
  [
    'a sentence from the middle of a line',
    'Dann sah sie den\nMann, der unten am Hafen auf das Boot wartete.',
    ['Dann sah sie den Mann, der unten am Hafen auf das Boot wartete.|'],
  ],
  [
    'a poem',
    'der regen kommt, der regen geht\nund niemand weiß wohin er weht\nam abend',
    ['der regen kommt, der regen geht', 'und niemand weiß wohin er weht', 'am abend|'],
  ],
  [
    'a page with a line of blanks',
    'Sie kam am Abend aus dem Garten in das Haus.\n \nEr ging am Morgen.',
    ['Sie kam am Abend aus dem Garten in das Haus.', 'Er ging am Morgen.|'],
  ],
])('%s copied in the browser’s PDF viewer has its paragraphs', (_, text, lines) => {
  expect(pasted(text, text)).toBe(paragraphs(...lines));
});

const line = (text: string) => `<div style="white-space: normal">${text || '<br>'}</div>`;
const long = 'Eines Tages ging sie in den Wald, wo es dunkel und kühl war, und setzte sich an den alten Brunnen.';

test.each([
  [
    'a word processor',
    `<p align="right">Husum, 12. Mai</p><p align="justify">Er ging.</p><p><br/>\n<br/>\n\n</p><p align="center">* * *</p><p>Still,<br/>\nganz still.</p>`,
    '<p style="text-align: right">Husum, 12. Mai</p><p>Er ging.</p><p><br></p><p style="text-align: center">* * *</p><p>Still,<br>ganz still.|</p>',
  ],
  [
    'another one',
    `<p class=MsoNormal align=center style='text-align:center'>***<o:p></o:p></p><p class=MsoNormal><o:p>&nbsp;</o:p></p><p class=MsoNormal>Er ging.<o:p></o:p></p>`,
    '<p style="text-align: center">***</p><p><br></p><p>Er ging.|</p>',
  ],
  [
    'one with pages and an editor’s comments',
    `<p class=MsoNormal>Ein Boot<span class=MsoCommentReference><a class=msocomanchor href="#_msocom_1">[L1]</a>&nbsp;</span>.</p><span style='font-size:12pt'><br clear=all style='page-break-before:always'></span><p>Er ging.</p><div><p class=MsoCommentText>Welches?</p></div>`,
    paragraphs('Ein Boot.', '', 'Er ging.|'),
  ],
  [
    'one in the browser',
    '<b style="font-weight:normal"><p>Er ging.</p><br><p>Sie blieb.</p></b>',
    paragraphs('Er ging.', '', 'Sie blieb.|'),
  ],
  ['web mail', ['Er ging.', '', 'Sie blieb.', 'Er kam.'].map(line).join(''), paragraphs('Er ging.', '', 'Sie blieb.', 'Er kam.|')],
  [
    'web mail with an empty line below each paragraph',
    ['Er ging.', '', 'Sie blieb.', '', 'Er kam.', '', '', 'Sie ging.'].map(line).join(''),
    paragraphs('Er ging.', 'Sie blieb.', 'Er kam.', '', 'Sie ging.|'),
  ],
  ['a story in one paragraph', `<div>Der Frosch<br><br>${long}<br><br>Er sprach.</div>`, paragraphs('Der Frosch', long, 'Er sprach.|')],
  [
    'a poem',
    '<p>Still liegt der Steg,<br>die Möwen schlafen.</p><p>Ich gehe<br>ohne Lampe.</p>',
    paragraphs('Still liegt der Steg,<br>die Möwen schlafen.', '', 'Ich gehe<br>ohne Lampe.|'),
  ],
  [
    'a story with line breaks in its paragraphs',
    `<p>${long}<br>Montag<br>${long}</p><p>Dienstag<br>${long}</p>`,
    paragraphs(long, 'Montag', long, 'Dienstag', `${long}|`),
  ],
  [
    'a post',
    '<div style="white-space: pre-wrap;"><span>Still liegt der Steg,\ndie Möwen schlafen.</span></div>',
    paragraphs('Still liegt der Steg,<br>die Möwen schlafen.|'),
  ],
  [
    'a blog',
    '<h2><a href="https://x.invalid/1">Hagel!</a></h2><p>Alle <a href="https://x.invalid/2">Tomaten</a> hin.</p>',
    '<h2>Hagel!</h2><p>Alle <a href="https://x.invalid/2">Tomaten</a> hin.|</p>',
  ],
  [
    'a word processor with notes',
    '<p>Er kam.<sup><a class="sdfootnoteanc" href="#sdfootnote1sym"><sup>1</sup></a></sup> Sie blieb.</p><p><a href="#sdfootnote1anc">1</a>Vgl. Mt 21, <a name="OLE">19</a>98.</p><p><a href="#sdfootnote2anc">2</a>2. Kor 5.</p><p><a href="#sdfootnote3anc">3</a><i>De balneis</i>.</p>',
    paragraphs('Er kam.<sup>1</sup> Sie blieb.', '1 Vgl. Mt 21, 1998.', '2 2. Kor 5.', '3 <em>De balneis</em>.|'),
  ],
  [
    'a web page with notes',
    '<p>Er kam.<sup><a href="https://x.invalid/#n1">[1]</a></sup> <a href="https://x.invalid/#b">Mehr</a></p><p><a href="https://x.invalid/#r1">↑</a> Mt 21.</p>',
    '<p>Er kam.<sup>[1]</sup> <a href="https://x.invalid/#b">Mehr</a></p><p>↑ Mt 21.|</p>',
  ],
  ['program code', '<pre style="white-space: pre-wrap"><code>a\n\nb</code></pre>', '<pre><code>a<br><br>b|</code></pre>'],
  [
    'a chat with emojis',
    '<div>Kommst du? <img src="data:image/gif;base64,AA==" alt="😀" style="width: 20px">Ja<img src="https://x.invalid/a.png" alt="👍🏽"></div>',
    paragraphs('Kommst du? 😀Ja👍🏽|'),
  ],
])('text from %s comes with its lines, and they stand where they stood', (_, html, sheet) => {
  expect(pasted(html)).toBe(sheet);
});

test.each([
  ['a list', [`Anna\tdie\nMutter`, `Karl\t${long}`], ['Anna\tdie Mutter', `Karl\t${long}`]],
  [
    'a story',
    ['Kaltes Licht', 'Jonas Hövel', '\t„Ja.“  „Nein.“', `\t${long}`, '\t„Doch.“', '\t\t\t***', '„Nie.“'],
    ['Kaltes Licht', 'Jonas Hövel', '„Ja.“ „Nein.“', long, '„Doch.“', '***', '„Nie.“'],
  ],
  [
    'pupils’ stories',
    ['          Die Mütze', '             von Tom', '        7b', '', 'Im Zoo', '\tIch ging', 'Sie auch', 'Er nicht'],
    ['Die Mütze', 'von Tom', '7b', '', 'Im Zoo', 'Ich ging', 'Sie auch', 'Er nicht'],
  ],
  ['a letter', ['\t\t\tHusum,\n12. Mai', 'Lieber Karl,', '\tnein.', `\t${long}`], ['Husum, 12. Mai', 'Lieber Karl,', 'nein.', long]],
])('tabs typed in LibreOffice stay where they make columns: %s', (_, copied, lines) => {
  const html = `<meta name="generator" content="LibreOffice 7.4"/>${copied.map(line => `<p>${line}</p>`).join('\n')}`;
  expect(pasted(html)).toBe(paragraphs(...lines).replace(/(?=(<.em>)?<.p>$)/, '|'));
});

test('a text box pasted from LibreOffice has no tabs between its words', () => {
  const box = '<span id="Rahmen1" style="width: 3in"><p>\n\t<b>Die</b>\n\tTür</p>\n\t<p>im\n\tKeller</p>\n</span>';
  const html = `<meta name="generator" content="LibreOffice 7.4"/><p>${box}</p>`;
  expect(pasted(html)).toContain(paragraphs('<strong>Die</strong> Tür', 'im Keller'));
});

test('headings, lists with letters and tabs from word processors keep their numbers, letters and columns', () => {
  const fromLibreOffice = `<meta name="generator" content="LibreOffice 7.4"/>
    <h1>§ 1<a name="_Toc1"></a>Wer erbt?</h1><h2><font><b>1.1Die Ordnungen</b></font></h2><h2>23Sat</h2><h2>3Sat</h2>
    <ol type="a" start="26">\n\t<li><p>\n\t<b>Kinder</b>\n\tund</p>\n\t<li><p>Enkel.</p>\n</ol>`;
  const item = '<p data-tk-first-line-mm="0" style="--tk-first-line-mm: 0mm">';
  const plain = '§ 1 Wer erbt?\n1.1 Die Ordnungen\n2 3Sat\n3Sat\n    z) Kinder und\n    aa) Enkel.';
  expect(pasted(fromLibreOffice, plain).replace(/<.?strong>/g, '')).toBe(
    `<h1>§ 1 Wer erbt?</h1><h2>1.1 Die Ordnungen</h2><h2>2 3Sat</h2><h2>3Sat</h2>${item}z) Kinder und</p>${item}aa) Enkel.|</p>`,
  );
  const tab = "<span style='mso-tab-count:1'>&nbsp;&nbsp;&nbsp;&nbsp; </span>";
  const sign = "<span><span style='mso-list:Ignore'>§ 1<span style='font:7.0pt \"Times New Roman\"'>&nbsp;&nbsp; </span></span></span>";
  expect(pasted(`<h1 style='mso-list:l0 level1 lfo1'>${sign}Wer erbt?</h1><p>BGB${tab}Gesetz</p><p>${tab}${long}</p>`)).toBe(
    `<h1>§ 1 Wer erbt?</h1>${paragraphs('BGB\tGesetz', `${long}|`)}`,
  );
});

test('headings that are counted or listed elsewhere are no points of a list, and keep their numbers', () => {
  const counted = '<ol><li><h1>Regen</h1></ol><p>Es regnet.</p><ol><ol><li><h2>Wind</h2></ol></ol><ol start="2"><li><h1>3Sat</h1></ol>';
  expect(pasted(counted, '    1 Regen\nEs regnet.\n        1.1 Wind\n    2 3Sat')).toBe(
    '<h1>1. Regen</h1><p>Es regnet.</p><h2>1.1 Wind</h2><h1>2. 3Sat|</h1>',
  );
  const steps = '<ol><li><h3>Kneten</h3><p>Lange.</p></li><li><h3>2. Backen</h3></li></ol><ul><li><h3>Essen</h3></li></ul>';
  expect(pasted('<h1>1. Regen</h1><p>Es regnet.</p>', '1.\tRegen\nEs regnet.')).toBe('<h1>1. Regen</h1><p>Es regnet.|</p>');
  expect(pasted(steps, 'Kneten\nLange.\n2. Backen\nEssen')).toBe('<h3>1. Kneten</h3><p>Lange.</p><h3>2. Backen</h3><h3>Essen|</h3>');
});

test('a list pasted from Word below other words goes on counting, and no first number is too low or too high for letters', () => {
  const item = "<p style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>3.</span>Eier</p>";
  expect(pasted(`<p>Und:</p>${item}`)).toBe('<p>Und:</p><ol start="3"><li><p>Eier|</p></li></ol>');
  expect(pasted(item)).toBe('<ol><li><p>Eier|</p></li></ol>');
  for (const start of [-99, 2147483647]) expect(pasted(`<ol type="a" start="${start}"><li>Eier</li></ol>`)).toContain('<p>Eier|</p>');
});

test('a photo that is described by an emoji stays a photo', () => {
  for (const size of ['', ' width="640"']) {
    expect(pasted(`<p>Wir</p><img src="data:image/png;base64,AA==" alt="❤️"${size}><p>zwei</p>`)).toMatch(
      /^<p>Wir<\/p><img .*<p>zwei\|<\/p>$/,
    );
  }
});

test.each([
  ['Der |Regen', 'Der <b>Steg</b> |Regen'],
  ['Der |.', 'Der <b>Steg|</b>.'],
  ['Der| und', 'Der<b>Steg|</b> und'],
  ['Der |', 'Der <b>Steg|</b>'],
])('a word copied with the blank behind it, in %s', (place, text) => {
  expect(pasted('<b>Steg<span> </span></b>', 'Steg ', `<p>${place}</p>`).replaceAll('strong', 'b')).toBe(`<p>${text}</p>`);
});

test('a few words of a centred line centre no other, two blanks become one, and a paragraph copied with its end joins none', () => {
  expect(pasted('<p align="center">Ende</p>')).toBe('<p>Ende|</p>');
  expect(pasted('', ' Steg', '<p>Der |</p>')).toBe('<p>Der Steg|</p>');
  expect(pasted('', 'Er ging.\n', '<p>|Sie blieb.</p>')).toBe('<p>Er ging.</p><p>|Sie blieb.</p>');
});

test('a chapter that comes back below its own title, corrected elsewhere or kept in chapter mode, does not have it twice', () => {
  for (const sign of ['', ' data-pm-slice="0 0 []"', ' data-pm-slice="1 1 []"']) {
    const copied = `<h2${sign}>Neu</h2><p>Er kam.</p><p>Sie ging.</p>`;
    expect(pasted(copied, '', '<h2>Neu</h2><p>|</p>')).toBe('<h2>Neu</h2><p>Er kam.</p><p>Sie ging.|</p>');
  }
  const beginning = '<h2 data-pm-slice="1 1 []">Neu</h2><p>Er kam.</p><p></p>';
  expect(pasted(beginning, '', '<h2>Neu</h2><p>|Sie ging.</p>')).toBe('<h2>Neu</h2><p>Er kam.</p><p>|Sie ging.</p>');
  expect(pasted('<h2>Neu</h2><p>Er kam.</p>', '', '<h2>Alt</h2><p>|</p>')).toBe('<h2>Alt</h2><h2>Neu</h2><p>Er kam.|</p>');
  const twice = '<h2>Neu</h2><p>Er kam.</p><h2>Neu</h2><p>Er kam.|</p>';
  expect(pasted('<h2>Neu</h2><p>Er kam.</p>', '', '<h2>Neu</h2><p>Er kam.|</p>'), 'a pattern that is pasted again and again').toBe(twice);
});

test.each([
  '<p>Spät.</p>',
  '<h2>Zwei</h2>',
  '<blockquote><p>Ein Lied.</p></blockquote>',
  '<ul><li><p>Kiel</p></li></ul>',
  '<img src="a.png">',
  '<div class="scene-divider">* * *</div>',
  '<div data-manual-page-break="1"></div>',
])('the author goes on behind a whole copied chapter, and not in what follows: %s', next => {
  for (const end of ['<p>Er kam.</p>', '<blockquote><p>Er kam.</p></blockquote>', '<ul><li><p>Er kam.</p></li></ul>']) {
    const chapter = `<h2 data-pm-slice="0 0 []">Eins</h2>${end}`;
    expect(pasted(chapter, '', `<p>Früh.</p><p>|</p>${next}`)).toContain('Er kam.|</p>');
  }
});

test('a chapter pasted over an old one from its title on leaves no title without words, and the caret stands behind it', () => {
  const copied = '<h2 data-pm-slice="0 0 []">Neu</h2><p>Er kam.</p>';
  expect(pasted(copied, '', '<p>Vor.</p><h2>|Alt</h2><p>Er ging.|</p><h2>Drei</h2>')).toBe(
    '<p>Vor.</p><h2>Neu</h2><p>Er kam.|</p><h2>Drei</h2>',
  );
});

test.each([
  ['<p>Er ging.|</p><h2>Drei</h2>', '<p>Er ging.</p><h2>Neu</h2><p>Er kam.|</p><h2>Drei</h2>'],
  ['<p>Er ging. |Sie blieb.</p>', '<p>Er ging. </p><h2>Neu</h2><p>Er kam.|Sie blieb.</p>'],
  ['<p>Er ging. |Sie blieb.|</p>', '<p>Er ging. </p><h2>Neu</h2><p>Er kam.|</p>'],
  ['<h2>Zwei|</h2><p>Er ging.</p>', '<h2>Zwei</h2><h2>Neu</h2><p>Er kam.|</p><p>Er ging.</p>'],
  ['<ul><li><p>Zucker|</p></li></ul>', '<ul><li><p>Zucker</p></li></ul><h2>Neu</h2><p>Er kam.|</p>'],
])('a chapter pasted behind other words keeps its title: %s', (book, sheet) => {
  for (const sign of ['', ' data-pm-slice="1 1 []"']) expect(pasted(`<h2${sign}>Neu</h2><p>Er kam.</p>`, '', book)).toBe(sheet);
  expect(pasted('<h2 data-pm-slice="1 1 []">Neu</h2>', '', '<p>Er las: |</p>'), 'a title alone').toBe('<p>Er las: Neu|</p>');
  const cut = '<h2 data-pm-slice="1 1 []">ei</h2><p>Sie bl</p>';
  expect(pasted(cut, '', '<h2>Zw|ieb.</h2>'), 'back into the title from which it was cut').toBe('<h2>Zwei</h2><p>Sie bl|ieb.</p>');
});

test.each([
  ['<h2>Neu</h2><p>Er kam.</p>', '<h2>|Alt</h2><p>Er ging.</p><h2>|Drei</h2>', '<h2>Neu</h2><p>Er kam.|</p><h2>Drei</h2>'],
  ['<h2>Neu</h2><p>Er kam.</p><h2></h2>', '<h2>|Alt</h2><p>Er ging.</p><h2>|Drei</h2>', '<h2>Neu</h2><p>Er kam.|</p><h2>Drei</h2>'],
  ['<p>Er kam.</p><h2></h2>', '<p>|Er ging.</p>', '<p>Er kam.|</p><p>Er ging.</p>'],
  ['<p>Er kam.</p><p></p>', '<p>|Er ging.</p><p>|Sie blieb.</p>', '<p>Er kam.</p><p>|Sie blieb.</p>'],
  ['<p>Er kam.</p><h2></h2>', '<p>Vor. |</p><h2>Drei</h2>', '<p>Vor. Er kam.|</p><h2>Drei</h2>'],
  ['<h2>Neu</h2><p>Er kam.</p><h2></h2>', '<h2>|Drei</h2>', '<h2>Neu</h2><p>Er kam.|</p><h2>Drei</h2>'],
  ['<p style="text-align: center">***</p><p></p>', '<p>|Er ging.</p>', '<p style="text-align: center">***</p><p>|Er ging.</p>'],
  ['<h2></h2><p>Er kam.</p>', '<p>|</p>', '<p>Er kam.|</p>'],
  ['<h2></h2><p>Er kam.</p>', '<h2>|</h2>', '<h2><br></h2><p>Er kam.|</p>'],
  ['<p></p><p>Er kam.</p>', '<h2>Drei|</h2>', '<h2>Drei</h2><p>Er kam.|</p>'],
  ['<p>kam.</p><h2>Dr</h2>', '<p>Er |ei</p>', '<p>Er kam.</p><h2>Dr|ei</h2>'],
  [
    '<p>Er kam.</p><h2></h2>',
    '<blockquote><p>Ach, |</p><p>Lena</p></blockquote>',
    '<blockquote><p>Ach, Er kam.|</p><p>Lena</p></blockquote>',
  ],
  ['<p>Er kam.</p><p></p>', '<h2>Drei| Tage</h2>', '<h2>Drei</h2><p>Er kam.|</p><h2> Tage</h2>'],
])('lines marked up to the start of the next one take nothing of it along: %s over %s', (copied, book, sheet) => {
  expect(pasted(copied.replace('>', ' data-pm-slice="1 1 []">'), '', book)).toBe(sheet);
});

test.each([
  ['<h2>Drei|</h2>', '<h2>Drei</h2><p>Er kam.</p><p>Sie ging.|</p>'],
  ['<h2>|Drei</h2>', '<p>Er kam.</p><p>Sie ging.|</p><h2>Drei</h2>'],
  ['<h2>|</h2>', '<h2>Er kam.</h2><p>Sie ging.|</p>'],
])('paragraphs pasted beside the words of a title join none of them, and an empty one takes the first: %s', (book, sheet) => {
  expect(pasted('<p>Er kam.</p><p>Sie ging.</p>', '', book)).toBe(sheet);
});

test('a word copied from a list or quotation makes none of the line that it joins', () => {
  for (const [copied, place] of [
    ['<ul><li><p>Er |bald| kam.</p></li></ul>', 'p'],
    ['<blockquote><p>Er |bald| kam.</p></blockquote>', 'h2'],
  ]) {
    const view = mounted(copied!);
    const { dom } = view.serializeForClipboard(view.state.selection.content());
    expect(pasted(dom.innerHTML, '', `<${place}>|Regen</${place}>`)).toBe(`<${place}>bald|Regen</${place}>`);
  }
});

test('pictures pasted before a title stand above it, and paragraphs pasted into a text box in it', () => {
  const picture = '<img src="data:image/png;base64,AA==">';
  expect(pasted(picture, '', '<p>Er ging.</p><h2>|Drei</h2>')).toMatch(/^<p>Er ging.<\/p><img [^>]*><h2>\|Drei<\/h2>$/);
  expect(pasted('<p>Er kam.</p><p>Sie ging.</p>', '', '<p data-tk-textbox="1">|</p>')).toMatch(
    /^<p data-tk-textbox[^>]*>Er kam.<br>Sie ging.\|<\/p>$/,
  );
});

test('what has a title stands below the quotation behind which it is pasted', () => {
  const letter = (last = '') => `<blockquote><p>Deine Lena</p>${last}</blockquote>`;
  for (const copied of ['<h2 data-pm-slice="1 1 []">Neu</h2><p>Er kam.</p>', '<h2>Neu</h2><p>Er kam.</p>']) {
    for (const place of [letter('<p>|</p>'), letter().replace('Lena', 'Lena|')]) {
      expect(pasted(copied, '', place)).toBe(`${letter()}<h2>Neu</h2><p>Er kam.|</p>`);
    }
  }
});

test('a chapter pasted into the empty item behind a list stands below the list, and paragraphs become that item', () => {
  const list = (last: string) => `<ul><li><p>Zucker</p></li>${last}</ul>`;
  const book = list('<li><p>|</p></li>');
  expect(pasted('<h2>Neu</h2><p>Er kam.</p>', '', book)).toBe(`${list('')}<h2>Neu</h2><p>Er kam.|</p>`);
  expect(pasted('<p>Mehl</p><p>Eier</p>', '', book)).toBe(list('<li><p>Mehl</p><p>Eier|</p></li>'));
});

test('a comment stays with its passage and not with the copy, but goes along when the passage is moved', () => {
  const passage = '<mark data-comment-id="c1">Lücken</mark>';
  const comments = (book: string) => pasted(`<p data-pm-slice="1 1 []">${passage}</p>`, '', book).match(/data-comment-id/g)?.length;
  expect(comments(`<p>${passage}</p><p>|</p>`)).toBe(1);
  expect(comments('<p>|</p>')).toBe(1);
  const verses = '<mark data-comment-id="c1">Ebbe<br>Flut</mark>';
  expect(pasted(`<p data-pm-slice="1 1 []">${verses}</p>`, '', `<p>${verses}</p><p>|</p>`)).toMatch(/<p>Ebbe<br>Flut\|<\/p>$/);
});

test('text pasted behind the mark of a note stands on the line', () => {
  expect(pasted('', ' Er ging.', '<p>Ja.<sup>1|</sup></p>')).toBe('<p>Ja.<sup>1</sup> Er ging.|</p>');
});

test('pasted text takes the book’s quotation marks, but program code and text from another sheet keep theirs', () => {
  const book = '<p>»Ja?« Sie ging.</p><p>|</p>';
  const text = `"<i>Nein</i>", sagte er. <code>"a"</code>`;
  expect(pasted(`<p>${text}</p>`, '', book)).toContain('<p>»<em>Nein</em>«, sagte er. <code>"a"|</code></p>');
  expect(pasted(`<p data-pm-slice="1 1 []">${text}</p>`, '', book)).toContain('<p>"<em>Nein</em>", sagte er.');
  expect(pasted('', '"Nein"', '<p>»Ja?« Sie ging.|</p>')).toBe('<p>»Ja?« Sie ging.»Nein«|</p>');
  const original = '“You might have run,” said a voice behind her. She had not seen the man, and he laughed.';
  const translated = `<p>${original}</p><p>Sie hätte rennen können. Sie stand mit einer Laterne am Kai und rührte sich nicht.</p><p>|</p>`;
  expect(pasted('', '"Nein"', translated)).toContain('<p>„Nein“|</p>');
});

test.each([
  ['<p>Vor.</p><h2>|Eins</h2><p>Er ging.</p><p>Sie blieb.|</p><h2>Zwei</h2>', '<p>Vor.</p><p><br></p><h2>Zwei</h2>'],
  ['<h2>Eins</h2><p>Er ging.</p><h2>|Zwei</h2><p>Sie blieb.|</p>', '<h2>Eins</h2><p>Er ging.</p><p><br></p>'],
  ['<p>Vor.</p><h2>|Eins</h2><p>Er ging.|</p><p></p><h2>Zwei</h2>', '<p>Vor.</p><p><br></p><p><br></p><h2>Zwei</h2>'],
  ['<p>Vor.</p><h2>|Eins</h2><p>Er ging.|</p><p>Sie blieb.</p>', '<p>Vor.</p><h2><br></h2><p>Sie blieb.</p>'],
  ['<p>Vor.</p><h2>|Eins|</h2><h2>Zwei</h2>', '<p>Vor.</p><h2><br></h2><h2>Zwei</h2>'],
  ['<h2>|Eins</h2><p>Er ging.|</p>', '<h2><br></h2>'],
  ['<p>Vor. |Er ging.</p><p>Sie blieb.</p><h2>|Zwei</h2>', '<p>Vor. </p><h2>Zwei</h2>'],
  ['<blockquote><p>Vor. |Er ging.</p></blockquote><h2>|Zwei</h2>', '<blockquote><p>Vor. </p></blockquote><h2>Zwei</h2>'],
  ['<p>Vor. |</p><h2>|Zwei</h2>', '<p>Vor. Zwei</p>'],
])('a chapter that is cut out leaves no title without words, as long as it is not the one that is open alone: %s', (book, sheet) => {
  const view = mounted(book);
  const uncut = bridge.getHTML();
  const clipboardData = { clearData() {}, setData() {} };
  view.dom.dispatchEvent(Object.assign(new Event('cut', { bubbles: true, cancelable: true }), { clipboardData }));
  expect(bridge.getHTML()).toBe(sheet);
  bridge.getEditor()!.commands.undo();
  expect(bridge.getHTML()).toBe(uncut);
});

test.each([
  ['a line', '<p>|Er kam.</p><p>|Sie ging.</p>', paragraphs('Er kam.', '|Es regnet.')],
  ['two lines', '<p>|Er kam.</p><p>Sie ging.|</p>', paragraphs('Er kam.', 'Sie ging.|Es regnet.')],
  ['a word', '<p>Er |bald |kam.</p>', paragraphs('bald |Es regnet.')],
])('%s moved to the start of a quotation’s line stays in that quotation and begins none within it', (_, marked, sheet) => {
  const quotation = (text: string) => `<blockquote>${text}</blockquote>`;
  for (const around of [quotation, (text: string) => quotation(quotation(text))]) {
    const view = mounted(around(marked));
    const { dom } = view.serializeForClipboard(view.state.selection.content());
    expect(pasted(dom.innerHTML, '', around('<p>|Es regnet.</p>'))).toBe(around(sheet));
  }
});

test('below a centred caption none of several pasted paragraphs is centred, among centred verses all are', () => {
  const centred = (...lines: string[]) => lines.map(line => `<p style="text-align: center">${line}</p>`).join('');
  const book = `<p>Er kam mit dem Schiff.</p>${centred('Am Hafen')}`;
  const text = '<p>Sie ging.</p><p>Er blieb.</p>';
  expect(pasted(text, '', book + centred('|'))).toBe(`${book}<p>Sie ging.</p><p>Er blieb.|</p>`);
  const verses = `<h2>Eins</h2>${centred(...Array.from({ length: 5 }, () => 'Nebel steigt,<br>der Wind geht.'))}`;
  expect(pasted(text, '', verses + centred('|'))).toBe(verses + centred('Sie ging.', 'Er blieb.|'));
});

test('numbers of fields that LibreOffice copies only as plain text are in the text, and no other text gets any', () => {
  const html = `<p>Im <em>Hafen</em> (siehe S. ) lag sie.</p><p>Abbildung : Die Schleuse</p><ol><li><p>Karl, S. </p></li><li>Lena 12</li></ol>
    <blockquote>Seite von 9.</blockquote><p>1938 kam er.</p>`;
  const plain =
    'Im Hafen (siehe S. 15) lag sie.\nAbbildung 3: Die Schleuse\n    1. Karl, S. 7\n    2. Lena 12\nSeite 7 von 9.\n1939 kam er.';
  expect(pasted(html, plain)).toBe(
    '<p>Im <em>Hafen</em> (siehe S. 15) lag sie.</p><p>Abbildung 3: Die Schleuse</p><ol><li><p>Karl, S. 7</p></li><li><p>Lena 12</p></li></ol>' +
      '<blockquote><p>Seite 7 von 9.</p></blockquote><p>1938 kam er.|</p>',
  );
  const note = '<h2>Ankunft</h2><p>Er <strong>rannte</strong>.</p><blockquote><p>Halt!|</p></blockquote>';
  expect(pasted(note.replace('|', ''), '## Ankunft\n\nEr **rannte**.\n\n> Halt!'), 'copied with its Markdown').toBe(note);
});
