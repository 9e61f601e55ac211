import { readFile } from 'node:fs/promises';
import { addWork, openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, test } from '../support/studio';
import { refuseKeys, stored } from './planning';

test('a search finds stored, unopened and unsaved text, and a hit is selected also far inside a long book', async ({ studio: page }) => {
  await openWork(page, 'lang', `${longBook()}<p>Eine Quitte, noch eine QUITTE.</p>`);
  await addWork(page, { id: 'neu', title: 'Moorkind', pages: ['<h1>Torf</h1><p>Die Quitte fiel.</p>'] });
  await addWork(page, { id: 'leer', title: 'Ohne Text', pages: undefined });
  await openWork(page, 'offen', '<p>Anfang</p>');
  await typeAtEnd(page, ' Quitte');
  await page.click('#openUniverseBtn');
  await page.click('#uv-add-series');
  await page.keyboard.press('Enter');
  await page.locator('.uv-app-dialog input').fill(' Marsch ');
  await page.keyboard.press('Enter');
  await page.getByText('Werke zuordnen').click();
  const field = (workId: string, name: string) => page.locator(`[data-uv-work=${workId}] [data-field=${name}]`);
  for (const workId of ['lang', 'neu', 'leer', 'offen']) await field(workId, 'universeId').selectOption('universum-1');
  await field('lang', 'seriesId').selectOption({ label: 'Marsch' });
  await field('lang', 'position').fill('2');
  await page.locator('#uv-query').pressSequentially('quitte');
  await page.keyboard.press('Enter');
  await expect(page.locator('#uv-status')).toHaveText('4 Treffer in 4 Werken. 1 Werk ohne gespeicherten Text – bitte erneut importieren.');
  await expect(page.locator('.uv-hit b').last()).toHaveText('Das lange Buch · Marsch 2');

  await page.locator('.uv-hit').last().click();
  await expect.poll(() => page.evaluate(() => String(getSelection()))).toBe('QUITTE');
  await expect(page.getByText('Eine Quitte, noch eine').and(page.locator('#pagesStack p'))).toBeInViewport();

  await page.click('#openUniverseBtn');
  await page.fill('#uv-query', 'Lampe');
  await page.keyboard.press('Enter');
  await expect(page.locator('#uv-status')).toContainText('Die ersten 500 werden angezeigt');
  await expect(page.locator('.uv-hit')).toHaveCount(500);
  // A search that is overtaken by the next letter shows nothing.
  await page.evaluate(() => {
    const searching = window.UniverseStudio!.search();
    document.getElementById('uv-status')!.textContent = '';
    new MutationObserver((_, observer) => {
      observer.disconnect();
      document.getElementById('uv-query')!.dispatchEvent(new Event('input'));
    }).observe(document.getElementById('uv-status')!, { childList: true });
    return searching;
  });
  await expect(page.locator('#uv-status')).toHaveText('Suchtext geändert. Bitte Suche starten.');
  await expect(page.locator('.uv-hit')).toHaveCount(0);
});

test('universes go out as a file and come back, and a bad file or a full store changes nothing', async ({ studio: page }) => {
  await page.click('#openUniverseBtn');
  await page.getByText('Universumsdaten sichern').click();
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#uv-export')]);
  const data = JSON.parse(await readFile(await download.path(), 'utf8'));
  data.universes[0].name = 'Die Marsch';
  const pick = (content: unknown) =>
    page.setInputFiles('#uv-import', { name: 'u.json', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(content)) });
  await pick({ ...data, assignments: { a: { seriesId: 'R1' } } });
  await expect(page.locator('#uv-status')).toHaveText('Änderung nicht gespeichert: Ungültige Werkzuordnung.');
  await refuseKeys(page, 'tintenkate.universes');
  await pick(data);
  await expect(page.locator('#uv-status')).toContainText('Änderung nicht gespeichert: Der Speicher');
  await expect(page.locator('#uv-universe')).toHaveText('Erstes Universum');
  await refuseKeys(page, '');
  await pick(data);
  await expect(page.locator('#uv-universe')).toHaveText('Die Marsch');
  expect(await stored(page, 'universes.v1')).toEqual(data);
});
