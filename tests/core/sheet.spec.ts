import type { Page } from '@playwright/test';
import { expect, letTimePass, test } from '../support/studio';

/** Puts a text on the sheet, with the caret before `|` or with everything between two of them selected. */
async function write(studio: Page, html: string) {
  await studio.evaluate(text => {
    const bridge = window.EditorBridge!;
    bridge.mountContinuousEditor(document.getElementById('pagesStack'), text);
    const { view } = bridge.getEditor()!;
    const { TextSelection } = window.EditorKit!;
    const marks: number[] = [];
    view.state.doc.descendants((node, position) => {
      for (let at = node.text?.indexOf('|') ?? -1; at >= 0; at = node.text!.indexOf('|', at + 1)) marks.push(position + at);
    });
    const tr = view.state.tr;
    for (const position of marks.toReversed()) tr.delete(position, position + 1);
    if (marks.length) tr.setSelection(TextSelection.create(tr.doc, marks[0]!, marks[1] === undefined ? marks[0]! : marks[1] - 1));
    view.dispatch(tr.setMeta('addToHistory', false));
    view.focus();
  }, html);
}

const html = (studio: Page) => studio.evaluate(() => window.EditorBridge!.getHTML());

test('signs, lists and headings come out as they are typed', async ({ studio }) => {
  await write(studio, '<p>|</p>');
  const type = studio.keyboard.type.bind(studio.keyboard);
  const enter = () => studio.keyboard.press('Enter');
  await type('## Anfang');
  await enter();
  await type('"Ja" -- so...');
  await enter();
  await type('1. eins');
  await enter();
  await type('zwei');
  await enter();
  await enter();
  await type('nach');
  await studio.keyboard.press('Shift+Enter');
  await studio.keyboard.press('Control+b');
  await type('der Liste');
  expect(await html(studio)).toBe(
    '<h2>Anfang</h2><p><span class="drop-cap">„J</span>a“ — so…</p>' +
      '<ol><li><p>eins</p></li><li><p>zwei</p></li></ol><p>nach<br><strong>der Liste</strong></p>',
  );
  // A date is no list: one Backspace takes the list back.
  await write(studio, '<p>|</p>');
  await type('1. ');
  await studio.keyboard.press('Backspace');
  await type('Mai');
  expect(await html(studio)).toBe('<p>1. Mai</p>');
});

test('a Tab while writing loses none of the words behind it; after a pause it leaves the sheet', async ({ studio }) => {
  await write(studio, '<p>|</p>');
  await studio.keyboard.type('Ilse');
  await studio.keyboard.press('Tab');
  await studio.keyboard.type(' ging.');
  expect(await html(studio)).toBe('<p>Ilse ging.</p>');
  await letTimePass(studio, 1600);
  await studio.keyboard.press('Tab');
  expect(await studio.evaluate(() => !!document.activeElement?.closest('#pagesStack .page-editor'))).toBe(false);
});

test('who moves the caret stays there, just after the sheet got the keyboard and while marks are drawn', async ({ studio }) => {
  await write(studio, '<h2>Eins</h2><p>Ilse ging.</p><p>Sie kam.|</p>');
  await studio.keyboard.press('Control+Home');
  await studio.keyboard.type('Kapitel ');
  expect(await html(studio)).toBe('<h2>Kapitel Eins</h2><p>Ilse ging.</p><p>Sie kam.</p>');
  await studio.evaluate(() => {
    getSelection()!.collapse(document.querySelector('#pagesStack p:last-child')!.firstChild, 0);
    window.EditorBridge!.setDiagnosticHighlights('repetition', [{ word: 'Ilse' }]);
  });
  await studio.keyboard.type('Und ');
  expect(await html(studio)).toBe('<h2>Kapitel Eins</h2><p>Ilse ging.</p><p>Und Sie kam.</p>');
});

test('a new paragraph is set like the one before it, without its page break', async ({ studio }) => {
  await write(studio, '<p style="text-align: justify; line-height: 1.5" data-tk-page-break-before="1">Ende|</p>');
  await studio.keyboard.press('Enter');
  expect(await html(studio)).toBe(
    '<p data-tk-page-break-before="1" style="text-align: justify; line-height: 1.5">Ende</p><p style="text-align: justify; line-height: 1.5"><br></p>',
  );
  await write(studio, '<h2 style="text-align: center" data-tk-page-break-before="1">Eins|Zwei</h2>');
  await studio.keyboard.press('Enter');
  expect(await html(studio)).toBe(
    '<h2 data-tk-page-break-before="1" style="text-align: center">Eins</h2><h2 style="text-align: center">Zwei</h2>',
  );
  // Bold goes on in the next paragraph, the font of a heading does not.
  await write(studio, '<h3><span style="font-size: 24pt">Titel|</span></h3>');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('a');
  await studio.keyboard.press('Control+b');
  await studio.keyboard.type('b');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('c');
  expect(await html(studio)).toContain('</h3><p>a<strong>b</strong></p><p><strong>c</strong></p>');
});

test('Enter taken back before a line of a title page leaves that line where it was, and makes none of a chapter', async ({ studio }) => {
  const titleLine = (text: string) => `<p data-tk-frontmatter-gap-mm="40" style="text-align: center; margin-top:40mm">${text}</p>`;
  await write(studio, `${titleLine('|Ebbe')}<h1>Eins</h1>`);
  const before = await html(studio);
  await studio.keyboard.press('Enter');
  await studio.keyboard.press('Enter');
  await studio.keyboard.press('Backspace');
  await studio.keyboard.press('Backspace');
  expect(await html(studio)).toBe(before);
  // Just after the sheet has got the focus the framework takes back what leads to the start.
  await letTimePass(studio, 200);
  for (const key of ['Enter', 'Enter', 'ArrowUp', 'ArrowUp', 'Delete', 'Delete']) await studio.keyboard.press(key);
  expect(await html(studio)).toBe(before);
  for (const chapter of ['<h1>Eins</h1>', '<p>Eins</p>']) {
    await write(studio, `<p>Ebbe</p>${titleLine('')}${chapter.replace('Eins', '|Eins')}`);
    await studio.keyboard.press('Backspace');
    expect(await html(studio)).toBe(`<p>Ebbe</p>${chapter}`);
    await write(studio, `<p>Ebbe</p>${titleLine('|')}${chapter}`);
    await studio.keyboard.press('Delete');
    expect(await html(studio)).toBe(`<p>Ebbe</p>${chapter}`);
  }
});

test('what is added to an imprint, or copied from it, stands in one line with it and begins no list', async ({ studio }) => {
  const isbn = '<p data-tk-frontmatter-gap-mm="2" style="margin-top:2mm">ISBN</p>';
  const pageBreak = '<div data-manual-page-break="1"><br></div>';
  await write(studio, `${isbn.replace('ISBN', 'ISBN|')}${pageBreak}<h1>Eins</h1>`);
  await studio.keyboard.type('\nLektorat: Anna Berg\n1. Auflage 2026\nDruck: Husum');
  const lines = await studio.locator('#pagesStack p').evaluateAll(all => all.map(p => [p.textContent, getComputedStyle(p).textIndent]));
  expect(lines).toEqual(['ISBN', 'Lektorat: Anna Berg', '1. Auflage 2026', 'Druck: Husum'].map(line => [line, '0px']));
  const imprint = await html(studio);
  await studio.keyboard.press('Control+a');
  await studio.keyboard.press('Control+c');
  await write(studio, '<p>|</p>');
  await studio.keyboard.press('Control+v');
  expect(await html(studio)).toBe(imprint);
});

test('accents, other scripts and corrected words reach the text once', async ({ studio }) => {
  await write(studio, '<h2>Kapitel</h2><p>Caf|</p>');
  const keys = await studio.context().newCDPSession(studio);
  const compose = (text: string) => keys.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await compose('´');
  await compose('é');
  await keys.send('Input.insertText', { text: 'é' });
  await compose('に');
  await compose('にほ');
  await keys.send('Input.insertText', { text: '日本' });
  expect(await html(studio)).toContain('>C</span>afé日本</p>');
});

test('another text on the sheet: undo never brings the old one back, the only chapter comes back', async ({ studio }) => {
  await write(studio, '<h2>Alt</h2><p>Alter Text|</p>');
  await studio.keyboard.type('!');
  await studio.evaluate(() => window.EditorBridge!.setContent('<h1>Neu</h1><p>Neuer Text</p>'));
  await studio.keyboard.press('Control+z');
  expect(await html(studio)).toBe('<h1>Neu</h1><p>Neuer Text</p>');
  expect(await studio.evaluate(() => window.EditorBridge!.deleteChapterByIndex(null, 0))).toBe(true);
  expect(await html(studio)).toBe('<p><br></p>');
  await studio.keyboard.press('Control+z');
  expect(await html(studio)).toBe('<h1>Neu</h1><p>Neuer Text</p>');
});

test('each change is announced once: typing by itself, commands by the sheet, none after it has gone', async ({ studio }) => {
  await studio.clock.install();
  await studio.clock.pauseAt(Date.now() + 60_000);
  const sheet = await studio.evaluateHandle(() => {
    const stack = document.getElementById('pagesStack')!;
    const bridge = window.EditorBridge!;
    const seen: string[] = [];
    stack.addEventListener('input', event => seen.push(event.isTrusted ? 'typed' : 'input'));
    const mount = (name: string) => void bridge.mountContinuousEditor(stack, '<p>x</p>', { onChange: () => seen.push(name) });
    return { bridge, seen, mount };
  });
  const thenPause = async (act: (held: Awaited<ReturnType<typeof sheet.jsonValue>>) => unknown) => {
    await sheet.evaluate(act);
    await studio.clock.runFor(350);
  };
  await thenPause(({ bridge, mount }) => [mount('erstes'), bridge.insertTextAtSelection('a'), bridge.insertTextAtSelection('b')]);
  await thenPause(({ bridge }) => bridge.setFontFamily('Georgia')); // only for the text typed next
  await thenPause(() => document.execCommand('insertText', false, 'c'));
  await thenPause(({ bridge, mount }) => [bridge.insertTextAtSelection('nie gemeldet'), mount('zweites')]);
  await thenPause(({ bridge }) => bridge.getEditor()!.commands.setContent('<p>y</p>', false));
  const heard = await sheet.evaluate(({ bridge, seen }) => {
    bridge.setContent('<p>z</p>');
    return [...seen];
  });
  expect(heard).toEqual(['erstes', 'input', 'typed', 'erstes', 'zweites', 'input']);
});

test('ribbon commands do what their names say', async ({ studio }) => {
  const cases: [before: string, command: string, value: string | null, after: string][] = [
    ['<p>ein |Wort| hier</p>', 'bold', null, '<p>ein <strong>Wort</strong> hier</p>'],
    ['<p>ein |Wort| hier</p>', 'fontName', 'Font 2', '<p>ein <span style="font-family: &quot;Font 2&quot;">Wort</span> hier</p>'],
    ['<p>ein |Wort| hier</p>', 'fontSize', '14', '<p>ein <span style="font-size: 14pt">Wort</span> hier</p>'],
    ['<h2>Ti|tel</h2>', 'fontSize', '18px', '<h2><span style="font-size: 18px">Titel</span></h2>'],
    ['<p><span style="color: red">|ro|t</span></p>', 'foreColor', 'inherit', '<p>ro<span style="color: red">t</span></p>'],
    ['<p>a|b</p>', 'justifyCenter', null, '<p style="text-align: center">ab</p>'],
    ['<p style="text-align: center">a|b</p>', 'justifyFull', null, '<p style="text-align: justify">ab</p>'],
    // Over a stretch of the book it means the running text.
    [
      '<p style="text-align: center">|* * *</p><h2>Eins</h2><p>a</p><p style="text-align: right">Husum</p><p style="text-align: left">b|</p>',
      'justifyFull',
      null,
      '<p style="text-align: center">* * *</p><h2>Eins</h2><p style="text-align: justify">a</p><p style="text-align: right">Husum</p><p style="text-align: justify">b</p>',
    ],
    // Where all was centred by a slip, it takes that back.
    [
      '<p style="text-align: center">|a</p><p style="text-align: center">b|</p>',
      'justifyFull',
      null,
      '<p style="text-align: justify">a</p><p style="text-align: justify">b</p>',
    ],
    ['<p style="text-align: center">a|b</p>', 'formatBlock', '<H3>', '<h3>ab</h3>'],
    ['<blockquote><p>a|b</p></blockquote>', 'formatBlock', 'blockquote', '<p>ab</p>'],
    ['<p>|a</p><p>b</p><h2>|Zwei</h2>', 'formatBlock', 'blockquote', '<blockquote><p>a</p><p>b</p></blockquote><h2>Zwei</h2>'],
    ['<ol><li>eins</li></ol><p>zw|ei</p>', 'insertOrderedList', null, '<ol><li><p>eins</p></li><li><p>zwei</p></li></ol>'],
    ['<ul><li>a</li><li>b|</li></ul>', 'indent', null, '<ul><li><p>a</p><ul><li><p>b</p></li></ul></li></ul>'],
    [
      '<p>a|b</p>',
      'sceneDivider',
      null,
      '<p>a</p><div class="scene-divider" data-block-type="scene-divider" contenteditable="false">§</div><p>|b</p>',
    ],
    [
      '<p>ab|</p>',
      'pageBreak',
      null,
      '<p>ab</p><div data-manual-page-break="1" class="manual-page-break" contenteditable="false"><br></div><p>|<br></p>',
    ],
    ['<p>a|b</p>', 'Bold', null, ''],
    ['<p>a|b</p>', 'indent', null, ''],
  ];
  for (const [before, command, value, after] of cases) {
    await write(studio, before);
    expect(await studio.evaluate(([name, given]) => window.EditorBridge!.ribbonCommand(name!, given), [command, value])).toBe(after !== '');
    expect(await html(studio), command).toBe((after || before).replaceAll('|', ''));
    // Where the author goes on writing is part of it.
    if (!after.includes('|')) continue;
    await studio.evaluate(() => window.EditorBridge!.insertTextAtSelection('|'));
    expect(await html(studio)).toBe(after.replace('|<br>', '|'));
  }
});

test('formatting the whole book is one step back, and what it does not change stays the same object', async ({ studio }) => {
  await write(studio, '<h2>Eins</h2><p><strong>fett</strong></p><ul><li><p style="text-align: justify">ab</p></li></ul><p>Mit|te</p>');
  const before = await html(studio);
  const same = await studio.evaluate(() => {
    const editor = window.EditorBridge!.getEditor()!;
    editor.commands.toggleItalic();
    const first = editor.state.doc.child(2);
    const caret = editor.state.selection.from;
    editor._formatAllBlocks({ textAlign: 'justify' }, true);
    return [editor.state.doc.child(2) === first, editor.state.selection.from === caret, editor.commands.setTextAlign('justify')];
  });
  expect(same).toEqual([true, true, true]);
  expect(await html(studio)).toContain('<h2 style="text-align: justify">Eins</h2>');
  await studio.keyboard.press('Control+z');
  expect(await html(studio)).toBe(before);
  await studio.keyboard.press('Control+a');
  await studio.keyboard.press('Control+b');
  await studio.evaluate(() => window.EditorBridge!.applyMark('bold'));
  expect(await html(studio)).toContain('<strong>Eins</strong>');
});

test('a selection over several paragraphs is formatted in one step, from its first to its last letter', async ({ studio }) => {
  await write(studio, '<p>Eins| zwei</p><p><em>drei</em></p><ul><li>vier</li><li>fünf</li></ul><p>sechs |sieben</p>');
  const before = await html(studio);
  await studio.keyboard.press('Control+i');
  await studio.keyboard.press('Control+i');
  expect(await html(studio)).toBe(
    '<p>Eins <em>zwei</em></p><p><em>drei</em></p><ul><li><p><em>vier</em></p></li><li><p><em>fünf</em></p></li></ul><p><em>sechs</em> sieben</p>',
  );
  await studio.keyboard.press('Control+z');
  await studio.keyboard.press('Control+z');
  expect(await html(studio)).toBe(before);
  expect(await studio.evaluate(() => String(getSelection()))).toMatch(/^ zwei.*sechs $/s);
});

test('text from other programs comes in clean', async ({ studio }) => {
  const pasted: [from: string, clipboard: string, sheet: string][] = [
    [
      'Word',
      `<html><head><style>p{color:red}</style></head><body><!--StartFragment--><p class=MsoNormal style='margin:0;font-family:Arial'><b><span
       style='font-size:12.0pt;color:black'>Fett</span></b><span style='mso-spacerun:yes'>  </span>und
       normal<o:p></o:p></p><p class=MsoNormal><o:p>&nbsp;</o:p></p><p class=MsoListParagraph style='text-indent:-18pt;mso-list:l0 level1 lfo1'><![if !supportLists]><span
       style='mso-list:Ignore'>1.<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp; </span></span><![endif]>eins</p><p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><span
       style='mso-list:Ignore'>2. </span>zwei</p><!--EndFragment--></body></html>`,
      '<p><strong>Fett</strong> und normal</p><p><br></p><ol><li><p>eins</p></li><li><p>zwei</p></li></ol>',
    ],
    [
      'the third point of a list in Word',
      '<p style="mso-list:l0 level1 lfo1"><span style="mso-list:Ignore">3. </span>Peter</p>',
      '<ol><li><p>Peter</p></li></ol>',
    ],
    [
      'a list in Word with text between its items',
      ['1. Nis', 'Er blieb.', '2. Anna', 'a) Hans', '3. Peter', '1. Neu', '· Punkt']
        .map(line => line.replace(/^([\da·][.)]?) (.*)/, '<span style="mso-list:Ignore">$1&nbsp; </span>$2'))
        .map(line => `<p${line.includes('<') ? ' style="mso-list:l0 level1 lfo1"' : ''}>${line}</p>`)
        .join('\n'),
      '<ol><li><p>Nis</p></li></ol><p>Er blieb.</p><ol start="2"><li><p>Anna</p></li></ol>' +
        '<p data-tk-first-line-mm="0" style="--tk-first-line-mm: 0mm">a) Hans</p><ol start="3"><li><p>Peter</p></li></ol>' +
        '<p><br></p><ol><li><p>Neu</p></li></ol><ul><li><p>Punkt</p></li></ul>',
    ],
    [
      'LibreOffice',
      '<p align="justify">Block<sup>2</sup></p><p align="center" style="margin-bottom:0cm"><font face="Arial"><font size="4" style="font-size: 14pt"><i>Mitte</i></font></font></p>',
      '<p>Block<sup>2</sup></p><p style="text-align: center"><em>Mitte</em></p>',
    ],
    [
      'a web page',
      '<div style="background:#fff"><h3 onclick="x()" style="color:blue">Titel</h3><div>Ein <a href="javascript:x()">Link</a>,<a href="https://a.de">ein\n guter</a></div><script>x()</script><img src="https://spion.de/x.png"><table><tr><td>a</td><td>b</td></tr></table></div>',
      '<h3>Titel</h3><p>Ein Link,<a href="https://a.de">ein guter</a></p><p>a b</p>',
    ],
    [
      'a letter program that wraps everything in <b>',
      '<b style="font-weight:normal" id="docs-internal-guid-1"><p><span style="font-weight:700;text-decoration:underline line-through">x</span></p></b>',
      '<p><strong><u><s>x</s></u></strong></p>',
    ],
  ];
  for (const [from, clipboard, sheet] of pasted) {
    await write(studio, '<p>|</p>');
    await studio.evaluate(text => window.EditorBridge!.getEditor()!.view.pasteHTML(text), clipboard);
    expect(await html(studio), from).toBe(sheet);
  }
});

test('text copied from the sheet keeps everything; text put in joins the paragraph there', async ({ studio }) => {
  const book =
    '<p style="text-align: center">a <span style="color: red">b</span></p><p data-tk-textbox="1" class="editor-textbox">c</p>' +
    '<ul><li><p>d</p></li></ul><h2>e</h2>';
  await write(studio, book);
  await studio.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    const copied = view.serializeForClipboard(view.state.doc.slice(0, view.state.doc.content.size)).dom.innerHTML;
    window.EditorBridge!.setContent('');
    view.pasteHTML(copied);
  });
  expect(await html(studio)).toBe(book);

  // A verse comes with the line break at its end.
  await write(studio, '<p>eins<br>|zwei</p>');
  await studio.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    view.pasteHTML(view.serializeForClipboard(view.state.doc.slice(1, 6, true)).dom.innerHTML);
  });
  expect(await html(studio)).toBe('<p>eins<br>eins<br>zwei</p>');

  await write(studio, '<p>vor|nach</p>');
  const put = (text: string, position?: number) =>
    studio.evaluate(([given, at]) => window.EditorBridge!.insertHtmlAtSelection(given, { position: at }), [text, position] as const);
  expect(await put('<p> <b>ein</b> </p>')).toBe(true);
  expect(await put('<p>1</p><p>2</p>', 99999)).toBe(true);
  expect(await put('<p><span class="drop-cap">N</span>ein</p>')).toBe(false);
  expect(await put('  ')).toBe(false);
  expect(await html(studio)).toBe('<p>vor <strong>ein</strong> nach1</p><p>2</p>');
});

test('a photo copied from a web page comes in like a screenshot; where only its address came, nothing selected goes and the author is told', async ({
  studio,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const book = '<p>Der Nebel kam.</p>';
  const paste = async (isPhoto: boolean, markup: string) => {
    await write(studio, book.replace('Nebel', '|Nebel|'));
    await studio.evaluate(
      async ([isPhoto, markup]) => {
        const picture = await (await fetch('/images/book.png')).blob();
        const html = new Blob([markup], { type: 'text/html' });
        await navigator.clipboard.write([
          new ClipboardItem({ ...(isPhoto && { 'image/png': picture }), ...(markup && { 'text/html': html }) }),
        ]);
      },
      [isPhoto, markup] as const,
    );
    await studio.keyboard.press('Control+v');
  };
  const photo = '<img src="https://example.invalid/nebel.png">';
  for (const markup of [photo, '']) {
    await paste(true, markup);
    await expect(studio.locator('.page-editor img[src^="data:image/png"]')).toBeVisible();
    expect(await html(studio)).not.toContain('Nebel');
  }
  await paste(false, photo);
  await expect(studio.getByRole('alertdialog').or(studio.getByRole('dialog'))).toContainText('„Einfügen“ → „Bild einfügen“');
  expect(await html(studio)).toBe(book);
});

test('a list copied as plain text has its numbers and signs', async ({ studio, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const copy = async (text: string) => {
    await write(studio, text);
    await studio.keyboard.press('Control+c');
    return studio.evaluate(() => navigator.clipboard.readText());
  };
  const inner = '<li><p>Wein</p><ul><li><p>Rot</p></li></ul></li>';
  expect(await copy('<ol><li><p>|Brot|</p></li></ol>')).toBe('Brot');
  expect(await copy(`<ol><li><p>B|rot</p></li>${inner}</ol><p>Ende.|</p>`)).toBe('rot\n\n2. Wein\n\n    • Rot\n\nEnde.');
  expect(await copy(`<ol><li><p>|Brot</p></li>${inner}<li><p>Salz|</p></li></ol>`)).toBe('1. Brot\n\n2. Wein\n\n    • Rot\n\n3. Salz');
  await write(studio, `<p>Sie brauchte:</p><ol><li><p>Brot</p></li>${inner}<li><p>Salz</p></li></ol>`);
  await studio.keyboard.press('Control+a');
  await studio.keyboard.press('Control+c');
  expect(await studio.evaluate(() => navigator.clipboard.readText())).toBe('Sie brauchte:\n\n1. Brot\n\n2. Wein\n\n    • Rot\n\n3. Salz');
});

test('a chapter dragged into other text keeps its title and leaves none behind, one undo takes it back, and lines dragged to a title leave it whole', async ({
  studio,
}) => {
  const book = (two: string) => `<h2>Eins</h2><p><span class="drop-cap">E</span>s regnet.</p>${two}<h2>Drei</h2><p>Ende.</p>`;
  const edge = (words: string, side: 'left' | 'right') =>
    studio.locator('.page-editor > *', { hasText: words }).evaluate((line, side) => {
      const range = document.createRange();
      range.selectNodeContents(line);
      const { [side]: x, top, height } = range.getBoundingClientRect();
      return [x, top + height / 2] as const;
    }, side);
  const drag = async (text: string, behind: string) => {
    await write(studio, text);
    await studio.waitForTimeout(500); // sooner at the same place it would be a double click
    const [x, y] = await edge('Zwei', 'left');
    await studio.mouse.move(x + 9, y);
    await studio.mouse.down();
    await studio.mouse.move(x + 13, y); // only a short way begins to drag
    await studio.mouse.move(...(await edge(behind, 'right')), { steps: 5 });
    await studio.mouse.up();
    return html(studio);
  };
  const chapter = '<h2>|Zwei</h2><p><span class="drop-cap">E</span>r ging.|</p>';
  const whole = chapter.replaceAll('|', '');
  expect(await drag(book(chapter), 'Es regnet.')).toBe(book(`${whole}<p><br></p>`));
  await studio.keyboard.press('Control+z');
  expect(await html(studio)).toBe(book(whole));
  expect(await drag(book(chapter), 'Er ging.')).toBe(book(whole));
  expect(await drag(book('<p>|Zweimal.</p><p>Er ging.|</p>'), 'Drei')).toMatch(
    /<h2>Drei<\/h2><p>.*weimal\.<\/p><p>Er ging\.<\/p><p>Ende\.<\/p>$/,
  );
});

test('behind a new break or picture the author goes on writing, and neither letter nor picture is lost', async ({ studio }) => {
  const kinds = () => studio.evaluate(() => window.EditorBridge!.getEditor()!.state.doc.toString());
  for (const text of ['', 'b']) {
    await write(studio, `<p>|${text}</p>`);
    await letTimePass(studio, 250); // so long the editor takes a caret at the beginning for the browser's doing
    await studio.evaluate(() => window.EditorBridge!.ribbonCommand('insertPageBreak'));
    await studio.keyboard.type('xy');
    expect(await kinds()).toBe(`doc(pageBreak, paragraph("xy${text}"))`);
  }
  const picture = '<img src="data:image/png;base64,AA==">';
  await write(studio, '<p>a|</p>');
  await studio.evaluate(html => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', html);
    window.EditorBridge!.getElement()!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, picture);
  await studio.keyboard.type('x');
  await studio.evaluate(html => window.EditorBridge!.insertHtmlAtSelection(html), picture);
  await studio.keyboard.type('y');
  expect(await kinds()).toBe('doc(paragraph("a"), image, paragraph("x"), image, paragraph("y"))');

  // What stands behind something deleted is not selected in its place.
  await write(studio, `<div class="scene-divider">§</div>${picture}`);
  await studio.evaluate(() => {
    const { state, dispatch } = window.EditorBridge!.getEditor()!.view;
    dispatch(state.tr.setSelection(window.EditorKit!.NodeSelection.create(state.doc, 0)));
  });
  await studio.keyboard.press('Delete');
  await studio.keyboard.type('z');
  expect(await kinds()).toBe('doc(paragraph("z"), image)');
});

test('below a picture the text goes on in the look of the book, whichever way the author gets there', async ({ studio }) => {
  const text = (words: string) => `<p><span style="font-size: 24pt">${words}</span></p>`;
  const picture = `<img src="data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"/>')}">`;
  for (const way of ['', 'Enter', 'ArrowRight', 'click']) {
    await write(studio, `${text('Mia lacht.')}${picture}<div data-manual-page-break="1"><br></div>${text('Papa lacht.')}`);
    await studio.click('.page-editor img');
    const { x, y, height } = (await studio.locator('.page-editor img').boundingBox())!;
    if (way === 'click') await studio.mouse.click(x + 40, y + height + 5);
    else if (way) await studio.keyboard.press(way);
    await studio.keyboard.type('Mama');
    expect(await html(studio), way).toContain(`>${text('Mama')}<div`);
  }
});

test('between the last picture of a chapter and the next title, words typed after a click or arrow key go below the picture', async ({
  studio,
}) => {
  const picture = `<img src="data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"/>')}">`;
  const story = '<h2>Eins</h2><p>Am Deich.</p>';
  const typed = async (above: string, way: 'above' | 'beside' | 'keys', ...keys: string[]) => {
    await write(studio, `${above}${picture}<h2>Zwei</h2>`);
    const title = (await studio.locator('.page-editor h2').last().boundingBox())!;
    if (way === 'keys') await studio.click('.page-editor img');
    else await studio.mouse.click(title.x + (way === 'beside' ? -9 : 9), title.y + (way === 'beside' ? 9 : -9));
    for (const key of keys) await studio.keyboard.press(key);
    await studio.keyboard.type('Abb.');
    return (await html(studio)).replace(/.*<img[^>]*>/, '');
  };
  const caption = '<p>Abb.</p><h2>Zwei</h2>';
  const inTitle = '<h2>Abb.Zwei</h2>';
  expect(await typed(story, 'above')).toBe(caption);
  expect(await typed(story, 'above', 'x', 'Control+z')).toBe(caption);
  expect(await typed(story, 'keys', 'ArrowRight')).toBe(caption);
  expect(await typed(story, 'keys', 'ArrowDown', 'Delete')).toBe(caption);
  await write(studio, `${story}${picture}<p>Es regnet.</p>`);
  await studio.click('.page-editor img');
  for (const words of ['Abb.', ' 1: Der', ' Steg']) await studio.keyboard.insertText(words);
  expect(await html(studio), 'dictated').toMatch(/<img[^>]*><p>Abb\. 1: Der Steg<\/p><p>Es regnet\.<\/p>$/);
  // Who goes on, or clicks into the title's own line, writes there, and so does who clicks below a vignette.
  expect(await typed(story, 'keys', 'ArrowRight', 'ArrowRight')).toBe(inTitle);
  expect(await typed(story, 'beside')).toBe(inTitle);
  expect(await typed(`${story}<div data-manual-page-break="1"><br></div>`, 'above')).toBe(inTitle);
});

test('chapters move, double and go as a whole', async ({ studio }) => {
  const book = '<p>Vorab</p><h2>- Eins #</h2><p>a b</p><h4>Unter</h4><h1></h1><ul><li>x</li><li>y</li></ul>';
  await write(studio, book);
  const run = (operation: string, ...values: number[]) =>
    studio.evaluate(
      ([name, given]) => {
        const bridge = window.EditorBridge as unknown as Record<string, (...values: unknown[]) => boolean>;
        const done = bridge[name]!(null, ...given);
        const { doc } = window.EditorBridge!.getEditor()!.state;
        const ranges = window.EditorBridge!.findChapterRanges();
        const list = window.EditorBridge!.getChaptersCompat();
        const texts = ranges.map(({ from, to }) => doc.textBetween(from, to, ' ').trim());
        return [
          done,
          texts,
          list.map(({ title, wordCount }) => `${title}: ${wordCount}`),
          list === window.EditorBridge!.getChaptersCompat(),
        ];
      },
      [operation, values] as const,
    );
  const titles = ['Auftakt / Prolog: 1', 'Eins: 4', 'Kapitel 3: 2'];
  expect(await run('moveChapterByIndex', 2, 1)).toEqual([false, ['Vorab', '- Eins # a b Unter', 'x y'], titles, true]);
  expect(await run('moveChapterByIndex', 2, -1)).toEqual([
    true,
    ['Vorab', 'x y', '- Eins # a b Unter'],
    ['Auftakt / Prolog: 1', 'Kapitel 2: 2', 'Eins: 4'],
    true,
  ]);
  expect((await run('duplicateChapterByIndex', 2))[1]).toEqual(['Vorab', 'x y', '- Eins # a b Unter', '- Eins # (Kopie) a b Unter']);
  expect((await run('deleteChapterByIndex', 0))[1]).toEqual(['x y', '- Eins # a b Unter', '- Eins # (Kopie) a b Unter']);
  // Also while the text above it is marked, in a book that ends with a divider.
  await write(studio, '<h2>Eins</h2><p>|ab</p><h2>|Zwei</h2><p>c</p><h2>Drei</h2><hr>');
  expect((await run('deleteChapterByIndex', 1))[1]).toEqual(['Eins ab', 'Drei']);
  await studio.evaluate(() => window.EditorBridge!.appendChapter(null, ' Schluss '));
  await studio.keyboard.type('Ende');
  expect(await html(studio)).toMatch(/<h2>Schluss<\/h2><p>(<span class="drop-cap">E<\/span>nde|Ende)<\/p>$/);
});

test('marks of the analysis move with the text, replace only what they marked and never enter the book', async ({ studio }) => {
  await write(studio, '<p>Über uns. Das Über-Ich überlegt.</p><p>über|</p>');
  const result = await studio.evaluate(async () => {
    const bridge = window.EditorBridge!;
    const marks = () => [...document.querySelectorAll('.rep-inline-mark, .spell-inline-mark')].map(mark => mark.textContent);
    const first = document.querySelector('.ProseMirror p')!;
    bridge.setDiagnosticHighlights('repetition', [{ word: 'über' }], [first]);
    bridge.setDiagnosticHighlights('spelling', [{ word: 'uns.', correct: 'euch' }]);
    const drawn = marks();
    bridge.insertTextAtSelection('Vor ', { position: 1 });
    const moved = marks();
    // Everything is in the range, so every block comes anew.
    bridge.getEditor()!._formatAllBlocks({ textAlign: 'justify' }, true);
    const formatted = marks();
    bridge.getEditor()!._formatAllBlocks({ textAlign: null }, true);
    const mark = document.querySelector('[data-rep-idx="2"]')!;
    const replaced = bridge.replaceDiagnosticMark(mark, 'Unter');
    const spelling = document.querySelector('.spell-inline-mark')!;
    spelling.setAttribute('data-diagnostic-word', 'etwas anderes');
    const refused = bridge.replaceDiagnosticMark(spelling, 'x');
    bridge.removeDiagnosticWord('repetition', 'ÜBER');
    return { drawn, moved, formatted, replaced, refused, left: marks() };
  });
  expect(result).toEqual({
    drawn: ['Über', 'uns.', 'Über'],
    moved: ['Über', 'uns.', 'Über'],
    formatted: ['Über', 'uns.', 'Über'],
    replaced: true,
    refused: false,
    left: ['uns.'],
  });
  expect(await html(studio)).toBe('<p>Vor Über uns. Das Unter-Ich überlegt.</p><p>über</p>');
});

test('the initial of a chapter follows its first letter, and undo takes back the typing, not the initial', async ({ studio }) => {
  await write(studio, '<h2>Eins</h2><p>|</p><h3>Zwei</h3><p>Kein Kapitel</p>');
  const first = async () => (await html(studio)).split('</h2>')[1]!.split('<h3')[0];
  await studio.keyboard.type('ich');
  expect(await first()).toBe('<p><span class="drop-cap">i</span>ch</p>');
  await studio.keyboard.press('Home');
  await letTimePass(studio, 600); // a pause begins a new undo step
  await studio.keyboard.type('»N');
  expect(await first()).toBe('<p><span class="drop-cap">»N</span>ich</p>');
  await studio.keyboard.press('Control+z');
  expect(await first()).toBe('<p><span class="drop-cap">i</span>ch</p>');
  // The number of a stanza is no beginning.
  await write(studio, '<h2>Eins</h2><p>|</p>');
  await studio.keyboard.type('I');
  expect(await first()).toBe('<p>I</p>');
  await studio.keyboard.type('m');
  expect(await first()).toBe('<p><span class="drop-cap">I</span>m</p>');
  await write(studio, '<h2>Eins</h2><p>|Ohne</p>');
  await studio.keyboard.press('Shift+End');
  await studio.keyboard.press('Control+b');
  expect(await first()).toBe('<p><strong>Ohne</strong></p>');

  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#tkAutoChapterInitialsSwitch');
  await expect(studio.locator('#tkAutoChapterInitialsSwitch')).toHaveText('○ Auto-Initiale: Aus');
  await write(studio, '<h2>Eins</h2><p>|</p>');
  await studio.keyboard.type('Ohne');
  expect(await first()).toBe('<p>Ohne</p>');
  await studio.click('#dropCapBtn');
  expect(await first()).toBe('<p><span class="drop-cap">O</span>hne</p>');
  await studio.evaluate(() => window.EditorBridge!.applyBlockFormatPm('h2'));
  expect(await html(studio)).toBe('<h2>Eins</h2><h2>Ohne</h2>');
  await write(studio, '<h2>Eins</h2><p>|<span class="drop-cap">O</span>hne</p>');
  await studio.keyboard.press('Backspace');
  expect(await html(studio)).toBe('<h2>EinsOhne</h2>');
});

/** How large each initial is, in points, and how far it stands from the next letter, in pixels. */
const initialsIn = (studio: Page, place: '#pagesStack' | '#pagePreviewStack') =>
  studio.locator(place).evaluate(root =>
    [...root.querySelectorAll('.drop-cap')].map(initial => {
      const texts = document.createTreeWalker(initial.closest('p')!, NodeFilter.SHOW_TEXT);
      while (!initial.contains(texts.nextNode()));
      const size = Number.parseFloat(getComputedStyle(texts.currentNode.parentElement!).fontSize);
      const next = document.createRange();
      if (texts.nextNode()) next.selectNodeContents(texts.currentNode);
      const gap = next.getBoundingClientRect().left - initial.getBoundingClientRect().right;
      return { points: Math.round(size * 7.5) / 10, gap: Math.round(gap) };
    }),
  );

const begin = (initial: string, rest: string) => `<p><span class="drop-cap">${initial}</span>${rest}</p>`;

test('an initial stands at the beginning of its chapter, never in mid-text, and one undo brings it back', async ({ studio }) => {
  const chapter = begin('E', 'r kam.');
  const cases: [before: string, written: string, after: string][] = [
    [`<p>Spät.|</p>${chapter}`, 'Delete', '<p>Spät.Er kam.</p>'],
    [`<p>Spät.|</p><p>Abends.</p>${chapter}`, 'Delete', `<p>Spät.Abends.</p>${chapter}`],
    [`<p>Spät.</p><h2>|</h2>${chapter}`, 'Backspace', '<p>Spät.</p><p>Er kam.</p>'],
    [`<p>Spät.</p><h2>|Zwei</h2>${begin('|E', 'r kam.')}`, 'Delete', '<p>Spät.</p><p>Er kam.</p>'],
    [`<h2>Eins</h2><p>|</p>${chapter}`, '„Mai', `<h2>Eins</h2>${begin('„M', 'ai')}<p>Er kam.</p>`],
    // A line on which none is drawn leaves it to the text below.
    [`<h2>Eins</h2><p>|</p>${chapter}`, '3.5.', `<h2>Eins</h2><p>3.5.</p>${chapter}`],
    [
      `<h2>Eins</h2><p style="text-align: right">|</p>${chapter}`,
      'Mai',
      `<h2>Eins</h2>${begin('M', 'ai').replace('<p', '<p style="text-align: right"')}${chapter}`,
    ],
    // In a list of persons the second one would stand beside it.
    ['<h2>Personen</h2><p>|</p>', 'Anna Berg', '<h2>Personen</h2><p>Anna Berg</p>'],
    [`<h2>Eins</h2>${begin('|M', 'ai|')}<p>Er kam.</p>`, 'Delete', `<h2>Eins</h2><p><br></p>${chapter}`],
    [`<p> |${chapter.slice(3)}`, 'Backspace', chapter],
    // Behind blanks that indent a line it would stand apart from its word.
    ['<h2>Eins</h2><p>|</p>', '   Er kam', '<h2>Eins</h2><p>   Er kam</p>'],
    [`<h2>Eins</h2>${begin('|E', 'r kam.')}`, '   ', '<h2>Eins</h2><p>&nbsp;  Er kam.</p>'],
    // Right behind it both keys take one letter, also where another look begins.
    [`<h2>Eins</h2>${begin('D', '|ie Fahrt')}`, 'Delete', `<h2>Eins</h2>${begin('D', 'e Fahrt')}`],
    [`<h2>Eins</h2>${begin('D', '|<em>Anna</em>')}`, 'Delete', `<h2>Eins</h2>${begin('D', '<em>nna</em>')}`],
    [`<h2>Eins</h2>${begin('D', '|<em>Anna</em>')}`, 'Backspace', '<h2>Eins</h2><p><em><span class="drop-cap">A</span>nna</em></p>'],
    // One by hand stays with its paragraph.
    [`<p>Spät.</p>${begin('|E', 'r kam.')}`, '„Ja, ', `<p>Spät.</p>${begin('„J', 'a, Er kam.')}`],
  ];
  for (const [before, written, after] of cases) {
    await write(studio, before);
    const start = await html(studio);
    if (/^(Delete|Backspace)$/.test(written)) await studio.keyboard.press(written);
    else await studio.keyboard.type(written);
    expect(await html(studio)).toBe(after);
    await studio.keyboard.press('Control+z');
    expect(await html(studio)).toBe(start);
  }
});

test('the beginning of a chapter that is pasted into another one goes on there without its initial', async ({ studio }) => {
  const [one, two] = [begin('E', 'r kam.'), begin('D', 'ie Flut.')];
  const pasteBehind = async (above: string) => {
    await write(
      studio,
      `<h2>Eins</h2>${above}<p></p><h2>Zwei</h2>${two.replace('<p>', '<p>|').replace('.</p>', '.|</p>')}<p>Es war spät.</p>`,
    );
    for (const key of ['Shift+ArrowDown', 'Shift+End', 'Control+x']) await studio.keyboard.press(key);
    await studio.evaluate(() => {
      const { view, state } = window.EditorBridge!.getEditor()!;
      let empty = 0;
      state.doc.forEach((block, position) => {
        if (!empty && block.type.name === 'paragraph' && !block.content.size) empty = position + 1;
      });
      view.dispatch(state.tr.setSelection(window.EditorKit!.TextSelection.create(state.doc, empty)));
    });
    await studio.keyboard.press('Control+v');
    return (await html(studio)).split('<h2>Zwei')[0];
  };
  const rest = '<p>Es war spät.</p>';
  expect(await pasteBehind(one)).toBe(`<h2>Eins</h2>${one}<p>Die Flut.</p>${rest}`);
  // In an empty chapter, or behind a divider, it begins something.
  expect(await pasteBehind('')).toBe(`<h2>Eins</h2>${two}${rest}`);
  // What the author has set herself in running text stays when only a word is pasted there.
  const own = `<h2>Eins</h2>${one}${begin('D', 'er Hafen schlief.')}`;
  await write(studio, own.replace('Hafen', '|Hafen|'));
  for (const key of ['Control+x', 'Control+v']) await studio.keyboard.press(key);
  expect(await html(studio)).toBe(own);
});

test('whatever size the text has, its initial is as many times larger, at once; a letter with a size of its own keeps it', async ({
  studio,
}) => {
  const set = (size: string, text: string) => `<span style="font-size: ${size}">${text}</span>`;
  const book = ['11pt', '16px', '1.5em'].map(size => begin(set(size, 'D'), set(size, 'er Regen')));
  book.push(begin('D', 'er Regen'), begin('D', set('20pt', 'er Regen')), begin(set('30pt', 'D'), set('11pt', 'er Regen')));
  book.push(begin(set('20pt', '„') + set('11pt', 'D'), set('11pt', 'er Regen')));
  await write(studio, `<h2>Eins</h2>${book.join('')}<h2>Zwei</h2><p>|</p>`);
  const points = async (place: '#pagesStack' | '#pagePreviewStack') => (await initialsIn(studio, place)).map(initial => initial.points);
  await studio.evaluate(() => window.EditorBridge!.setFontSize(10));
  await studio.keyboard.type('E');
  const expected = [34.7, 37.8, 56.7, 37.8, 63, 30, 20, 31.5];
  expect(await points('#pagesStack')).toEqual(expected);
  await studio.keyboard.type('s war spät.');
  expect(await points('#pagesStack')).toEqual(expected);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  expect(await points('#pagePreviewStack')).toEqual(expected);
  await studio.evaluate(() => window.showTintenkateWritingView!());
  await studio.keyboard.press('Control+a');
  await studio.evaluate(() => window.EditorBridge!.setFontSize(20));
  expect(new Set(await points('#pagesStack'))).toEqual(new Set([63]));
});

test('the signs of a list look like the words beside them, at once and in print', async ({ studio }) => {
  const set = (size: number, text: string) => `<span style="font-family: Courier"><span style="font-size: ${size}pt">${text}</span></span>`;
  const inner = `<ul><li><p>Klein</p></li></ul>`;
  await write(studio, `<ol><li><p>${set(18, 'Segel')} <em>ab</em></p>${inner}</li><li><p>${set(18, 'Anker|')}</p></li></ol>`);
  const signs = (place: '#pagesStack' | '#pagePreviewStack') =>
    studio.locator(`${place} li`).evaluateAll(items =>
      items.map(item => {
        const { fontFamily, fontSize } = getComputedStyle(item, '::marker');
        return `${Math.round(Number.parseFloat(fontSize) * 0.75)} ${fontFamily === 'Courier'}`;
      }),
    );
  await studio.keyboard.press('Enter');
  const expected = ['18 true', '12 false', '18 true', '18 true'];
  expect(await signs('#pagesStack')).toEqual(expected);
  await studio.keyboard.type('Boot');
  expect(await signs('#pagesStack')).toEqual(expected);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  expect(await signs('#pagePreviewStack')).toEqual(expected);
  await studio.evaluate(() => window.showTintenkateWritingView!());
  await studio.keyboard.press('Control+a');
  await studio.evaluate(() => window.EditorBridge!.setFontSize(10));
  expect(new Set(await signs('#pagesStack'))).toEqual(new Set(['10 true', '10 false']));
});

test('two lines stand beside an initial, however close they are', async ({ studio }) => {
  // Content words would be marked as repeated in a pause, and be boxes of their own.
  const words = 'er und sie und ich und wir und ihr und du und die und der ';
  const looks = ['color: #111111', 'font-size: 9pt', 'font-family: Dancing Script', 'font-family: Tintenkate', 'font-size: 16pt'];
  const heights = ['1', '1.15', '1.25', '1.5'];
  const book = heights.flatMap(height =>
    looks.map(look =>
      begin(`<span style="${look}">D</span>`, `<span style="${look}">${words.repeat(4)}</span>`).replace(
        '<p',
        `<p style="line-height: ${height}"`,
      ),
    ),
  );
  await write(studio, book.join(''));
  const beside = await studio.locator('#pagesStack p').evaluateAll(paragraphs =>
    paragraphs.map(paragraph => {
      const { left } = paragraph.getBoundingClientRect();
      const text = document.createRange();
      text.selectNodeContents(paragraph.lastElementChild!);
      return [...text.getClientRects()].filter(line => line.left > left + 5 && line.width > 20).length;
    }),
  );
  expect(beside).toEqual(book.map(() => 2));
});

test('a list below the only line beside an initial begins below that, at once and in print', async ({ studio }) => {
  await write(studio, `<h2>Eins</h2>${begin('D', 'u brauchst:')}<ul><li>Mehl</li><li>Salz</li></ul>`);
  const room = (stack: string) =>
    studio.locator(`${stack} .page-editor`).evaluate(sheet => {
      const edge = (selector: string) => sheet.querySelector(selector)!.getBoundingClientRect();
      return edge('li').top - edge('.drop-cap').bottom;
    });
  expect(await room('#pagesStack')).toBeGreaterThanOrEqual(0);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  expect(await room('#pagePreviewStack')).toBeGreaterThanOrEqual(0);
});

test('an initial stands close to its word, and in a centred line or one on the right it is a letter like the others', async ({
  studio,
}) => {
  const italic = '<p><em><span class="drop-cap">D</span>er</em> Regen</p>';
  const beside = `<p>Vorab</p>${italic}${italic.replace('<p>', '<p data-tk-first-line-mm="9">')}`;
  const inLine = ['center', 'right'].map(side => begin('H', 'amburg, 1943').replace('<p>', `<p style="text-align: ${side}">`));
  await write(studio, `${beside}${inLine.join('')}`);
  const expected = [
    { points: 37.8, gap: 5 },
    { points: 37.8, gap: 5 },
    { points: 12, gap: 0 },
    { points: 12, gap: 0 },
  ];
  expect(await initialsIn(studio, '#pagesStack')).toEqual(expected);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  expect(await initialsIn(studio, '#pagePreviewStack')).toEqual(expected);
});

test('a marker lies behind its initial in every size, not on the line above', async ({ studio }) => {
  const set = (text: string) => `<span style="font-size: 11pt">${text}</span>`;
  await write(studio, `<p>Vorab</p>${begin(`<span style="background-color: yellow">${set('D')}</span>`, set('er Regen'))}`);
  const offset = await studio.locator('#pagesStack [style*="background"]').evaluate(marker => {
    const letter = document.createRange();
    letter.selectNodeContents(marker.querySelector('.in-text-size')!);
    return marker.getBoundingClientRect().bottom - letter.getBoundingClientRect().bottom;
  });
  expect(Math.abs(offset)).toBeLessThan(4);
});

test('words typed at the end of a line that begins with an initial stand there, and those at its start before it', async ({ studio }) => {
  await write(studio, `<p>Vorab|</p>${begin('D', 'er Regen.')}`);
  for (const key of ['ArrowDown', 'Home', 'End', 'X', 'Home', 'Y', 'Shift+End']) await studio.keyboard.press(key);
  expect(await studio.evaluate(() => getSelection()!.toString())).toBe('Der Regen.X');
});

test('the arrow keys and the Home key know every line beside and below an initial', async ({ studio }) => {
  const long = 'er Regen fiel auf die Stadt, '.repeat(3);
  const set = (text: string) => `<span style="font-size: 11pt">${text}</span>`;
  const cases = {
    'Shift+Home': begin('D', `er |Regen. ${long}|${long}`),
    Home: `<p>Vorab. ${long}|${long}<span class="drop-cap">D</span>er</p>`,
    ArrowDown: `${begin(set('|D'), set(long + long))}<p>Danach</p>`,
  };
  for (const [key, book] of Object.entries(cases)) {
    await write(studio, book);
    await studio.keyboard.press(key);
    const before = await studio
      .locator('#pagesStack p')
      .first()
      .evaluate(paragraph => {
        const text = document.createRange();
        text.setStart(paragraph, 0);
        text.setEnd(getSelection()!.focusNode!, getSelection()!.focusOffset);
        return text.toString().length;
      });
    expect(before, key).toBeGreaterThan(40);
    expect(before, key).toBeLessThan(80);
  }
  await write(studio, begin(set('|D'), set('er')));
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowRight', 'X']) await studio.keyboard.press(key);
  expect(await studio.locator('#pagesStack p').textContent()).toBe('DerX');
  await write(studio, `${begin('|D', 'a.')}<div class="scene-divider">* * *</div><p>Danach</p>`);
  await studio.keyboard.press('ArrowDown');
  expect(await studio.evaluate(() => window.EditorBridge!.getEditor()!.state.selection.$to.nodeBefore?.type.name)).toBe('sceneDivider');
});

test('a selection on the sheet outlives a click into the ribbon, a caret left behind does not replace it', async ({ studio }) => {
  await write(studio, '<p>ein Wort hier|</p>');
  const result = await studio.evaluate(() => {
    const bridge = window.EditorBridge!;
    const { view } = bridge.getEditor()!;
    document.querySelector<HTMLElement>('[data-ribbon-tab=insert]')!.focus();
    const ignored = bridge.syncSelectionFromDOM();
    const text = view.dom.querySelector('p')!.firstChild!;
    getSelection()!.setBaseAndExtent(text, 4, text, 8);
    const taken = bridge.syncSelectionFromDOM();
    document.querySelector<HTMLElement>('[data-ribbon-tab=insert]')!.focus();
    bridge.setTextColor('red');
    return { ignored, taken };
  });
  expect(result).toEqual({ ignored: false, taken: true });
  expect(await html(studio)).toBe('<p>ein <span style="color: red">Wort</span> hier</p>');
});

test('without a live sheet the text in its place still answers, and a sheet that cannot start says so', async ({ studio }) => {
  const result = await studio.evaluate(() => {
    const bridge = window.EditorBridge!;
    const stack = document.getElementById('pagesStack')!;
    bridge.mountContinuousEditor(stack, '<p>live</p>');
    stack.innerHTML = '<div class="page-editor" contenteditable="true"><p>schlicht</p></div>';
    let inputs = 0;
    stack.addEventListener('input', () => inputs++);
    const gone = [bridge.getEditor(), bridge.isFallbackBridge(), bridge.getHTML(), bridge.insertTextAtSelection('x')];
    const plain = [bridge.setContent('<h2>Neu</h2><p>zwei Wörter</p>'), inputs, bridge.getChaptersCompat()];
    const kit = window.EditorKit;
    window.EditorKit = undefined;
    const failed = bridge.mountContinuousEditor(stack, '<p>Buch</p>');
    window.EditorKit = kit;
    const sheet = stack.querySelector<HTMLElement>('.page-editor')!;
    return { gone, plain, failed: [failed, sheet.isContentEditable, sheet.textContent!.split('.')[0]] };
  });
  expect(result).toEqual({
    gone: [null, true, '<p>schlicht</p>', false],
    plain: [true, 1, [{ title: 'Neu', headingTag: 'h2', wordCount: 3 }]],
    failed: [null, false, 'Der Schreibeditor konnte nicht gestartet werden'],
  });
});

test('an emoji of several parts is one sign, not a hand beside a box', async ({ studio }) => {
  await write(studio, '<p>👍</p><p>👍🏽</p><p>🤷‍♀️</p><p>👨‍👩‍👧</p><p>🇫🇷|</p>');
  const widths = await studio.locator('.page-editor p').evaluateAll(async lines => {
    await document.fonts.ready;
    return lines.map(line => {
      const range = new Range();
      range.selectNodeContents(line);
      return range.getBoundingClientRect().width;
    });
  });
  expect(Math.max(...widths)).toBeLessThan(1.6 * widths[0]!);
});
