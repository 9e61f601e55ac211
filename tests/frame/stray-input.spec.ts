import type { Page } from '@playwright/test';
import { openTab, select, sheetHtml } from '../support/ribbon';
import { expect, test } from '../support/studio';

const text = '<p>Der Nebel kam.</p><p>Ende.</p>';
const picture =
  '<img src="data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==">';

const middleOf = async (page: Page, selector: string) => {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
  return [x + width / 2, y + height / 2] as const;
};

test('what is selected stays in the text when it is cut or dragged from elsewhere, and a held key doesn’t go on in it', async ({
  studio: page,
}) => {
  await openTab(page, 'insert', text);
  await select(page, 'Nebel', 'Nebel');
  await page.locator('#fileMenuBtn').focus();
  for (const keys of ['Control+x', 'Shift+Delete']) await page.keyboard.press(keys);
  expect(await sheetHtml(page)).toBe(text);

  await page.keyboard.press('Control+f');
  await page.locator('#pagesStack p >> nth=0').dblclick({ position: { x: 60, y: 10 } });
  expect(await page.evaluate(() => String(getSelection()).trim())).toBe('Nebel');
  const word = await page.evaluate(() => {
    const { x, y, width, height } = getSelection()!.getRangeAt(0).getBoundingClientRect();
    return [x + width / 2, y + height / 2] as const;
  });
  await page.mouse.move(...word);
  await page.mouse.down();
  await page.mouse.move(word[0] + 20, word[1] + 10, { steps: 4 });
  await page.mouse.move(...(await middleOf(page, '#findInput')), { steps: 4 });
  await page.mouse.up();
  await expect(page.locator('#findInput')).toHaveValue(/Nebel/);
  expect(await sheetHtml(page)).toBe(text);

  await select(page, 'Nebel', 'Nebel');
  await page.evaluate(() => void window.customConfirm!('Frage', 'Wirklich?'));
  await expect(page.locator('#uConfirmBtn')).toBeFocused();
  for (let times = 0; times < 4; times++) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  await expect(page.locator('#pagesStack .page-editor')).toBeFocused();
  expect(await sheetHtml(page)).toBe(text);
});

test('a letter typed on a picture or divider begins a paragraph behind it', async ({ studio: page }) => {
  for (const [block, sign] of [
    [picture, '▣'],
    ['<div class="scene-divider">***</div>', '(***)'],
  ]) {
    await openTab(page, 'insert', `<p>Deich</p>${block}<p>Möwe</p>`);
    await select(page, 'Möwe');
    await page.keyboard.press('ArrowLeft');
    await page.keyboard.type('"Ja');
    expect(await sheetHtml(page)).toBe(`<p>Deich</p>${sign}<p>„Ja</p><p>Möwe</p>`);
    await page.keyboard.press('Control+z');
    expect(await sheetHtml(page)).toBe(`<p>Deich</p>${sign}<p>Möwe</p>`);
  }
});

test('in an ordinary browser too the right button cuts and pastes, and the letters after it are text', async ({
  studio: page,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openTab(page, 'insert', text.replace('Nebel', '<em>Nebel</em>'));
  const opensBrowserMenu = () => document.body.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(await page.evaluate(opensBrowserMenu)).toBe(false);
  const word = page.locator('#pagesStack em');
  await word.dblclick();
  await word.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Ausschneiden' }).click();
  await expect.poll(() => sheetHtml(page)).toBe('<p>Der  kam.</p><p>Ende.</p>');
  await page.locator('#pagesStack p').last().click({ button: 'right' });
  await page.keyboard.press('End');
  await page.locator('#pagesStack p').last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Einfügen' }).click();
  await expect.poll(() => sheetHtml(page)).toContain('<em>Nebel</em>');
});
