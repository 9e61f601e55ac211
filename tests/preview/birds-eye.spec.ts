import { breakStore } from '../support/broken-store';
import { openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { difficultBook } from '../support/sample-pages';
import { expect, test } from '../support/studio';

test('six pages look like those of the page view, line by line, and can be turned and enlarged', async ({ studio }) => {
  await openWork(studio, 'schwer', difficultBook());
  await studio.evaluate(async () => {
    await window.showTintenkatePagePreview!();
    window.TintenkatePageNavigation!.setZoom(150);
    await window.openBirdEyeV3!();
  });
  const info = studio.locator('#beStandaloneInfo');
  await expect(info).toHaveText(/^ · Seiten 1–6 von \d+$/);
  await expect(studio.locator('#beStandalonePrev')).toBeDisabled();
  await studio.click('#beStandaloneNext');
  await expect(studio.locator('.be-paper-wrap[style]')).toHaveCount(6);
  const { copies, sources } = await studio.evaluate(() => {
    window.TintenkatePageNavigation!.setZoom(100);
    const linesOf = (page: Element) => {
      const range = new Range();
      range.selectNodeContents(page.firstElementChild!);
      const { left, top, width } = page.getBoundingClientRect();
      return [...range.getClientRects()].flatMap(line => [line.right - left, line.bottom - top].map(length => (length / width) * 560));
    };
    const pages = (selector: string) => [...document.querySelectorAll(selector)];
    return { copies: pages('.be-paper').flatMap(linesOf), sources: pages('#pagePreviewStack > *').slice(6, 12).flatMap(linesOf) };
  });
  expect(copies).toEqual(sources.map(place => expect.closeTo(place, -0.5)));

  // The zoom has changed the stack, so the copies are made once more; after that they are reused.
  for (const id of ['Prev', 'Next', 'Prev', 'Next', 'Next']) await studio.click(`#beStandalone${id}`);
  expect(await studio.evaluate(() => window.Tintenkate6SeitenLeistung!())).toMatchObject({
    cacheHits: 12,
    cachedPages: 12,
    invalidations: 1,
  });
  await studio.getByRole('button', { name: /^Seite 14/ }).click();
  await expect(info).toContainText('Seite 14 von');
  await studio.keyboard.press('Escape');
  await expect(info).toContainText('Seiten 13–18');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#birdEyeStandalone')).toBeHidden();
  await expect(studio.locator('#pagePreviewView')).toBeVisible();
});

test('the first pages stand while the book is being laid out, and a closed opening leaves the next one alone', async ({ studio }) => {
  await openWork(studio, 'lang', longBook());
  const seen = await studio.evaluate(async () => {
    const bar = () => `${document.querySelectorAll('.be-shell').length}${document.getElementById('beStandaloneInfo')!.textContent}`;
    const seen: string[] = [];
    let second: Promise<void> | undefined;
    const hook = () => {
      seen.push(`${bar()}|${document.querySelector<HTMLButtonElement>('#beStandaloneNext')!.disabled}`);
      if (seen.length !== 2) return;
      window.closeBirdEyeV3!();
      second = window.openTintenkateBirdEye!();
    };
    window.__tkOnPreviewBuildProgress = hook;
    await window.openTintenkateBirdEye!();
    await second;
    return { first: seen[0], live: seen[1], later: seen.at(-1), end: bar(), isHookBack: window.__tkOnPreviewBuildProgress === hook };
  });
  expect(seen).toEqual({
    first: '0|true',
    live: expect.stringMatching(/^(6 · Seiten 1–6 von \d+ \(wird noch berechnet …\)|0)\|/),
    later: expect.stringMatching(/^6 · Seiten 1–6 von \d+ \(wird noch berechnet …\)\|false$/),
    end: expect.stringMatching(/^6 · Seiten 1–6 von \d{3}$/),
    isHookBack: true,
  });
  await studio.click('#beStandaloneClose');
  await expect(studio.locator('#pagesStack')).toBeVisible();
});

test('a book that can’t be saved gets a message instead of pages, and the way back to the sheet', async ({ studio }) => {
  await openWork(studio, 'kurz', '<p>Der Nebel kam.</p>');
  await breakStore(studio, { writes: ['tintenkate.manuscriptModel.'] });
  await typeAtEnd(studio, ' Früh.');
  await studio.getByRole('button', { name: 'Ansicht' }).first().click();
  await studio.click('#menuViewBirdEye');
  await expect(studio.locator('.be-empty')).toContainText('Die Druckseiten konnten nicht');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#birdEyeStandalone')).toBeHidden();
  await expect(studio.locator('#pagesStack')).toBeVisible();
});
