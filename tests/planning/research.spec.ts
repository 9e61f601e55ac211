import type { Page } from '@playwright/test';
import { breakStore } from '../support/broken-store';
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';
import { dismiss, sheet, standInModel } from './planning';

const titles = (page: Page) => page.locator('.recherche-item > header > b');
const file = (name: string, mimeType: string, content: string | Buffer) => ({ name, mimeType, buffer: Buffer.from(content) });

test('research is kept, found, inserted and deleted, also what the assistant and other rooms add', async ({ studio: page }) => {
  page.on('dialog', box => void box.accept());
  await openWork(page, 'a', '<p>Text</p>');
  const reply = await standInModel(page);
  await page.click('#rechercheToggleBtn');
  await page.click('[data-addtab=link]');
  await page.fill('#recLinkUrl', 'www.pegel.example/1962');
  await page.click('#recAddLinkBtn');
  await page.click('[data-addtab=source]');
  await page.fill('#recSourceTitle', 'Chronik');
  await page.fill('#recSourceAuthor', 'Tedsen');
  await page.click('#recAddSourceBtn');
  await page.click('#rechercheAiBtn');
  await page.fill('#rechercheAiPromptInput', 'Siele');
  await page.click('#startRechercheAiBtn');
  expect(await reply('Sie schließen von selbst.')).toMatchObject({ task: 'research', prompt: expect.stringContaining('THEMA: "Siele"') });
  await page.click('#saveAiRechercheBtn');
  await expect(page.locator('#rechercheAiModal')).toBeHidden();
  await page.evaluate(() =>
    Promise.all(['Eins', 'Zwei'].map(title => window.addResearchNote!({ id: 'x', type: 'idea', title, text: '' }))),
  );
  await expect(titles(page)).toHaveText(['💡 Zwei', '💡 Eins', '📝 Recherche: Siele', '📚 Chronik', '🔗 pegel.example']);
  await expect(page.locator('.recherche-item-link-btn')).toHaveAttribute('href', 'https://www.pegel.example/1962');

  await page.fill('#rechercheSearchInput', 'tEDSEN');
  await expect(titles(page)).toHaveText(['📚 Chronik']);
  await page.click('.btn-rec-insert');
  await expect(sheet(page)).toContainText('(Tedsen, Chronik)');
  await page.locator('.recherche-item').getByTitle('Löschen').click();
  await expect(page.locator('#rechercheItemsList')).toHaveText('Keine Treffer für diese Suche.');
  await page.fill('#recSourceTitle', 'Deichordnung');
  await page.click('#recAddSourceBtn');
  await expect(titles(page).first()).toHaveText('📚 Deichordnung');
  await expect(titles(page)).toHaveCount(5);
  await sheet(page).click();
  await page.keyboard.press('Escape');
  await expect(page.locator('#rechercheDrawer')).not.toHaveClass(/active/);
});

test('files outlive a restart, and none of them runs as the studio', async ({ studio: page, context }) => {
  await openWork(page, 'a', '<p>Text</p>');
  const trap = '<svg xmlns="http://www.w3.org/2000/svg"><script>localStorage.setItem("gelaufen", "ja")</script></svg>';
  await page.evaluate(() =>
    window.dbSet!('tintenkate.research.a', [
      { id: '1', type: 'link', title: 'Falle', url: 'javascript:alert(1)' },
      { id: '2', type: 'image', title: 'Verloren', blob: {} },
    ]),
  );
  await page.click('#rechercheToggleBtn');
  await expect(titles(page)).toHaveCount(2);
  await page.setInputFiles('#rechercheFileInput', [
    file('karte.png', 'image/png', await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 30 } })),
    file('falle.svg', 'image/svg+xml', trap),
    file('akte.docx', 'application/zip', 'PK'),
  ]);
  await expect(titles(page)).toHaveCount(5);

  await openStudio(page);
  await page.click('#rechercheToggleBtn');
  await expect(titles(page)).toHaveText(['📄 akte.docx', '🖼 falle.svg', '🖼 karte.png', '🔗 Falle', '🖼 Verloren']);
  await expect(page.locator('#rechercheItemsList a')).toHaveCount(0);
  await page.click('.recherche-item-thumb');
  await expect(page.locator('#rechercheLightboxImg')).toHaveJSProperty('naturalWidth', 40);
  await page.click('#rechercheLightbox');
  const [download] = await Promise.all([page.waitForEvent('download'), page.getByText('akte.docx öffnen').click()]);
  expect(download.suggestedFilename()).toBe('akte.docx');
  const [child] = await Promise.all([context.waitForEvent('page'), page.getByText('falle.svg öffnen').click()]);
  await expect(child.locator('body')).toHaveText(trap);
  expect(await page.evaluate(() => localStorage.getItem('gelaufen'))).toBeNull();
});

test('a list that cannot be read is not replaced, and the note stays in its field', async ({ studio: page }) => {
  await page.evaluate(() => window.addResearchNote!({ type: 'note', title: 'Alt', text: 'Watt' }));
  await breakStore(page, { reads: ['tintenkate.research.'] });
  await page.click('#rechercheToggleBtn');
  await expect(page.locator('#rechercheItemsList')).toContainText('nicht lesen');
  await page.fill('#rechercheNoteInput', 'Quitten');
  await page.click('#rechercheAddNoteBtn');
  await dismiss(page, 'Nicht gespeichert');
  await breakStore(page, {});
  await page.click('#rechercheAddNoteBtn');
  await expect(page.locator('.recherche-item-text')).toHaveText(['Quitten', 'Watt']);
  await expect(page.locator('#rechercheNoteInput')).toHaveValue('');
});
