import type { Page } from '@playwright/test';
import { expectAccessible } from '../support/axe';
import { expect, test } from '../support/models';
import { letTimePass } from '../support/studio';
import { dialogs, drawers, furnish, leave, opened, type Place, panels, placeOf, popovers, ribbonTabs, views, visit } from './places';

test.describe.configure({ timeout: 360_000 });

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');

async function prepare(page: Page, theme: 'default' | 'dark', width: 1366 | 1600) {
  page.on('dialog', box => box.accept());
  await page.setViewportSize({ width, height: width === 1366 ? 768 : 1050 });
  await furnish(page);
  await page.locator(`.theme-opt[data-theme=${theme}]`).dispatchEvent('click');
}

/** Nothing else is drawn over its middle. */
async function expectOnTop(page: Page, selector: string) {
  const isOnTop = (element: Element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  };
  await expect.poll(() => page.locator(selector).evaluate(isOnTop), `${selector} on top`).toBe(true);
}

async function lookAround(page: Page, place: Place) {
  await visit(page, place);
  await expectAccessible(page, place.shows);
  for (const tab of place.tabs ? await page.locator(place.shows).locator(place.tabs).all() : []) {
    await tab.click();
    await expectAccessible(page, place.shows);
  }
}

/** An answer of a model arrives and opens its dialog; Escape closes that alone. */
async function interrupt(page: Page, { shows }: Place) {
  await page.evaluate(() => window.showDramaResult!('Bericht', 'Die Antwort kam spät.', true));
  await expectOnTop(page, '#dramaResultModal');
  await page.keyboard.press('Escape');
  await expect(page.locator('#dramaResultModal')).toBeHidden();
  await expect(opened(page, shows)).toHaveCount(1);
}

async function tour(page: Page, places: Place[], meanwhile?: (place: Place) => Promise<void>) {
  for (const place of places) {
    await test.step(place.shows, async () => {
      await sheet(page).focus();
      await lookAround(page, place);
      await meanwhile?.(place);
      await leave(page, place);
      await expect(sheet(page)).toBeFocused();
    });
  }
}

test('only one drawer is open at a time, and Escape takes away one thing after the other, from the top', async ({ studio }) => {
  await studio.setViewportSize({ width: 1366, height: 768 });
  const openDrawers = opened(studio, drawers.map(({ shows }) => shows).join());
  for (const drawer of drawers) {
    await visit(studio, drawer);
    await expect(openDrawers).toHaveId(drawer.shows.slice(1));
  }

  for (const view of ['#coverStudioPanel', '#systemPanel'].map(placeOf)) {
    await visit(studio, placeOf('#commentsDrawer'));
    await visit(studio, view);
    await expect(openDrawers).toHaveCount(0);
    await leave(studio, view);
  }

  const [ribbon, drawer, universe] = [placeOf('[data-ribbon-panel=start]'), placeOf('#commentsDrawer'), placeOf('#universeDialog')];
  for (const place of [ribbon, drawer, universe]) await visit(studio, place);
  await studio.evaluate(() => {
    void window.customPrompt!('Frage', 'Wie heißt sie?');
  });
  await expect(studio.locator('#uPromptInput')).toBeFocused();
  await studio.evaluate(() => window.showDramaResult!('Bericht', 'Die Antwort kam spät.', true));
  await expect(studio.locator('#uPromptInput')).toBeFocused();

  // Beside a drawer this window has no room for the panel, which lies over the sheet then.
  const pile = ['#universalPromptModal', '#dramaResultModal', universe.shows, '.mobile-tools-open', drawer.shows, ribbon.shows];
  async function peekInto(...places: Place[]) {
    for (const place of places) {
      await visit(studio, place);
      await leave(studio, place);
    }
  }
  for (const [index, top] of pile.entries()) {
    if (top === '.mobile-tools-open') await peekInto(placeOf('#fileDropdownMenu'), placeOf('#pagePreviewView'));
    await expectOnTop(studio, top);
    await studio.keyboard.press('Escape');
    await expect(opened(studio, top)).toHaveCount(0);
    await expect(opened(studio, pile.join())).toHaveCount(pile.length - index - 1);
  }
  await expect(sheet(studio)).toBeFocused();
});

test('the letter after a dialog goes on in the sentence, however long its closing keeps the page busy', async ({ studio }) => {
  await studio.evaluate(() => window.EditorBridge!.setContent('<h1>Ebbe</h1><p>Der Nebel kam.</p>'));
  await studio.locator('#pagesStack p').click();
  await studio.keyboard.press('End');
  await studio.evaluate(() => void window.customPrompt!('Frage', 'Wie heißt sie?'));
  await expect(studio.locator('#uPromptInput')).toBeFocused();
  // Before the browser tells the editor of any selection.
  await studio.evaluate(() => {
    document.getElementById('uPromptCloseBtn')!.click();
    document.execCommand('insertText', false, ' Und');
  });
  await expect(studio.locator('#pagesStack p')).toHaveText('Der Nebel kam. Und');
});

test('a panel that is too wide to stand beside sheet and drawer still shows', async ({ studio }) => {
  await visit(studio, placeOf('#commentsDrawer'));
  for (const { steps, shows } of panels.toReversed()) {
    await visit(studio, panels.at(-1)!);
    await visit(studio, { shows, steps: steps.slice(0, 1) });
    await letTimePass(studio, 100);
    await expect(studio.locator(shows)).toBeVisible();
  }
});

test('panels, drawers and views can be read by everybody, and lead back to the text', async ({ studio }) => {
  await prepare(studio, 'dark', 1366);
  await expectAccessible(studio);
  for (const panel of panels) await test.step(panel.shows, () => lookAround(studio, panel));
  await tour(studio, [...drawers, ...ribbonTabs, ...views], place => interrupt(studio, place));
});

test('so can menus and popovers, and nothing covers them', async ({ studio }) => {
  await prepare(studio, 'default', 1366);
  await tour(studio, popovers, ({ shows }) => expectOnTop(studio, shows));
});

for (const [half, theme, width] of [
  [0, 'default', 1600],
  [1, 'dark', 1366],
] as const) {
  test(`so can dialogs, and none lies under an earlier one (${theme}, ${width} px)`, async ({ studio }) => {
    await prepare(studio, theme, width);
    const some = dialogs.filter((_, index) => index % 2 === half);
    await tour(studio, some, async place => {
      await expectOnTop(studio, place.shows);
      // A question stays above whatever comes later.
      if (!/^#(universal|dramaResult)/.test(place.shows)) await interrupt(studio, place);
    });
  });
}
