import { openWork } from '../support/library';
import { expect, test } from '../support/studio';
import { pull, standInModel, stored, switchTo } from './planning';

test('a switch in the middle of a form, a drag, a question or a request carries nothing into the other work', async ({ studio: page }) => {
  await openWork(page, 'b', '<p>Zweites Buch</p>');
  const untouched = await stored(page, 'codex.b');
  await openWork(page, 'a', '<p>Erstes Buch</p>');
  const reply = await standInModel(page);
  const thereAndBack = async (inB: () => Promise<unknown>) => {
    await switchTo(page, 'b');
    await inB();
    await switchTo(page, 'a');
  };

  await page.click('#codexNavBtn');
  await page.click('#node_denkbrettBoard_we_1');
  await page.fill('#editWorldTitle', 'Sielhaus');
  await page.click('#btnAiGenerateWorld');
  await page.click('#uConfirmBtn');
  await thereAndBack(async () => {
    await expect(page.locator('#worldEntityModal')).toBeHidden();
    await expect(page.locator('#denkbrettBoard')).not.toContainText('Sielhaus');
    await reply('{"desc": "Backstein"}');
    await expect(page.locator('#btnAiGenerateWorld')).toBeEnabled();
  });
  await pull(page, page.locator('#node_denkbrettBoard_c_1'), 40, 80);
  await thereAndBack(() => page.mouse.up());

  await page.click('#dramaNavBtn');
  // No card lies in this strand, in either work.
  await page.click('[data-filter=sp_c]');
  await expect(page.locator('.storycard-item')).toHaveCount(0);
  await page.locator('.btn-del-sp').first().click();
  await thereAndBack(async () => {
    await page.click('#uConfirmBtn');
    await expect(page.locator('.storycard-item')).toHaveCount(1);
  });
  await page.locator('[data-tl-id=tl_1]').getByTitle('Bearbeiten').click();
  await page.fill('#tlEventTitleInput', 'Die Flut');
  await page.click('#scanTimelineAiBtn');
  await page.click('#checkDramaturgyBtn');
  await thereAndBack(async () => {
    await expect(page.locator('#timelineEventInputWrap')).toBeHidden();
    await expect(page.locator('#dramaResultModal')).toBeHidden();
    await reply('[{"title": "Aus dem ersten Buch"}]');
    await reply('Über das erste Buch');
    await expect(page.locator('#scanTimelineAiBtn')).toBeEnabled();
    await expect(page.locator('#dramaResultModal')).toBeHidden();
  });
  await page.click('#saveTimelineEventBtn');

  await page.click('#rechercheToggleBtn');
  await page.fill('#rechercheNoteInput', 'Quitten');
  await page.click('#rechercheAddNoteBtn');
  await expect(page.locator('#rechercheNoteInput')).toHaveValue('');
  await page.fill('#rechercheNoteInput', 'halb getippt');
  await thereAndBack(async () => {
    await expect(page.locator('#rechercheItemsList')).toHaveText('Noch kein Recherche-Material in dieser Kategorie.');
    await expect(page.locator('#rechercheNoteInput')).toHaveValue('');
  });
  await expect(page.locator('.recherche-item-text')).toHaveText('Quitten');
  await expect(page.locator('#rechercheNoteInput')).toHaveValue('halb getippt');

  expect(await stored(page, 'codex.b')).toEqual(untouched);
  expect([await stored(page, 'timeline.b'), await stored(page, 'subplots.b')]).toEqual([null, null]);
  expect(await stored(page, 'codex.a')).toMatchObject({ chars: [{ x: 20 }], worldEntities: [{ name: 'Sielhaus' }] });
  expect(await stored(page, 'timeline.a')).toMatchObject([{ id: 'tl_1', title: 'Die Flut' }, { id: 'tl_2' }]);
});
