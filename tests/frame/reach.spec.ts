import { expectAccessible } from '../support/axe';
import { addWork } from '../support/library';
import { expect, test } from '../support/studio';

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
