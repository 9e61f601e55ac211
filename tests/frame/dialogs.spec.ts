/*
 * Checks the alert, confirm and prompt dialogs, which answer through promises, and above all who
 * gets the keyboard while one is open. The tests start a dialog inside the page without awaiting
 * it, operate it from outside, and await the answer last; awaiting it earlier would block, because
 * nobody would have pressed a button yet. The last test puts the progress display of the PDF
 * export to the same proof.
 */
import { expect, test } from '../support/studio';

test('two questions at once: each call gets the answer to its own words', async ({ studio }) => {
  // Both calls are made in the same turn, so the second question has to queue behind the first and
  // keep its own labels and its danger colour.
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
    // The notice is not awaited, so the question is asked while it still lies in front. Enter may
    // close the notice but must leave the question open, which Escape then answers with false.
    window.customAlert!('Hinweis', 'Text');
    return window.customConfirm!('Alles löschen?', 'Text');
  });
  await expect(studio.locator('#uAlertOkBtn')).toBeFocused();
  await studio.keyboard.press('Enter');
  await expect(studio.locator('#uConfirmBtn')).toBeFocused();
  await studio.keyboard.press('Escape');
  expect(await answer).toBe(false);
});

test('Enter presses the button that wears the focus ring: yes at first, but no where something is lost or leaves the machine', async ({
  studio,
}) => {
  // Opens one question, waits until the expected button has the focus, presses the keys in turn
  // and returns the answer. Both true and 'consent' must put the focus on the cancel button, while
  // false puts it on the confirm button.
  const press = async (danger: boolean | 'consent', ...keys: string[]) => {
    const answer = studio.evaluate(danger => window.customConfirm!('Frage', '', undefined, undefined, danger), danger);
    await expect(studio.locator(danger ? '#uConfirmCancelBtn' : '#uConfirmBtn')).toBeFocused();
    for (const key of keys) await studio.keyboard.press(key);
    return answer;
  };
  expect(await press(true, 'Enter')).toBe(false);
  expect(await press('consent', 'Enter')).toBe(false);
  // From the cancel button, one Tab leads to the confirm button, so consent takes a deliberate
  // step. Two lines below, Shift+Tab goes the opposite way.
  expect(await press('consent', 'Tab', 'Enter')).toBe(true);
  expect(await press(false, 'Enter')).toBe(true);
  expect(await press(false, 'Shift+Tab', 'Enter')).toBe(false);
  expect(await press(false, 'Escape')).toBe(false);
});

test('a question that comes while the author writes waits for a pause, and her next keys still reach the text', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  await sheet.click();
  await studio.keyboard.press('Control+End');
  await studio.clock.install();
  // The clock stands still from here on, so the pause that the question waits for passes only when
  // the test runs it forward.
  await studio.clock.pauseAt(Date.now() + 60_000);
  await studio.keyboard.type('Sie schrieb');
  const answer = studio.evaluate(() => window.customConfirm!('Kapitel löschen?', '', 'Löschen', 'Behalten'));
  await studio.keyboard.type(' weiter');
  await expect(studio.locator('#universalConfirmModal')).toBeHidden();
  await studio.clock.runFor(1500);
  await studio.locator('#universalConfirmModal').waitFor();
  // She has not looked up yet.
  await studio.keyboard.type(' und weiter.');
  // With the question already visible, this Enter must still make a new paragraph and not confirm
  // the deletion.
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Bis hierher.');
  await expect(sheet).toContainText('Sie schrieb weiter und weiter.Bis hierher.');
  // After another 1.5 seconds without a key, the dialog may take the focus, and from then on
  // Escape belongs to it.
  await studio.clock.runFor(1500);
  await expect(studio.locator('#uConfirmBtn')).toBeFocused();
  await studio.keyboard.press('Escape');
  expect(await answer).toBe(false);
  await studio.keyboard.type(' Und weiter.');
  await expect(sheet).toContainText('Bis hierher. Und weiter.');
});

test('what a dialog says is text, never markup, and an empty answer is not a refusal', async ({ studio }) => {
  const answer = studio.evaluate(() => window.customPrompt!('<img src=x onerror=alert(1)>', 'Zeile 1\nZeile 2 & <b>fett</b>', 'Vorschlag'));
  await expect(studio.locator('#uPromptTitle')).toHaveText('<img src=x onerror=alert(1)>');
  // No child element may arise in the dialog from the angle brackets; the title above must show
  // them literally.
  expect(await studio.locator('#uPromptModal *, #universalPromptModal img, #universalPromptModal b').count()).toBe(0);
  await expect(studio.locator('#uPromptInput')).toBeFocused();
  // One Backspace empties the field because the suggestion is selected as a whole. Enter then
  // yields an empty string, which callers must tell apart from a cancelled prompt.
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
  // Waiting for the alert's promise makes sure that the first Escape has been dealt with before
  // the ribbon is examined.
  await closed;
  await expect(studio.locator('.ribbon')).toHaveClass(/ribbon-open/);
  await studio.keyboard.press('Escape');
  await expect(studio.locator('.ribbon')).not.toHaveClass(/ribbon-open/);
});

test('no shortcut opens anything behind a question', async ({ studio }) => {
  const answer = studio.evaluate(() => window.customConfirm!('Frage', ''));
  await expect(studio.locator('#uConfirmBtn')).toBeFocused();
  // These keys would open the search or switch the view if they got past the dialog; the checks
  // below look for both effects.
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

test('what is typed while a PDF is made changes no text behind it, and afterwards she writes on', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  await studio.evaluate(() => window.EditorBridge!.setContent(`<p>Text.</p>${'<p></p>'.repeat(99)}`));
  await sheet.press('Control+Home');
  await studio.click('#saveBtn');
  // The display is ended in two ways, by the program and by Escape, and both must hand the focus
  // back to the sheet.
  for (const ends of [() => studio.evaluate(() => window.hidePdfExportProgress!()), () => studio.keyboard.press('Escape')]) {
    await studio.evaluate(() => window.showPdfExportProgress!());
    await studio.keyboard.type('Ist es bald so weit?');
    await studio.keyboard.press('Enter');
    await expect(studio.locator('#tkPdfExportProgress')).toBeVisible();
    await expect(sheet).toHaveText('Text.');
    // The 99 empty paragraphs make the book long enough to scroll, so a key that slipped through
    // would show as a moved page.
    expect(await studio.evaluate(() => scrollY), 'the blank pages nothing').toBe(0);
    await ends();
    await expect(studio.locator('#tkPdfExportProgress')).toBeHidden();
    await expect(sheet).toBeFocused();
  }
});
