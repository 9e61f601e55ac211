import { expect, openStudio, test } from '../support/studio';

const body = 'body';

test('zen mode is the same sheet: what is typed there stands in the book, Escape saves and leads back', async ({ studio }) => {
  await studio.click('#pagesStack .page-editor');
  await studio.keyboard.press('Control+End');
  await studio.keyboard.press('Control+Alt+z');
  await expect(studio.locator('#zen')).toBeVisible();
  await expect(studio.locator('.topbar')).toBeHidden();
  const words = Number.parseInt((await studio.textContent('#zenStats'))!, 10);
  await studio.keyboard.type(' Im Zen');
  await studio.click('[data-zenbg=night]');
  await studio.keyboard.type(' geschrieben.');
  await expect(studio.locator('#zenStats')).toHaveText(new RegExp(`^${words + 3} Wörter`));
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#zen')).toBeHidden();
  await expect(studio.locator('#pagesStack .page-editor')).toBeFocused();
  await studio.reload();
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Im Zen geschrieben.');
});

test('while the text can’t be saved zen mode stays open and says so', async ({ studio }) => {
  await studio.click('#topbarZenBtn');
  const save = await studio.evaluateHandle(() => {
    const real = window.saveLocal;
    window.saveLocal = async () => false;
    return real;
  });
  await studio.click('#closeZen');
  await expect(studio.locator('#tk2-autosave-error')).toContainText('Zen-Modus bleibt offen');
  await expect(studio.locator(body)).toHaveClass(/zen-live-mode/);
  await studio.evaluate(real => {
    window.saveLocal = real;
  }, save);
  await studio.keyboard.press('Escape');
  await expect(studio.locator(body)).not.toHaveClass(/zen-live-mode/);
});

test('a book that could not be opened keeps nobody in zen mode', async ({ studio }) => {
  await studio.evaluate(() => {
    document.querySelector('#pagesStack')!.replaceChildren();
    window.TintenkateSession!.rebuilt();
  });
  await studio.click('#topbarZenBtn');
  await studio.click('#closeZen');
  await expect(studio.locator(body)).not.toHaveClass(/zen-live-mode/);
});

test('Escape answers a question first and leaves zen mode only afterwards', async ({ studio }) => {
  await studio.click('#topbarZenBtn');
  const answer = studio.evaluate(() => window.customConfirm!('Frage', 'Text'));
  await expect(studio.locator('#uConfirmBtn')).toBeFocused();
  await studio.keyboard.press('Escape');
  expect(await answer).toBe(false);
  await expect(studio.locator(body)).toHaveClass(/zen-live-mode/);
});

test('mood and size of the sheet last; a mood that nobody knows becomes the first one', async ({ studio }) => {
  await studio.evaluate(() => {
    localStorage.setItem('tintenkate.zenBg', 'sepia');
    localStorage.setItem('tintenkate.zenZoom', 'abc');
  });
  await openStudio(studio);
  await studio.click('#topbarZenBtn');
  await expect(studio.locator(body)).toHaveAttribute('data-zen-bg', 'noir');
  await studio.click('[data-zenbg=blue]');
  const width = () => studio.locator('#pagesStack .paper').evaluate(paper => paper.getBoundingClientRect().width);
  const before = await width();
  for (let step = 0; step < 11; step++) await studio.click('#zenZoomInBtn');
  await expect(studio.locator('#zenZoomLabel')).toHaveText('200%');
  expect(await width()).toBeGreaterThan(before * 1.5);
  await studio.reload();
  await studio.click('#topbarZenBtn');
  await expect(studio.locator('[data-zenbg=blue]')).toHaveClass(/active/);
  await expect(studio.locator('#zenZoomLabel')).toHaveText('200%');
});

test('Ctrl+Shift+P changes between sheet and printed pages, but not out of another field', async ({ studio }) => {
  await studio.locator('#worksSearchInput').focus();
  await studio.keyboard.press('Control+Shift+P');
  await studio.click('#pagesStack .page-editor');
  await expect(studio.locator(body)).not.toHaveClass(/page-preview-mode/);
  await studio.click('[data-ribbon-tab=start]');
  await studio.keyboard.press('Control+Shift+P');
  await expect(studio.locator(body)).toHaveClass(/page-preview-mode/);
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#pagesStack .page-editor')).toBeFocused();
  await expect(studio.locator(body)).not.toHaveClass(/page-preview-mode/);
});
