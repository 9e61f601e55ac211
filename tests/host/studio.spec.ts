import { readFileSync } from 'node:fs';
import path from 'node:path';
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
    desktop.clickClose();
    expect(await program.ended).toBe(0);

    program = desktop.startProgram();
    page = await desktop.page();
    await expect(page.locator('.page-editor')).toContainText('Der letzte Satz vor dem Feierabend.');

    const [font] = await page.evaluate(() => window.tintenkateFonts!.list());
    const bytes = Buffer.from(
      await page.evaluate(({ source, filename }) => window.tintenkateFonts!.read(source, filename), font!),
      'base64',
    );
    expect(bytes.equals(readFileSync(path.join('dist/fonts', font!.filename)))).toBe(true);
    desktop.clickClose();
    expect(await program.ended).toBe(0);
  } finally {
    await desktop.close();
  }
});
