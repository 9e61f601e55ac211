import { test } from './studio';
import { readFileSync } from 'node:fs';
test('lab', async ({ studio }) => {
  studio.on('console', m => console.log('>', m.text()));
  const book = readFileSync('/work/shared/books/witiko.html', 'utf8');
  await studio.evaluate(b => {
    window.TintenkateKapitelinitialen = { automaticEnabled: () => true } as never;
    window.EditorBridge!.mountContinuousEditor(document.getElementById('pagesStack')!, '<h2>Die Lampe im Fenster</h2><p></p>' , { onChange: () => console.log('change') });
    document.getElementById('pagesStack')!.addEventListener('input', e => console.log('input', e.isTrusted));
  }, book);
  await studio.click('.ProseMirror p');
  await studio.keyboard.type('"Der Nebel kam." In jenem -- Herbst...', { delay: 5 });
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('3. Mai ', { delay: 5 });
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('zwei');
  await studio.keyboard.press('Enter');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('## Zwischen');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Text mit');
  await studio.keyboard.press('Shift+Enter');
  await studio.keyboard.press('Control+b');
  await studio.keyboard.type('Umbruch');
  await studio.evaluate(() => { const b = window.EditorBridge!; b.ribbonCommand('sceneDivider'); b.insertTextAtSelection('Nach der Szene Schritte Schritte'); b.ribbonCommand('pageBreak'); b.insertHtmlAtSelection('<blockquote>Ein Zitat</blockquote><p class="editor-textbox">Kasten</p><pre>code</pre>'); b.setDiagnosticHighlights('repetition', [{word:'schritte'}]); b.setDiagnosticHighlights('spelling', [{word:'zitat'}]); });
  await studio.waitForTimeout(1000);
  console.log(await studio.evaluate(() => window.EditorBridge!.getHTML()));
  console.log(JSON.stringify(await studio.evaluate(() => [window.EditorBridge!.getChaptersCompat(), window.EditorBridge!.findChapterRanges()])));
  await studio.screenshot({ path: '/tmp/shots/sheet.png' });
  for (let i=0;i<4;i++) { await studio.keyboard.press('Control+z'); console.log(await studio.evaluate(() => window.EditorBridge!.getHTML().slice(-250))); }
});
