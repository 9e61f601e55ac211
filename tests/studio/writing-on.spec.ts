// The author types without looking up. Whatever comes meanwhile waits for her, and every letter stands in the book.
import { standInModel, stored } from '../planning/planning';
import { openWork } from '../support/library';
import { RelayBridge } from '../support/relay-bridge';
import { expect, openStudio, serveProgram, test } from '../support/studio';

test('who types on from the first moment finds every letter in the book, and no key has answered a question', async ({ context, page }) => {
  await serveProgram(context, { asksForPath: true });
  const relay = await RelayBridge.open(context);
  await context.addInitScript(() => {
    const hear = (name: string) => [name, (listener: unknown) => Reflect.set(window, `push${name}`, listener)];
    window.desktopSetup = Object.fromEntries(['onStatus', 'onProgress', 'onFinished', 'onError'].map(hear));
  });
  await openStudio(page);
  const sheet = page.locator('#pagesStack .page-editor');
  const dialogs = page.locator('[role=dialog][aria-modal=true], [role=alertdialog]').filter({ visible: true });

  // The roadmap's question comes by itself.
  await expect(page.getByText('Wie möchtest du gerade arbeiten?')).toBeVisible();
  await page.keyboard.type('Guten Morgen sagte er. ');
  await expect(dialogs).toHaveCount(0);
  await expect(sheet).toContainText('Guten Morgen sagte er.');

  await openWork(page, 'a', '<p>Text.</p>');
  const realModels = await page.evaluateHandle(() => window.callAiTask!);
  const reply = await standInModel(page);
  await page.click('#codexNavBtn');
  await page.click('#node_denkbrettBoard_we_1');
  await page.click('#btnAiGenerateWorld');
  await page.getByRole('button', { name: 'Meine Texte ersetzen' }).click();
  await page.keyboard.press('Escape');
  await sheet.click();
  await page.keyboard.press('Control+End');
  let text = 'Text.';
  const write = async (words: string) => {
    await page.keyboard.type(words);
    text += words;
  };
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  await write(' Sie ging');
  await reply('{"desc": "Eine Ruine"}');
  await realModels.evaluate(ask => void (window.callAiTask = ask));
  await write(' zum See');
  await page.evaluate(() => Reflect.get(window, 'pushonStatus')({ msg: 'Lade …' }));
  await write(' und sah');
  const answer = page.evaluate(() => window.customConfirm!('Neu starten?', ''));
  await write(' hinaus: was??? ');
  await expect(dialogs).toHaveCount(0);

  await page.clock.runFor(1500);
  await expect(dialogs).not.toHaveCount(0);
  await write(' Es war spät.');
  await expect(sheet).toHaveText(text);
  await page.clock.resume();
  expect((await stored(page, 'codex.a')).worldEntities[0]).toMatchObject({ name: 'Schloss Ravencrest', desc: 'Eine Ruine' });

  // Now she looks up. Her next Enter sends nothing out of the house either.
  await expect.poll(() => page.evaluate(() => document.activeElement!.closest('[role=alertdialog]')?.id)).toBeTruthy();
  for (const title of ['Weltenbauer', 'Neu starten?', 'Online-KI verwenden']) {
    await expect(dialogs.filter({ hasText: title })).toBeVisible();
    await page.keyboard.press('Enter');
  }
  expect(await answer).toBe(true);
  expect(relay.sent).toEqual([]);
  await page.click('text=Im Hintergrund fortsetzen');
  await write(' Gute Nacht.');
  await expect(sheet).toHaveText(text);
});

test('the sentence after a stored form stands in the text, not in the next form, and never under the panel', async ({ studio: page }) => {
  const sheet = page.locator('#pagesStack .page-editor');
  await openWork(page, 'a', '<p>Text.</p>');
  const forms = {
    TimelineEvent: ['#dramaNavBtn', '#tlEventTitleInput'],
    Subplot: ['#dramaNavBtn', '#subplotTitleInput'],
    TestleserFeedback: ['#testleserToggleBtn', '#testleserTextInput'],
  };
  const buttons = (form: string) => [`#add${form}Btn`, `#save${form.replace('Testleser', '')}Btn`] as const;
  for (const [form, [place, field]] of Object.entries(forms)) {
    const [add, save] = buttons(form);
    // As if to take a passage over into the form.
    await sheet.press('Control+a');
    await page.click(place!);
    await page.click(add);
    await page.keyboard.type('Brand');
    await page.click(save);
    await page.keyboard.type(' Und dann.');
    await expect(page.locator(field!)).toBeHidden();

    await page.click(add);
    await page.keyboard.type('Flut');
    await page.focus(save);
    await page.keyboard.press('Enter');
    await expect(page.locator(add), 'who works by keys finds the button').toBeFocused();
  }
  const text = 'Text. Und dann. Und dann. Und dann.';
  await expect(sheet).toHaveText(text);

  await page.setViewportSize({ width: 620, height: 700 });
  for (const form of ['TestleserFeedback', 'Subplot', 'TimelineEvent']) {
    const [add, save] = buttons(form);
    if (form === 'Subplot') await page.selectOption('#quickToolSelect', 'drama');
    await page.click(add);
    await page.keyboard.type('Ebbe');
    await page.click(save);
    await page.keyboard.type(' Unsichtbar.');
    await expect(sheet).toHaveText(text);
  }
});
