import { typeAtEnd } from './library';
import { expect, openStudio, test } from './studio';

test('what was typed and saved is there again after a restart', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  await typeAtEnd(studio, ' Draußen roch es nach Regen.');
  expect(await studio.evaluate(() => window.saveLocal?.())).toBe(true);
  const text = await sheet.innerText();
  await openStudio(studio);
  await expect(sheet).toContainText('Draußen roch es nach Regen.');
  expect(await sheet.innerText()).toBe(text);
});
