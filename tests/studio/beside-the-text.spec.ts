import type { Page } from '@playwright/test';
import { typeAtEnd } from '../support/library';
import { expect, test } from '../support/studio';
import { dialogs, drawers, furnish, leave, type Place, panels, ribbonTabs, views, visit } from './places';

test.describe.configure({ timeout: 360_000 });

const sheetText = (page: Page) => page.evaluate(() => window.EditorBridge!.getHTML());
const isWriting = (page: Page) => page.evaluate(() => !!document.activeElement?.closest('#pagesStack .page-editor')?.checkVisibility());

/** Takes back and does again more than was written beside the text. In the text itself that is the author's wish. */
async function undoAndRedo(page: Page, where: string) {
  const before = await sheetText(page);
  const mayUndo = await isWriting(page);
  for (const chord of ['Control+z', 'Control+y']) {
    for (let times = 0; times < 3; times++) await page.keyboard.press(chord);
    if (!mayUndo || chord === 'Control+y') expect(await sheetText(page), `${where}, ${chord}`).toBe(before);
  }
}

/** Focuses the next field that is seen there and gives its place, or -1 after the last one. A list may have been drawn anew. */
const nextField = (page: Page, shows: string, after: number) =>
  page
    .locator(shows)
    .locator('textarea, input, [contenteditable=plaintext-only]')
    .evaluateAll((fields, after) => {
      const next = fields.findIndex(
        (field, index) => index > after && field.matches(':read-write') && field.checkVisibility({ visibilityProperty: true }),
      );
      (fields[next] as HTMLElement | undefined)?.focus();
      return next;
    }, after);

async function tryFields(page: Page, shows: string) {
  for (let field = await nextField(page, shows, -1); field >= 0; field = await nextField(page, shows, field)) {
    await page.keyboard.type('1');
    await undoAndRedo(page, `${shows}, field ${field}`);
    // Escape leaves no form that holds new words.
    await page.keyboard.press('Backspace');
  }
}

async function lookBeside(page: Page, place: Place) {
  await page.locator('#pagesStack .page-editor').focus();
  await visit(page, place);
  // Some questions take the focus a moment after they are seen.
  if (dialogs.includes(place)) await expect.poll(() => isWriting(page)).toBe(false);
  await undoAndRedo(page, place.shows);
  for (const tab of place.tabs ? await page.locator(place.shows).locator(place.tabs).all() : [null]) {
    await tab?.click();
    await tryFields(page, place.shows);
  }
}

for (const [name, places] of Object.entries({ 'panels, drawers and views': [...drawers, ...panels, ...ribbonTabs, ...views], dialogs })) {
  test(`undo and redo beside the text leave the book alone: ${name}`, async ({ studio }) => {
    studio.on('dialog', box => box.accept());
    await furnish(studio);
    await typeAtEnd(studio, ' Und weiter.');
    for (const place of places) {
      await test.step(place.shows, async () => {
        await lookBeside(studio, place);
        if (!panels.includes(place)) await leave(studio, place);
      });
    }
  });
}
