// What an author has begun to write beside the text is stored nowhere yet.
import type { Page } from '@playwright/test';
import { standInModel, switchTo } from '../planning/planning';
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

/** A form: how it is opened, where the author writes, what the question before closing calls it, and how it is given up. */
const forms: { open: string[]; field: string; name?: string; giveUp?: string; dialog?: boolean }[] = [
  { open: ['#rechercheToggleBtn'], field: '#rechercheNoteInput', name: 'Angefangene Notiz in der Recherche' },
  { open: ['#kofferraumToggleBtn'], field: '#kofferraumManualInput', name: 'Angefangener Text im Kofferraum' },
  {
    open: ['#testleserToggleBtn', '#addTestleserFeedbackBtn'],
    field: '#testleserTextInput',
    name: 'Angefangenes Feedback',
    giveUp: '#cancelFeedbackBtn',
  },
  { open: ['#novelNavBtn'], field: '#novelIdea', name: 'Angefangene Kapitelidee' },
  { open: ['#coachNavBtn'], field: '#coachPromptInput' },
  {
    open: ['#dramaNavBtn', '#addTimelineEventBtn'],
    field: '#tlEventDescInput',
    name: 'Angefangenes Ereignis der Zeitleiste',
    giveUp: '#cancelTimelineEventBtn',
  },
  {
    open: ['#dramaNavBtn', '#addSubplotBtn'],
    field: '#subplotDescInput',
    name: 'Angefangener Handlungsstrang',
    giveUp: '#cancelSubplotBtn',
  },
  {
    open: ['[data-ribbon-tab=insert]', '#openTiteleiModalBtn'],
    field: '#titeleiSubtitleInput',
    name: 'Angefangene Titelei',
    giveUp: '#titeleiModal [data-close]',
    dialog: true,
  },
];

/** Opens the studio as in the desktop window. */
async function hearOfClosing(page: Page) {
  await page.addInitScript(() => {
    const tintenkateLifecycle = { onPrepareClose: (prepareClose: unknown) => Object.assign(window, { prepareClose }) };
    Object.assign(window, { tintenkateLifecycle });
  });
  await openStudio(page);
}

const whatEnds = (page: Page) => page.evaluate<true | { ends: string }>('prepareClose()');

test('before the window closes it names what is half written, and nothing that was only opened, stored or given up', async ({ studio }) => {
  await hearOfClosing(studio);
  await openWork(studio, 'b', '<p>Zweites Buch</p>');
  await openWork(studio, 'a', '<p>Erstes Buch</p>');
  for (const { open, field, name, giveUp } of forms) {
    for (const step of open) await studio.click(step);
    expect(await whatEnds(studio), field).toBe(true);
    await studio.fill(field, 'halb');
    expect(await whatEnds(studio), field).toEqual(name ? { ends: `• ${name}` } : true);
    if (giveUp) await studio.locator(giveUp).first().click();
    else await studio.fill(field, '');
    expect(await whatEnds(studio), field).toBe(true);
  }
});

test('what is half written beside the text waits for its own volume, and is named also from another one', async ({ studio }) => {
  await hearOfClosing(studio);
  await openWork(studio, 'b', '<p>Zweites Buch</p>');
  await openWork(studio, 'a', '<p>Erstes Buch</p>');
  const beside = forms.filter(({ dialog }) => !dialog);
  for (const { open, field } of beside) {
    for (const step of open) await studio.click(step);
    await studio.fill(field, 'halb');
  }
  const texts = () =>
    studio.evaluate(
      fields => fields.map(field => document.querySelector<HTMLInputElement>(field)!.value),
      beside.map(({ field }) => field),
    );
  await switchTo(studio, 'b');
  expect(await texts()).toEqual(beside.map(() => ''));
  await expect(studio.locator('#novelIdeaCount')).toHaveText('0/500');
  const names = beside.flatMap(({ name }) => (name ? [name] : []));
  const named = async () =>
    Object.values(await whatEnds(studio))
      .join()
      .split('\n')
      .sort();
  expect(await named()).toEqual(names.map(name => `• ${name} („Das lange Buch“)`).sort());
  await switchTo(studio, 'a');
  expect(await texts()).toEqual(beside.map(() => 'halb'));
  expect(await named()).toEqual(names.map(name => `• ${name}`).sort());
  await switchTo(studio, 'b');
  await studio.evaluate(() => window.saveAllWorks!(window.loadAllWorks!().filter(({ id }) => id !== 'a')));
  expect(await whatEnds(studio)).toBe(true);
});

test('the generator’s choices belong to the volume for which they were made', async ({ studio }) => {
  await openWork(studio, 'b', '<p>Zweites Buch</p>');
  await openWork(studio, 'a', '<p>Erstes Buch</p>');
  const choices = () =>
    studio.evaluate(() => [
      document.querySelector<HTMLSelectElement>('#novelTense')!.selectedIndex,
      ...Array.from(document.querySelectorAll('.novel-pill.active, .novel-chip.active'), pill => pill.textContent),
    ]);
  await studio.click('#novelNavBtn');
  await studio.selectOption('#novelTense', { index: 1 });
  await studio.getByRole('button', { name: 'Geruch' }).click();
  await studio.getByRole('button', { name: 'Spannend' }).click();
  await switchTo(studio, 'b');
  expect(await choices()).toEqual([0, 'Spannend']);
  await switchTo(studio, 'a');
  expect(await choices()).toEqual([1, 'Geruch']);
});

test('what the author has changed in a generated chapter waits for its volume and goes only when she says so', async ({ studio }) => {
  await hearOfClosing(studio);
  await openWork(studio, 'b', '<p>Zweites Buch</p>');
  await openWork(studio, 'a', '<h2>Eins</h2><p>Es regnet.</p>');
  const reply = await standInModel(studio);
  const text = studio.locator('#novelPreviewText');
  const generate = async (answer: string) => {
    await studio.click('#continueNextChapterBtn');
    await reply(answer);
  };
  await studio.click('#novelNavBtn');
  await generate('Da fiel ein Schuss.');
  await expect(text).toHaveValue(/Schuss/);
  expect(await whatEnds(studio)).toBe(true);
  await text.fill('Da fielen zwei Schüsse.');
  const ends = '• Deine Änderungen an der Kapitelvorschau';
  expect(await whatEnds(studio)).toEqual({ ends });
  await switchTo(studio, 'b');
  await expect(text).toBeHidden();
  expect(await whatEnds(studio)).toEqual({ ends: `${ends} („Das lange Buch“)` });
  await generate('Niemand kam.');
  await studio.click('#btnDiscardNovelPreview');
  await switchTo(studio, 'a');
  await expect(text).toBeVisible();
  for (const button of ['#btnDiscardNovelPreview', '#continueNextChapterBtn']) {
    await studio.click(button);
    await studio.click('#uConfirmCancelBtn');
    await expect(text).toHaveValue('Da fielen zwei Schüsse.');
  }
  await studio.click('#btnInsertNovelPreview');
  await studio.click('#uAlertOkBtn');
  await expect(studio.locator('#pagesStack')).toContainText('Da fielen zwei Schüsse.');
  expect(await whatEnds(studio)).toBe(true);
  await generate('Stille.');
  await text.fill('Nichts.');
  await studio.click('#btnDiscardNovelPreview');
  await studio.click('#uConfirmBtn');
  await expect(text).toBeHidden();
  expect(await whatEnds(studio)).toBe(true);
});
