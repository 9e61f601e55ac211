import { expect, letTimePass, openStudio, serveProgram, test } from '../support/studio';

test('the author is asked for a path until there is one, and it leads from tool to tool', async ({ context, page }) => {
  await serveProgram(context, { asksForPath: true });
  const numbers = page.locator('.side-nav .wr-badge');
  await openStudio(page);
  await page.click('#wrSkipChooser');
  await expect(numbers).toHaveText([...'14523678']);
  await expect(page.locator('.wr-banner')).toHaveCount(0);

  await openStudio(page);
  await page.click('.wr-choice-card[data-path=revision]');
  await expect(numbers).toHaveText([...'16534278']);
  await expect(page.locator('.wr-banner')).toHaveCount(7);
  await expect(page.locator('.wr-current')).toContainText('Werke');
  await page.click('.wr-roadmap-list li:nth-child(3)');
  await page.click('#codexSidePanel .wr-banner [data-jump=lektor]');
  await expect(page.locator('#lektorSidePanel .wr-banner')).toContainText('Schritt 2 von 8');
  await page.click('#lektorSidePanel .wr-close');

  await openStudio(page);
  await letTimePass(page, 900);
  await expect(page.locator('.wr-modal, #lektorSidePanel .wr-banner')).toHaveCount(0);
  await page.click('#wrLauncherBtn');
  await page.click('#wrSwitchPath');
  await page.click('.wr-choice-card[data-path=new]');
  await expect(page.locator('#lektorSidePanel .wr-banner')).toContainText('Schritt 6 von 8');
});

test('the question for the path lets the book have the keyboard first, however late that comes', async ({ context, page }) => {
  await serveProgram(context, { asksForPath: true });
  await context.addInitScript(() => {
    const wait = setTimeout;
    // The question is quick, as on a busy machine where all timers have run out when the book comes.
    const hurried = (run: () => void, time?: number) => wait(run, time === 400 ? 0 : time);
    Object.assign(window, { setTimeout: hurried });
  });
  for (const words of ['Es war einmal ', 'ein Deich ']) {
    await openStudio(page);
    await expect(page.locator('#wrDialog')).toBeVisible();
    await page.keyboard.type(words);
    await expect(page.locator('#pagesStack .page-editor')).toContainText(words.trim());
    await expect(page.locator('#wrDialog')).toHaveCount(0);
    await page.evaluate(() => window.saveLocal?.());
  }
});

test('a tool’s popover touches its button at any zoom and stays in the window', async ({ studio }) => {
  await studio.setViewportSize({ width: 1366, height: 768 });
  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1.5));
  const popover = studio.locator('.wr-pop');
  await studio.hover('#systemNavBtn');
  await expect(popover).toContainText('⚙ System');
  await expect(popover.locator('button')).toHaveCount(0);
  await studio.hover('#coverNavBtn');
  const [button, box] = [(await studio.locator('#coverNavBtn').boundingBox())!, (await popover.boundingBox())!];
  expect(box.x).toBeCloseTo(button.x + button.width, 0);
  expect(box.y + box.height).toBeLessThan(768);
  await popover.getByRole('button').click();
  await expect(studio.locator('#audioSidePanel')).toBeAttached();
  await expect(studio.locator('#audioNavBtn')).toHaveClass(/active/);
  await expect(popover).toBeHidden();
});
