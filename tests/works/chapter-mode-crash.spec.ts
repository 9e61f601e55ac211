/*
 * Types a long book without a pause, crashes the desk, opens it again and expects the text that
 * writeWithoutPause returned to stand on the sheet; the desk is cleared even when a step fails.
 */
import { Desk, writeWithoutPause } from '../support/crash';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, test } from '../support/studio';

test('an author who types a long book without a pause loses at most ten seconds in a crash', async () => {
  const desk = new Desk();
  try {
    let page = await desk.open();
    await openWork(page, 'lang', longBook());
    await page.locator('#pagesStack .page-editor p').first().click();
    const old = await writeWithoutPause(page);
    await desk.crash();

    page = await desk.open();
    await expect(page.locator('#pagesStack .page-editor')).toContainText(old);
  } finally {
    await desk.clear();
  }
});
