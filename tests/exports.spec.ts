/*
 * Exports the sample book in several formats and opens the results to see whether the last typed
 * sentence is inside. One helper clicks a menu entry and returns name and bytes of the download.
 * The e-book and manuscript page exports end in a notice, which has to be closed before the next
 * step.
 */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { strFromU8, unzipSync } from 'fflate';
import { typeAtEnd } from './library';
import { expect, test } from './studio';

/** Chooses an entry of the file menu and answers the file that the author gets. */
async function exportBy(page: Page, entry: string) {
  // The wait begins before the click, otherwise a quick download could be over before anyone
  // listens.
  const download = page.waitForEvent('download');
  // A click from within the page also reaches an entry whose menu is closed.
  await page.evaluate(id => document.getElementById(id)!.click(), entry);
  const file = await download;
  const content = readFileSync(await file.path());
  return { name: file.suggestedFilename(), content };
}

const closeNotice = (page: Page) => page.locator('#uAlertOkBtn').click();

test('the book leaves the house as Word document, e-book, manuscript pages and archive, with the last words typed', async ({ studio }) => {
  await typeAtEnd(studio, ' Größer werden die Möwen.');
  const docx = await exportBy(studio, 'menuExportDocx');
  expect(docx.name).toBe('Willkommen.docx');
  expect(strFromU8(unzipSync(docx.content)['word/document.xml']!)).toContain('Größer werden die Möwen.');

  const epub = await exportBy(studio, 'menuExportEpub');
  await expect(studio.locator('#uAlertTitle')).toHaveText('ePub-Export erfolgreich');
  await expect(studio.locator('#menuExportEpub')).toBeDisabled();
  await closeNotice(studio);
  await expect(studio.locator('#menuExportEpub')).toHaveText('📱Als E-Book exportieren (.epub)');
  const book = unzipSync(epub.content);
  expect(epub.name).toBe('Willkommen.epub');
  // The EPUB container format demands mimetype as the first entry of the archive.
  expect(Object.keys(book)[0]).toBe('mimetype');
  // The identifier must survive a second export, so that reading devices take it for the same
  // book.
  const identifier = /urn:uuid:[^<]+/.exec(strFromU8(book['OEBPS/content.opf']!))![0];

  const pages = await exportBy(studio, 'menuExportNormseite');
  await closeNotice(studio);
  expect(pages.name).toBe('Willkommen_Normseite_30x60.txt');
  expect(pages.content.toString()).toContain('Größer werden die Möwen.');

  const again = await exportBy(studio, 'menuExportEpub');
  await closeNotice(studio);
  expect(strFromU8(unzipSync(again.content)['OEBPS/content.opf']!)).toContain(identifier);

  const archive = unzipSync((await exportBy(studio, 'menuExportZip')).content);
  expect(strFromU8(archive['Manuskript.txt']!)).toContain('Größer werden die Möwen.');
  expect(Object.keys(archive)).toContain('Recherche.json');
});

test('a book that could not be saved is not exported in an old version', async ({ studio }) => {
  await studio.evaluate(() => {
    // A save that answers false stands for the failed one; the export has to stop at it and
    // explain itself.
    window.saveLocal = () => Promise.resolve(false);
    void window.exportDocx!();
  });
  await expect(studio.locator('#uAlertMessage')).toContainText('Export abgebrochen, damit keine veraltete Fassung entsteht.');
});
