import { readFileSync } from 'node:fs';
import path from 'node:path';
import { breakStore } from '../support/broken-store';
import { Desktop } from '../support/desktop';
import { expect, test } from '../support/studio';

test('a sentence typed right before the close button is there at the next start, with the fonts that came along', async () => {
  const desktop = await Desktop.open();
  try {
    let program = desktop.startProgram();
    let page = await desktop.page();
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
    await page.locator('.page-editor').click();
    await page.keyboard.type('Der letzte Satz vor dem Feierabend.');
    await expect(page.locator('.page-editor')).toContainText('Der letzte Satz vor dem Feierabend.');
    expect(await desktop.closeProgram(program)).toBe(0);

    program = desktop.startProgram();
    page = await desktop.page();
    await expect(page.locator('.page-editor')).toContainText('Der letzte Satz vor dem Feierabend.');

    const [font] = await page.evaluate(() => window.tintenkateFonts!.list());
    const bytes = Buffer.from(
      await page.evaluate(({ source, filename }) => window.tintenkateFonts!.read(source, filename), font!),
      'base64',
    );
    expect(bytes.equals(readFileSync(path.join('dist/fonts', font!.filename)))).toBe(true);
    expect(await desktop.closeProgram(program)).toBe(0);
  } finally {
    await desktop.close();
  }
});

test('the window asks before it closes over „Speichern fehlgeschlagen“, the right button cuts and pastes, and the wheel only in the text', async () => {
  const desktop = await Desktop.open();
  desktop.variables.LC_ALL = 'C'; // as on a bare machine: no umlauts for the browser and the question
  try {
    const program = desktop.startProgram();
    const page = await desktop.page();
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
    await page.evaluate(() => window.EditorBridge!.getEditor()!.commands.setContent('<p><em>Möwe</em></p><p>Deich</p>'));
    const sheet = () => page.evaluate(() => window.EditorBridge!.getEditor()!.getHTML());
    const word = page.locator('.page-editor em');
    await word.dblclick();
    await word.click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Ausschneiden' }).click();
    await expect.poll(sheet).toBe('<p><br></p><p>Deich</p>');
    await page.locator('.page-editor p').last().click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Einfügen' }).click();
    await expect.poll(sheet).toBe('<p><br></p><p>Deich<em>Möwe</em></p>');

    // What is selected is what the wheel pastes, and a button is no place for it.
    await page.keyboard.press('Shift+Home');
    await page.click('#fileMenuBtn', { button: 'middle' });
    await page.keyboard.press('End');
    await page.click('#fileMenuBtn', { button: 'middle' });
    await page.locator('.page-editor p').first().click({ button: 'middle' });
    await expect.poll(sheet).toBe('<p>DeichMöwe</p><p>Deich<em>Möwe</em></p>');
    await page.keyboard.press('Control+z');
    await page.keyboard.press('Control+End');

    await breakStore(page, { writes: ['tintenkate.manuscriptModel.'] });
    await page.keyboard.type('n');
    await page.keyboard.press('Control+s');
    const box = page.locator('#nativeBox');
    await expect(box).toContainText('Speichern fehlgeschlagen. Bitte Tintenkate nicht schließen');
    // Nothing behind the box takes the keys.
    await page.evaluate(() => window.EditorBridge!.getEditor()!.commands.focus());
    await page.keyboard.type('x');
    desktop.clickClose();
    await desktop.press('Manuskript nicht gesichert', 'Return');
    await box.getByRole('button').click();
    expect(await sheet()).toBe('<p><br></p><p>Deich<em>Möwen</em></p>');

    await breakStore(page, {});
    expect(await desktop.closeProgram(program)).toBe(0);
  } finally {
    await desktop.close();
  }
});

test('a slip on Strg+W in the flow takes no letter out of the sentence and asks nothing', async () => {
  const desktop = await Desktop.open();
  try {
    let program = desktop.startProgram();
    let page = await desktop.page();
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
    await page.locator('.page-editor').click();
    const type = (text: string) => ['type', '--args', '1', '--delay', '50', text];
    const rest = 'wolf kam in der nacht ueber das eis und keiner sah ihn '.repeat(3);
    // A hand needs a moment from the shortcut to the next letter. One that comes at once the browser may drop.
    desktop.pressInWindow('End', ...type('Der alte '), 'key', 'ctrl+w', 'sleep', '0.3', ...type(`${rest}bis zum morgen`));
    expect(await program.ended).toBe(0);

    program = desktop.startProgram();
    page = await desktop.page();
    await expect(page.locator('.page-editor')).toContainText(`Der alte ${rest}bis zum morgen`);
    expect(await desktop.closeProgram(program)).toBe(0);
  } finally {
    await desktop.close();
  }
});
