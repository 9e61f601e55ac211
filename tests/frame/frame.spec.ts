import { expect, test } from '../support/studio';

test('the sidebar is as wide as before when zen mode has ended', async ({ studio }) => {
  const width = () => studio.locator('.sidebar').evaluate(sidebar => sidebar.getBoundingClientRect().width);
  const before = await width();
  await studio.click('#topbarZenBtn');
  await expect(studio.locator('body')).toHaveClass(/zen-live-mode/);
  await studio.evaluate(() => window.dispatchEvent(new Event('resize')));
  await studio.click('#closeZen');
  await expect(studio.locator('.sidebar')).toBeVisible();
  await expect.poll(width).toBe(before);
  await expect.poll(() => studio.locator('.document-strip').evaluate(strip => strip.getBoundingClientRect().left)).toBe(before);
});
