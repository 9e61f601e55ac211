/*
 * Measures the frame around the text, sidebar, ribbon and tab strip, before and after a change of
 * view. Both tests alter or announce a new window size while another view is open, because
 * measurements taken then may be wrong for the writing view.
 */
import { expect, test } from '../support/studio';

test('the sidebar is as wide as before when zen mode has ended', async ({ studio }) => {
  const width = () => studio.locator('.sidebar').evaluate(sidebar => sidebar.getBoundingClientRect().width);
  const before = await width();
  await studio.click('#topbarZenBtn');
  await expect(studio.locator('body')).toHaveClass(/zen-live-mode/);
  // A resize during zen mode must not overwrite the remembered sidebar width.
  await studio.evaluate(() => window.dispatchEvent(new Event('resize')));
  await studio.click('#closeZen');
  await expect(studio.locator('.sidebar')).toBeVisible();
  await expect.poll(width).toBe(before);
  await expect.poll(() => studio.locator('.document-strip').evaluate(strip => strip.getBoundingClientRect().left)).toBe(before);
});

test('the tabs above the text are still there after the window was enlarged in the cover or system panel', async ({ studio }) => {
  const edge = (bar: string, side: 'top' | 'bottom') =>
    studio.locator(bar).evaluate((bar, side) => Math.round(bar.getBoundingClientRect()[side]), side);
  for (const [view, back] of [
    ['#coverNavBtn', '#coverBackBtn'],
    ['#systemNavBtn', '#lektorNavBtn'],
  ] as const) {
    await studio.setViewportSize({ width: 1366, height: 768 });
    await studio.click(view);
    await expect(studio.locator('.document-strip')).toBeHidden();
    await studio.setViewportSize({ width: 1600, height: 1050 });
    await studio.click(back);
    // The strip has to lie fully below the ribbon; its position is polled, as the layout may need
    // a moment.
    await expect.poll(() => edge('.document-strip', 'top'), view).toBeGreaterThanOrEqual(await edge('.ribbon', 'bottom'));
    // The click fails if something covers the tab. The second one closes the ribbon again for the
    // next round.
    await studio.click('[data-ribbon-tab=insert]', { timeout: 5000 });
    await studio.click('[data-ribbon-tab=insert]');
  }
});
