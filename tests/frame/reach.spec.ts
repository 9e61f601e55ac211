import { expectAccessible } from '../support/axe';
import { addWork } from '../support/library';
import { expect, letTimePass, test } from '../support/studio';

test('a screen reader finds a name and a role for sheet, ribbon, search and page view', async ({ studio }) => {
  test.slow();
  await expect(studio.getByRole('textbox', { name: 'Schreibblatt' })).toBeFocused();
  await expect(studio.locator('#paragraphSpacing')).toBeDisabled();
  await expectAccessible(studio);
  for (const tab of ['start', 'insert', 'layout']) {
    await studio.click(`[data-ribbon-tab=${tab}]`);
    await expectAccessible(studio, '.ribbon');
  }
  await studio.keyboard.press('Control+f');
  await expectAccessible(studio, '#findReplaceModal');
  await studio.keyboard.press('Escape');
  await studio.keyboard.press('Control+Shift+P');
  await expect(studio.locator('#pagePreviewInfo')).toHaveText(/\d Seiten?/);
  await expectAccessible(studio, '#pagePreviewView');
});

test('who came by keys and cancels renaming or deleting a work is back at its menu', async ({ studio }) => {
  await addWork(studio, { id: 'zwei', title: 'Das zweite Buch' });
  await expect(studio.getByRole('textbox', { name: 'Schreibblatt' })).toBeFocused();
  await studio.evaluate(() => window.renderWorksList!());
  const card = studio.locator('[data-work-id=zwei]');
  for (const [action, cancel] of [
    ['rename', '#renameWorkCancelBtn'],
    ['delete', '#uConfirmCancelBtn'],
  ]) {
    await card.locator('summary').press('Enter');
    const entry = card.locator(`[data-action=${action}]`);
    await expect(entry).toBeVisible(); // a key that comes before the menu has opened would close it again
    await entry.press('Enter');
    // As a save does while the author is still thinking.
    await studio.evaluate(() => window.renderWorksList!());
    await studio.click(cancel!);
    await expect(card.locator('summary')).toBeFocused();
  }
});

test('Tab leads from a button into what it has opened, and from a selected passage to what can be done with it', async ({ studio }) => {
  await studio.evaluate(() => window.EditorBridge!.setContent('<h2>Eins</h2><p>Der Nebel kam.</p>'));
  await studio.click('[data-ribbon-tab=layout]');
  for (const [button, first] of [
    ['.margins-trigger', '[data-margin-preset] >> nth=0'],
    ['#tintenkateChapterRibbonButton', '#tintenkateChapterMenu button >> nth=0'],
  ]) {
    await studio.locator(button!).press('Enter');
    await studio.keyboard.press('Tab');
    await expect(studio.locator(first!)).toBeFocused();
    await studio.keyboard.press('Escape');
    await expect(studio.locator(button!)).toBeFocused();
  }

  const sheet = studio.locator('#pagesStack .page-editor');
  await sheet.press('Control+End');
  await studio.keyboard.press('Control+Shift+ArrowLeft');
  await expect(studio.locator('#btnFloatingAddComment')).toBeVisible();
  await letTimePass(studio, 1600); // while she is typing, the key stays in the text
  await studio.keyboard.press('Tab');
  await expect(studio.locator('#btnFloatingAddComment')).toBeFocused();
  await studio.keyboard.press('Shift+Tab');
  await expect(sheet).toBeFocused();
  expect(await studio.evaluate(() => String(getSelection()))).not.toBe('');
});
