import { inStudio, offerBareEditor, openNovel } from './places.mjs';

/** What this measure gave before the rooms ai, analysis, review, planning and cover had code (commit 914c81d). */
const ratioBefore = 1.64;

/** From loading the page to the caret in a novel, against a page with the bare editor on the same text. */
export const measureStart = () =>
  inStudio(async studio => {
    await openNovel(studio);
    const bareEditor = await offerBareEditor(studio);
    // The start returns to the place at which the author wrote last.
    await studio.locator('#pagesStack .page-editor p').first().click();
    await studio.keyboard.type('Neu ');
    await studio.waitForTimeout(1000);
    await studio.evaluate(() => window.saveLocal());
    await studio.close();
    const [own, bare] = [[], []];
    for (let round = 0; round < 7; round++) {
      own.push(await timeToCaret(studio.context(), 'http://localhost/'));
      bare.push(await timeToCaret(studio.context(), bareEditor));
    }
    // The best of each: whatever else the machine does only makes a start slower.
    const value = Math.min(...own) / Math.min(...bare);
    return [{ name: 'Start bis zur Schreibmarke im Roman gegen den bloßen Editor', value, limit: 1.25 * ratioBefore, unit: '×' }];
  });

/** In a new page, so that nothing is compiled already; until the frame with the caret has been painted. */
async function timeToCaret(context, address) {
  const page = await context.newPage();
  await page.addInitScript(() => {
    window.caretAt = new Promise(resolve => {
      const look = () => {
        if (!document.activeElement?.matches('.ProseMirror:has(h2)')) return requestAnimationFrame(look);
        void scheduler.postTask(() => resolve(performance.now()), { priority: 'user-blocking' });
      };
      look();
    });
  });
  await page.goto(address, { waitUntil: 'commit' });
  const time = await page.evaluate(() => window.caretAt);
  await page.close();
  return time;
}
