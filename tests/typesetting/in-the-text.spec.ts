import type { Page } from '@playwright/test';
import type { ManuscriptModel } from '../../core/model/published';
import { breakStore } from '../support/broken-store';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { openTab, select, sheetHtml } from '../support/ribbon';
import { expect, letTimePass, openStudio, test } from '../support/studio';

const lines = (page: Page) => page.locator('#pagesStack .page-editor > *').allTextContents();

test('the paragraph popover changes the selected paragraphs in one undo step, and leaves lists alone', async ({ studio }) => {
  await openTab(studio, 'layout', '<p>Eins</p><ul><li><p>Punkt</p></li></ul><h2>Zwei</h2><p>Drei</p>');
  const panel = studio.locator('#tk2ParagraphPanel');
  const apply = () => panel.getByRole('button', { name: 'Übernehmen' }).click();
  await select(studio, 'Punkt');
  await studio.click('#tk2ParagraphControl');
  await expect(studio.locator('#universalAlertModal')).toContainText('Bitte eine Textstelle im Schreibblatt auswählen.');
  await studio.click('#uAlertOkBtn');

  await select(studio, 'Eins');
  await studio.keyboard.type('Nr. ');
  const before = await sheetHtml(studio);
  await select(studio, 'ins', 'Zw');
  await studio.click('#tk2ParagraphControl');
  await panel.getByLabel('Eigener Erstzeileneinzug').check();
  await panel.getByLabel('Einzug in Millimetern').fill('30.5');
  await apply();
  expect(await sheetHtml(studio)).toBe(before);
  await panel.getByLabel('Einzug in Millimetern').fill('2.25');
  await panel.getByLabel('Einzelzeilen vermeiden').selectOption('off');
  await apply();
  await expect(studio.locator('#pagesStack [data-tk-first-line-mm="2.3"][data-tk-widow-control=off]')).toHaveText(['Nr. Eins', 'Zwei']);
  await studio.click('#tk2ParagraphControl');
  await expect(panel.getByLabel('Einzug in Millimetern')).toHaveValue('2.3');
  await apply();
  await studio.keyboard.press('Control+z');
  expect(await sheetHtml(studio)).toBe(before);

  await studio.keyboard.press('Control+a');
  await studio.click('#tk2ParagraphControl');
  await panel.getByLabel('Mit nächstem Absatz zusammenhalten').check();
  await apply();
  await expect(studio.locator('#pagesStack [data-tk-keep-next]')).toHaveCount(4);
});

test('the table of contents has a page of its own behind title pages that the author has typed', async ({ studio }) => {
  const pageBreak = '<div class="manual-page-break" data-manual-page-break="1"></div>';
  const title = '<p style="text-align:center">Ilse Harmsen</p><p style="text-align:center"><strong>Ebbe</strong></p>';
  await studio.evaluate(() => window.saveAllWorks!(window.loadAllWorks!().map(work => ({ ...work, title: 'Ebbe' }))));
  for (const [front, chapter] of [
    [title, `${pageBreak}<h1>`],
    // From LibreOffice comes no break, but a chapter that begins a page.
    [title, '<h1 data-tk-page-break-before="1">'],
    ['<h1>Ebbe</h1>', `${pageBreak}<h1>`],
  ]) {
    await openTab(studio, 'insert', `${front}${pageBreak}<p>© 2026 Ilse Harmsen</p>${chapter}1. Kapitel</h1><p>Der Nebel kam.</p>`);
    await studio.click('#tkTocRibbonBtn');
    await studio.click('#tkTocInsert');
    const texts = (await lines(studio)).map(text => text || '-').join(' | ');
    expect(texts).toContain('Ebbe | - | © 2026 Ilse Harmsen | - | Inhaltsverzeichnis | 1. Kapitel | - | 1. Kapitel');
  }
});

test('the table of contents splits nothing, is renewed in its place, and never stands twice in the book', async ({ studio }) => {
  await openTab(
    studio,
    'insert',
    '<ul><li><p>Vorweg</p></li><li><p>Motto</p></li></ul><h1>Ebbe <em>und</em>  Flut</h1><h2> </h2><h3>Wind<sup>[1]</sup></h3><blockquote><h1>Zitat</h1></blockquote>',
  );
  await studio.click('#tkTocRibbonBtn');
  await studio.click('#tkTocPreviewPages');
  await expect(studio.locator('.v48-toc-line')).toHaveCount(2);
  await studio.click('#backToWritingBtn');

  await select(studio, 'Motto');
  await studio.click('#tkTocRibbonBtn');
  await expect(studio.locator('#tkTocInfo')).toHaveText('2 Überschriften gefunden.');
  await studio.selectOption('#tkTocPlacement', 'cursor');
  await studio.click('#tkTocInsert');
  expect((await lines(studio)).slice(0, 4)).toEqual(['Inhaltsverzeichnis', 'Ebbe und Flut', 'Wind', 'VorwegMotto']);
  expect(await studio.evaluate(() => window.TintenkateBookMatter!.load().tocEnabled)).toBe(false);
  const id = await studio.locator('#pagesStack [data-tk-toc-role=title]').getAttribute('data-tk-toc-id');
  // Another one would not come into the book, so it can't be ticked.
  await studio.click('[data-ribbon-tab=layout]');
  await studio.click('#openAdvancedLayoutBtn');
  await expect(studio.locator('[data-v48-k=tocEnabled]')).toBeDisabled();
  await studio.keyboard.press('Escape');
  await studio.click('[data-ribbon-tab=insert]');

  await studio.click('#tkTocRibbonBtn');
  await expect(studio.locator('#tkTocInsert')).toBeDisabled();
  await expect(studio.locator('#tkTocPreviewPages')).toBeDisabled();
  await studio.selectOption('#tkTocLevel', '2');
  await studio.click('#tkTocUpdate');
  await expect(studio.locator(`#pagesStack [data-tk-toc-id="${id}"]`)).toHaveText(['Inhaltsverzeichnis', 'Ebbe und Flut']);
  expect((await lines(studio))[2]).toBe('VorwegMotto');

  // Deleted from the text, it leaves its place to that of the book.
  await select(studio, 'Inhaltsverzeichnis', 'Ebbe und Flut');
  await studio.keyboard.press('Delete');
  // What is written there is no part of it.
  await expect(studio.locator('#pagesStack [data-tk-toc-role]')).toHaveCount(0);
  await studio.click('[data-ribbon-tab=layout]');
  await studio.click('#openAdvancedLayoutBtn');
  await expect(studio.locator('[data-v48-k=tocEnabled]')).toBeEnabled();
  await studio.keyboard.press('Escape');
  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#tkTocRibbonBtn');
  await expect(studio.locator('#tkTocPreviewPages')).toBeEnabled();

  await studio.evaluate(() => window.TintenkateChapterMode!.enter().then(window.TintenkateTOC!.update));
  await expect(studio.locator('#universalAlertModal')).toContainText('Bitte zuerst die Gesamtbuchansicht im Schreibblatt öffnen.');
});

/** Presses the form's button and answers what the author is told. */
async function insertFrontMatter(page: Page): Promise<string> {
  if (await page.locator('#titeleiModal').isHidden()) await page.click('#openTiteleiModalBtn');
  const told = page.waitForEvent('dialog').then(async box => {
    await box.accept();
    return box.message();
  });
  await page.click('#btnInsertTiteleiConfirm');
  return told;
}

const storedTexts = (page: Page, key: string) =>
  page.evaluate(async key => {
    const { blocks } = (await window.dbGet!(key)) as ManuscriptModel;
    return blocks.map(block => block.runs?.map(run => run.text).join('') ?? '');
  }, key);

test('title pages come before the book and not before the open chapter, and the first safety copy stays', async ({ studio }) => {
  await openWork(studio, 'lang', longBook().split('<h2>Kapitel 7<')[0]!);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(4));
  await studio.keyboard.type(' Letzte Worte.');
  await studio.click('[data-ribbon-tab=insert]');
  expect(await insertFrontMatter(studio)).toContain('Eine Sicherheitskopie des vorherigen Manuskripts wurde angelegt.');
  const copy = await storedTexts(studio, 'tintenkate.preTiteleiBackup.lang');
  expect(copy.join()).toContain('Letzte Worte.');
  expect((await storedTexts(studio, 'tintenkate.manuscriptModel.lang')).slice(12)).toEqual(copy);
  // She goes on in her sentence, and her next words are in the book behind the pages.
  await studio.keyboard.type(' Und mehr.');
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Letzte Worte. Und mehr.');

  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  expect((await lines(studio))[0]).toBe('Das lange Buch');
  await expect(studio.locator('.page-editor > p', { hasText: 'Das Werk, einschließlich' }).first()).toHaveCSS('text-indent', '0px');

  // By chapters, too, what she has added to the imprint stays, and she goes on there.
  await select(studio, 'Verlag / Veröffentlichung: Selbstverlag');
  await studio.keyboard.press('End');
  await studio.keyboard.type(', Hafenstr. 1');
  await studio.click('#openTiteleiModalBtn');
  await studio.getByLabel('Untertitel (optional)').fill('Roman');
  expect(await insertFrontMatter(studio)).toBe('✓ Titelei und Impressum wurden eingefügt und dauerhaft gespeichert.');
  await studio.keyboard.type(', Husum');
  await studio.evaluate(() => window.saveLocal!());
  expect(await storedTexts(studio, 'tintenkate.preTiteleiBackup.lang')).toEqual(copy);
  const stored = await storedTexts(studio, 'tintenkate.manuscriptModel.lang');
  expect(stored.slice(3, 10)).toContain('Roman');
  expect(stored.slice(3, 12)).toContain('Verlag / Veröffentlichung: Selbstverlag, Hafenstr. 1, Husum');
  expect(stored.slice(13).map(text => text.replace(' Und mehr.', ''))).toEqual(copy);
});

test('without a safety copy no title page is inserted', async ({ studio }) => {
  await openWork(studio, 'kurz', '<h1>Ebbe</h1><p>Der Nebel kam.</p>');
  await studio.click('[data-ribbon-tab=insert]');
  for (const fault of ['reads', 'writes']) {
    await breakStore(studio, { [fault]: ['tintenkate.preTiteleiBackup.'] });
    expect(await insertFrontMatter(studio)).toContain('Sicherheitskopie konnte nicht geschrieben werden.');
    expect(await lines(studio)).toEqual(['Ebbe', 'Der Nebel kam.']);
  }
  await breakStore(studio, {});
  expect(await insertFrontMatter(studio)).toContain('✓ Titelei und Impressum wurden eingefügt');
  expect((await storedTexts(studio, 'tintenkate.manuscriptModel.kurz')).slice(12)).toEqual(['Ebbe', 'Der Nebel kam.']);
  // The next words belong where she was.
  await studio.keyboard.type('Und dann ');
  expect((await lines(studio)).slice(12).join()).toContain('Und dann ');
  await studio.keyboard.press('Control+z');
  await studio.keyboard.press('Control+z');
  expect(await lines(studio)).toEqual(['Ebbe', 'Der Nebel kam.']);
});

test('quotes typed into the form of the title pages are printed as those of the book', async ({ studio }) => {
  await openWork(studio, 'kurz', '<h1>Ebbe</h1><p>»Ja?« Sie ging.</p>');
  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#openTiteleiModalBtn');
  await studio.getByLabel('Untertitel (optional)').fill('Ein "Roman"');
  await studio.getByLabel('Impressum & Copyright-Rechtstext').fill(`Titel der Originalausgabe: "The Lamplighter's Boat"`);
  await studio.getByLabel('Widmungsseite (optional)').fill('Für Karl, den "Kapitän"');
  await insertFrontMatter(studio);
  const printed = ['Ein »Roman«', 'Titel der Originalausgabe: »The Lamplighter’s Boat«', '„Für Karl, den ›Kapitän‹“'];
  expect(await lines(studio)).toEqual(expect.arrayContaining(printed));
});

test('corrected title pages replace the first ones with all that they said, and the contents follow them', async ({ studio }) => {
  await openWork(studio, 'kurz', '<h1>Ebbe</h1><p>Der Nebel kam.</p>');
  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#openTiteleiModalBtn');
  await studio.getByLabel('Autor / Pseudonym').fill('Ilse Harmsen');
  await insertFrontMatter(studio);
  await openStudio(studio);
  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#tkTocRibbonBtn');
  await studio.click('#tkTocInsert');
  await studio.click('#openTiteleiModalBtn');
  await expect(studio.getByLabel('Autor / Pseudonym')).toHaveValue('Ilse Harmsen');
  await studio.getByLabel('Untertitel (optional)').fill('Roman');
  await insertFrontMatter(studio);
  const texts = (await lines(studio)).filter(Boolean);
  expect(texts.slice(0, 6)).toEqual(['Das lange Buch', 'Das lange Buch', 'Roman', 'Ilse Harmsen', 'Selbstverlag', 'Impressum']);
  expect(texts.slice(10)).toEqual(['Inhaltsverzeichnis', 'Ebbe', 'Ebbe', 'Der Nebel kam.']);

  // What she writes into them is hers and stays on its page, and the next correction is one step back.
  await studio.locator('#pagesStack .page-editor > p', { hasText: '© 2026' }).click();
  await studio.keyboard.press('End');
  await studio.keyboard.type(', Umschlag: Karl Moor');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Hafenstr. 1');
  await studio.keyboard.press('ArrowUp');
  await studio.keyboard.press('End');
  const before = await sheetHtml(studio);
  await studio.click('#openTiteleiModalBtn');
  await studio.getByLabel('Erscheinungsjahr').fill('2027');
  await insertFrontMatter(studio);
  const corrected = (await lines(studio)).filter(Boolean);
  expect(corrected.slice(7, 10)).toEqual([
    '© 2027 Ilse Harmsen, Umschlag: Karl Moor',
    'Hafenstr. 1',
    'Verlag / Veröffentlichung: Selbstverlag',
  ]);
  await studio.keyboard.type(', Husum');
  expect((await lines(studio)).filter(Boolean)[7]).toBe('© 2027 Ilse Harmsen, Umschlag: Karl Moor, Husum');
  await studio.keyboard.press('Control+z');
  await studio.keyboard.press('Control+z');
  expect(await sheetHtml(studio)).toBe(before);

  // A blank page and a line of her own are front matter, too.
  await select(studio, 'Selbstverlag');
  await studio.keyboard.press('End');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Husum');
  await studio.locator('#pagesStack .page-editor > p').nth(1).click();
  await studio.keyboard.press('Home');
  await studio.click('#insertBlankPage');
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  const pages = studio.locator('#pagePreviewStack > .preview-paper');
  await expect(pages.nth(2)).toContainText('Husum');
  await expect(studio.locator('.preview-paper[data-main-text-start]')).toHaveText('EbbeDer Nebel kam.1');
});

test('a line and a cover that the author adds to the title pages are printed with them, on the sheet and by chapters', async ({
  studio,
}) => {
  const books = { kurz: '<h1>Kapitel 1</h1><p>Der Nebel kam.</p>', lang: longBook().split('<h2>Kapitel 7<')[0]! };
  for (const [id, html] of Object.entries(books)) {
    await openWork(studio, id, html);
    await studio.evaluate(() => document.querySelector<HTMLElement>('[data-ribbon-tab=insert]:not(.active)')?.click());
    await insertFrontMatter(studio);
    if (id === 'lang') await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
    await select(studio, 'Verlag / Veröffentlichung: Selbstverlag');
    await studio.keyboard.press('End');
    await studio.keyboard.press('Enter');
    await studio.keyboard.type('Umschlag: Karl Moor');
    await studio.evaluate(() => {
      const { state, view } = window.EditorBridge!.getEditor()!;
      const { image, pageBreak } = state.schema.nodes;
      view.dispatch(state.tr.insert(0, [image!.create({ src: 'data:image/png;base64,AA==' }), pageBreak!.create()]));
    });
    await studio.evaluate(() => window.showTintenkatePagePreview!());
    const imprint = studio.locator('.preview-paper', { hasText: 'Impressum' });
    const colours = await imprint.locator('span').evaluateAll(spans => spans.map(span => getComputedStyle(span).color));
    expect(new Set(colours).size).toBe(1);
    await expect(studio.locator('.preview-paper[data-main-text-start]')).toHaveText(/^Kapitel 1.*1$/s);
    await studio.click('#backToWritingBtn');
    // Its next use finds the title pages behind the cover.
    await insertFrontMatter(studio);
    const texts = await storedTexts(studio, `tintenkate.manuscriptModel.${id}`);
    expect(texts.filter(text => text === 'Impressum')).toHaveLength(1);
    expect(texts.slice(0, 3)).toEqual(['', '', 'Das lange Buch']);
  }
});

test('a cover for which the author makes room with Enter leaves the half title behind it a title page', async ({ studio }) => {
  await openWork(studio, 'kurz', '<h1>Kapitel 1</h1><p>Der Nebel kam.</p>');
  await studio.click('[data-ribbon-tab=insert]');
  await insertFrontMatter(studio);
  await studio.locator('#pagesStack .page-editor > p').first().click();
  // Just after the sheet has got the focus the framework takes back what leads to the start.
  await letTimePass(studio, 200);
  for (const key of ['Home', 'Enter', 'ArrowUp']) await studio.keyboard.press(key);
  await studio.setInputFiles('#imageFileInput', 'images/welcome-cover.png');
  await expect(studio.locator('#pagesStack .page-editor img')).toBeVisible();
  await studio.click('#insertPageBreak');
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  await expect(studio.locator('.preview-paper[data-main-text-start]')).toHaveText(/^Kapitel 1.*1$/s);
  await studio.click('#backToWritingBtn');
  await insertFrontMatter(studio);
  expect((await lines(studio)).filter(text => text === 'Impressum')).toHaveLength(1);
});

test('the form of one volume offers nothing that belongs to another, and each finds its own again', async ({ studio }) => {
  const open = async (volume: string) => {
    await studio.evaluate(id => window.openWorkById!(id), volume);
    await studio.click('#openTiteleiModalBtn');
  };
  const isbn = studio.getByLabel('ISBN (optional)');
  const author = studio.getByLabel('Autor / Pseudonym');
  for (const volume of ['band1', 'band2', 'band3']) await openWork(studio, volume, `<h1>${volume}</h1><p>Der Nebel kam.</p>`);
  await studio.click('[data-ribbon-tab=insert]');
  await open('band3');
  await author.fill('Ilse Harmsen');
  await isbn.fill('978-3');
  await studio.getByLabel('Widmungsseite (optional)').fill('Für Karl');
  // Only a button closes a form that is half written.
  await studio.mouse.click(5, 5);
  await studio.click('#cancelTiteleiBtn');
  await open('band2');
  await expect(author).toHaveValue('Ilse Harmsen');
  await expect(isbn).toHaveValue('');
  await insertFrontMatter(studio);
  expect((await lines(studio)).join()).not.toMatch(/978-3|Für Karl/);
  await open('band3');
  await expect(isbn).toHaveValue('978-3');
  await studio.click('#cancelTiteleiBtn');
  await open('band1');
  await expect(isbn).toHaveValue('');
});
