import { expect, test } from '../support/studio';

test('two questions at once: each call gets the answer to its own words', async ({ studio }) => {
  const answers = studio.evaluate(() =>
    Promise.all([window.customConfirm!('Erste', 'a'), window.customConfirm!('Zweite', 'b', 'Löschen', 'Behalten', true)]),
  );
  await expect(studio.locator('#uConfirmTitle')).toHaveText('Erste');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#uConfirmTitle')).toHaveText('Zweite');
  await expect(studio.locator('#uConfirmBtn')).toHaveCSS('background-color', 'rgb(168, 61, 49)');
  await studio.click('#uConfirmCancelBtn');
  expect(await answers).toEqual([true, false]);

  // A key for the notice in front is no answer to a question that comes meanwhile.
  const answer = studio.evaluate(async () => {
    window.customAlert!('Hinweis', 'Text');
    return window.customConfirm!('Alles löschen?', 'Text');
  });
  await expect(studio.locator('#uAlertOkBtn')).toBeFocused();
  await studio.keyboard.press('Enter');
  await expect(studio.locator('#uConfirmCancelBtn')).toBeFocused();
  await studio.keyboard.press('Escape');
  expect(await answer).toBe(false);
});

test('Enter on the focused refusal deletes nothing; elsewhere it confirms', async ({ studio }) => {
  const press = async (isDanger: boolean, key: string) => {
    const answer = studio.evaluate(danger => window.customConfirm!('Frage', '', undefined, undefined, danger), isDanger);
    await expect(studio.locator('#uConfirmCancelBtn')).toBeFocused();
    await studio.keyboard.press(key);
    return answer;
  };
  expect(await press(true, 'Enter')).toBe(false);
  expect(await press(false, 'Enter')).toBe(true);
  expect(await press(false, 'Escape')).toBe(false);
  expect(await press(false, 'Space')).toBe(false);
});

test('whoever is interrupted while writing deletes nothing by the next Enter and types on afterwards', async ({ studio }) => {
  await studio.click('#pagesStack .page-editor');
  await studio.keyboard.press('Control+End');
  const answer = studio.evaluate(async () => {
    const asked = window.customConfirm!('Kapitel löschen?', '', 'Löschen', 'Behalten', true);
    // The caret is still in the sheet for a moment.
    await new Promise(resolve => setTimeout(resolve));
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    return asked;
  });
  expect(await answer).toBe(false);
  const notice = studio.evaluate(() => window.customAlert!('Hinweis', 'Text'));
  await expect(studio.locator('#uAlertOkBtn')).toBeFocused();
  await studio.keyboard.press('Enter');
  await notice;
  await studio.keyboard.type('Und weiter.');
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Und weiter.');
});

test('what a dialog says is text, never markup, and an empty answer is not a refusal', async ({ studio }) => {
  const answer = studio.evaluate(() => window.customPrompt!('<img src=x onerror=alert(1)>', 'Zeile 1\nZeile 2 & <b>fett</b>', 'Vorschlag'));
  await expect(studio.locator('#uPromptTitle')).toHaveText('<img src=x onerror=alert(1)>');
  expect(await studio.locator('#uPromptModal *, #universalPromptModal img, #universalPromptModal b').count()).toBe(0);
  await expect(studio.locator('#uPromptInput')).toBeFocused();
  await studio.keyboard.press('Backspace');
  await studio.keyboard.press('Enter');
  expect(await answer).toBe('');
});

test('Escape closes only what lies on top and leaves the ribbon open until then', async ({ studio }) => {
  await studio.click('[data-ribbon-tab=insert]');
  await expect(studio.locator('.ribbon')).toHaveClass(/ribbon-open/);
  const closed = studio.evaluate(() => window.customAlert!('Hinweis', 'Text'));
  await expect(studio.locator('#uAlertOkBtn')).toBeFocused();
  await studio.keyboard.press('Escape');
  await closed;
  await expect(studio.locator('.ribbon')).toHaveClass(/ribbon-open/);
  await studio.keyboard.press('Escape');
  await expect(studio.locator('.ribbon')).not.toHaveClass(/ribbon-open/);
});

test('no shortcut opens anything behind a question', async ({ studio }) => {
  const answer = studio.evaluate(() => window.customConfirm!('Frage', ''));
  await expect(studio.locator('#uConfirmCancelBtn')).toBeFocused();
  for (const keys of ['Control+f', 'Control+Shift+P', 'Control+Alt+z']) await studio.keyboard.press(keys);
  await studio.keyboard.press('Escape');
  expect(await answer).toBe(false);
  await expect(studio.locator('#findReplaceModal')).toBeHidden();
  await expect(studio.locator('body')).not.toHaveClass(/page-preview-mode|zen-live-mode/);
  // A tool panel that lies over the sheet in a narrow window asks nothing.
  await studio.setViewportSize({ width: 1000, height: 800 });
  await studio.click('#lektorNavBtn');
  await studio.keyboard.press('Control+f');
  await expect(studio.locator('#findInput')).toBeFocused();
});

test('a question can be answered while a modal dialog is open, and Escape closes only the question', async ({ studio }) => {
  await studio.evaluate(() => document.body.appendChild(Object.assign(document.createElement('dialog'), { id: 'below' })).showModal());
  const confirmed = studio.evaluate(() => window.customConfirm!('Frage', 'Weiter?'));
  await studio.locator('#uConfirmBtn').click();
  expect(await confirmed).toBe(true);
  const declined = studio.evaluate(() => window.customConfirm!('Frage', 'Weiter?'));
  await expect(studio.locator('#uConfirmCancelBtn')).toBeFocused();
  await studio.keyboard.press('Escape');
  expect(await declined).toBe(false);
  await expect(studio.locator('#below')).toBeVisible();
});
