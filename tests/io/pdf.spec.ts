import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { addWork, openWork } from '../support/library';
import { openShortNovel } from '../support/short-novel';
import { expect, openStudio, test } from '../support/studio';

/** Stands in for the desktop program: prints the window to this file when the export asks for it. */
async function printTo(page: Page, path: string) {
  await page.exposeFunction('printWindow', async () => {
    await page.pdf({ path, preferCSSPageSize: true, printBackground: true });
    return path;
  });
  await page.evaluate(() => Object.assign(window, { desktopAPI: { exportPdf: Reflect.get(window, 'printWindow') } }));
}

const poppler = (tool: string, ...words: string[]) => execFileSync(tool, words, { maxBuffer: 1e9 });

test('the PDF is black, bears the book’s title, and its words can be found although they may be divided', async ({ studio }, info) => {
  const paragraphs = readFileSync('tests/fixtures/documents/satz.txt', 'utf8').split('\n');
  const text = paragraphs.map(paragraph => `<p style="text-align:justify">${paragraph}</p>`).join('');
  await openWork(studio, 'work_satz', `<p>Woldemar <b><i>rief</i></b>.</p><p style="text-align:center">Mitte</p>${text}`);
  await studio.evaluate(() => document.getElementById('toggleHyphenBtn')!.click());
  const file = info.outputPath('buch.pdf');
  await printTo(studio, file);
  const windowTitle = await studio.title();

  await studio.evaluate(() => void window.exportPdf!());
  const dialog = studio.locator('#pdfExportSettingsBackdrop');
  await dialog.getByLabel('Oben').fill('3');
  await dialog.getByRole('button', { name: 'PDF erstellen' }).click();
  await expect(studio.locator('#uAlertTitle')).toHaveText('PDF-Export erfolgreich');
  expect(await studio.evaluate(() => window.getPageMargins!().top)).toBe(5);
  await expect(studio).toHaveTitle(windowTitle);

  expect(poppler('pdfinfo', file).toString()).toMatch(/^Title: +Das lange Buch$/m);
  expect(poppler('pdffonts', file).toString()).toContain('Vollkorn-BoldItalic');
  const drawing = poppler('pdftocairo', '-svg', '-l', '1', file, '-').toString();
  expect(new Set(drawing.match(/rgb\([^)]*\)/g)?.map(colour => colour.replaceAll(' ', '')))).toEqual(
    new Set(['rgb(0%,0%,0%)', 'rgb(100%,100%,100%)']),
  );
  const read = poppler('pdftotext', '-raw', '-enc', 'UTF-8', file, '-').toString();
  expect(read).toContain('Woldemar');
  expect(read).not.toMatch(/\u00ad\p{L}/u);
  expect(read.match(/\u2010\n/g)!.length).toBeGreaterThan(10);
  const boxes = poppler('pdftotext', '-bbox', '-l', '1', file, '-').toString();
  const [left, right] = /xMin="([\d.]+)".*xMax="([\d.]+)".*>Mitte</.exec(boxes)!.slice(1).map(Number);
  // Between margins of 18 and 16 mm on a page of 148 mm.
  expect(((left! + right!) / 2 / 72) * 25.4).toBeCloseTo(75, 0);
});

test('a font that this machine lacks is not replaced without a word', async ({ studio }) => {
  await studio.evaluate(() => {
    window.EditorBridge!.getElement()!.style.fontFamily = 'Verschollene Antiqua';
    document.fonts.add(new FontFace('Garamond', 'url(/fonts/Allura.ttf)'));
    void window.exportPdf!();
  });
  const dialog = studio.locator('#pdfExportSettingsBackdrop');
  await expect(dialog.getByRole('status')).toContainText('„Verschollene Antiqua“ ist auf diesem Rechner nicht installiert.');
  await dialog.getByLabel('Schriftart').selectOption('Garamond');
  await expect(dialog.getByRole('status')).toBeHidden();
});

test('the type that was chosen for the PDF holds for the whole book, whichever chapter is opened and next morning, and for no other', async ({
  studio,
}) => {
  const exportWith = async (label: string, choice: string) => {
    await studio.evaluate(() => {
      Object.assign(window, { desktopAPI: { exportPdf: async () => '/home/ilse/Buch.pdf' } });
      void window.exportPdf!();
    });
    const dialog = studio.locator('#pdfExportSettingsBackdrop');
    await dialog.getByLabel(label).selectOption(choice);
    await dialog.getByRole('button', { name: 'PDF erstellen' }).click();
    await expect(studio.locator('#uAlertTitle')).toHaveText('PDF-Export erfolgreich');
    await studio.click('#uAlertOkBtn');
  };
  await openShortNovel(studio);
  await studio.locator('#menuZoomIn').dispatchEvent('click');
  await exportWith('Schriftgröße', '18');
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  const sheet = studio.locator('#pagesStack .page-editor');
  await expect(sheet).toHaveCSS('font-size', '24px');
  const first = await studio.evaluate(() => localStorage.getItem('tintenkate.activeWorkId')!);
  await openWork(studio, 'band2', '<h1>Flut</h1><p>Der Nebel kam.</p>');
  await expect(sheet).toHaveCSS('font-size', '16px');
  await studio.evaluate(id => window.openWorkById!(id), first);
  await expect(sheet).toHaveCSS('font-size', '24px');
  await openStudio(studio);
  await expect(sheet).toHaveCSS('font-size', '24px');

  await exportWith('Schriftart', 'Georgia');
  await expect(sheet).toHaveCSS('font-family', /^Georgia/);
  await exportWith('Schriftart', 'Tintenkate');
  await expect(sheet).toHaveCSS('font-family', /^Tintenkate/);
});

test('a PDF keeps the paper, type and title of its book when another one is opened behind its save dialog', async ({ studio }, info) => {
  await addWork(studio, { id: 'flut', title: 'Flut' });
  await openWork(studio, 'ebbe', '<h2>Ebbe</h2><p>Der Nebel kam.</p>');
  const file = info.outputPath('ebbe.pdf');
  await printTo(studio, file);
  const exportAndOpen = async (name: 'exportPdf' | 'changePageFormat') => {
    await studio.evaluate(name => {
      const owner = name === 'exportPdf' ? window.desktopAPI! : window;
      const go = Reflect.get(owner, name);
      Reflect.set(owner, name, async (options: unknown) => (await window.openWorkById!('flut')) && go(options));
      void window.exportPdf!();
    }, name);
    const dialog = studio.locator('#pdfExportSettingsBackdrop');
    await dialog.getByLabel('Papier-/Buchformat').selectOption('a4');
    await dialog.getByLabel('Schriftgröße').selectOption('18');
    await dialog.getByRole('button', { name: 'PDF erstellen' }).click();
  };
  await exportAndOpen('exportPdf');
  await expect(studio.locator('#uAlertMessage')).toContainText('Titel: Das lange Buch');
  expect(poppler('pdfinfo', file).toString()).toMatch(/^Title: +Das lange Buch$[\s\S]*^Page size: .*A4/m);
  const [top, bottom] = /yMin="([\d.]+)".*yMax="([\d.]+)">Nebel</.exec(poppler('pdftotext', '-bbox', file, '-').toString())!.slice(1);
  expect(Number(bottom) - Number(top)).toBeCloseTo(25, 0);
  await studio.click('#uAlertOkBtn');

  await studio.evaluate(() => window.openWorkById!('ebbe'));
  await exportAndOpen('changePageFormat');
  await expect(studio.locator('#uAlertMessage')).toContainText('ein anderes Werk geöffnet');
});

test('closing the window while a PDF is being written names it first', async ({ studio }) => {
  await studio.addInitScript(() => {
    const tintenkateLifecycle = { onPrepareClose: (prepareClose: unknown) => Object.assign(window, { prepareClose }) };
    Object.assign(window, { tintenkateLifecycle });
  });
  await openStudio(studio);
  await studio.evaluate(() => {
    const exportPdf = () => new Promise(finish => Object.assign(window, { finish }));
    Object.assign(window, { desktopAPI: { exportPdf } });
    void window.exportPdf!();
  });
  await studio.getByRole('button', { name: 'PDF erstellen' }).click();
  await studio.waitForFunction(() => 'finish' in window);
  expect(await studio.evaluate('prepareClose()')).toEqual({ ends: '• PDF-Export' });
  await studio.evaluate('finish("/home/ilse/Buch.pdf")');
  await expect(studio.locator('#uAlertTitle')).toHaveText('PDF-Export erfolgreich');
  expect(await studio.evaluate('prepareClose()')).toBe(true);
});
