import { openTab, select, sheetHtml } from '../support/ribbon';
import { expect, openStudio, test } from '../support/studio';

test('clean paper brings the test mode along, and both outlast a restart', async ({ studio }) => {
  const choose = async (entry: string) => {
    await studio.click('#viewMenuBtn');
    await studio.click(entry);
  };
  await choose('#menuSchreibblatt2PaperPilot');
  await openStudio(studio);
  await expect(studio.locator('#pagesStack .paper')).toHaveCSS('box-shadow', 'none');
  await expect(studio.locator('#pagesStack .continuous-page-guides')).toHaveCSS('display', 'none');
  await choose('#menuSchreibblatt2PaperPilot');
  await expect(studio.locator('#pagesStack .paper')).not.toHaveCSS('box-shadow', 'none');
  await expect(studio.locator('#menuSchreibblatt2Pilot .menu-status-pill')).toHaveText('Test aktiv');

  await openTab(studio, 'insert', '<p>eins zwei drei</p>');
  await select(studio, 'zwei', 'zwei');
  await studio.click('#insertSectionBreak');
  expect(await sheetHtml(studio)).toBe('<p>eins </p>§<p> drei</p>');
  await select(studio, 'ns');
  await studio.click('#insertTextBox');
  await studio.keyboard.type('Im Rahmen');
  await expect(studio.locator('#pagesStack .editor-textbox')).toHaveText('Im Rahmen');
  await expect(studio.locator('#pagesStack p')).toHaveText(['ei', 'Im Rahmen', 'ns', 'drei']);

  await choose('#menuSchreibblatt2PaperPreview');
  await expect.poll(() => studio.evaluate(() => window.TintenkatePaper2!.getState())).toMatchObject({ mode: 'druckseiten', pageCount: 1 });

  await studio.evaluate(() => window.EditorBridge!.destroy());
  await studio.dispatchEvent('#viewMenuBtn', 'click');
  await expect(studio.locator('#menuSchreibblatt2Pilot .menu-status-pill')).toHaveText('Warte auf Editor');
  expect(await studio.evaluate(() => [window.TintenkateEditor2!.isEnabled(), window.TintenkatePaper2!.setEnabled(true)])).toEqual([
    false,
    false,
  ]);
});
