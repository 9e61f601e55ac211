import type { Page } from '@playwright/test';
import { Desk } from '../support/crash';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, test } from '../support/studio';

const letters = (page: Page) =>
  page.evaluate(() => (window.TintenkateSession?.phase === 'live' ? window.ManuscriptCore!.getPlainText().split('ß').length - 1 : 0));

test('an author who types a long book without a pause loses at most ten seconds in a crash', async () => {
  const desk = new Desk();
  try {
    let page = await desk.open();
    await openWork(page, 'lang', longBook());
    await page.locator('#pagesStack .page-editor p').first().click();
    const typed: number[] = [];
    for (const end = Date.now() + 14_000; Date.now() < end; ) {
      await page.keyboard.type('ß', { delay: 100 });
      typed.push(Date.now());
    }
    const crashed = Date.now();
    await desk.crash();

    page = await desk.open();
    await expect.poll(() => letters(page)).toBeGreaterThan(0);
    const lost = crashed - typed[(await letters(page)) - 1]!;
    console.log('Beim Absturz verloren (ms):', lost);
    expect(lost).toBeLessThan(10_500);
  } finally {
    await desk.clear();
  }
});
