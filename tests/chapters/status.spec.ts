import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { openShortNovel, savedBlocks } from '../support/short-novel';
import { expect, openStudio, test } from '../support/studio';

const rows = (page: Page) => page.locator('.chapter-row-modern');
const statusOf = (page: Page, row: number) => rows(page).nth(row).locator('.chap-state-select');

test.beforeEach(async ({ studio }) => {
  await openShortNovel(studio);
  await studio.click('#novelNavBtn');
  await studio.click('#novelTabBtnStatus');
});

test('a status stays with its work, through a filter, a switch, a restart and the project file', async ({ studio }) => {
  await statusOf(studio, 1).selectOption('review');
  await studio.click('[data-chapfilter=review]');
  await expect(rows(studio).locator('.chapter-title-text')).toHaveText(['2. Kapitel 2']);
  await statusOf(studio, 0).selectOption('done');
  await expect(studio.locator('#chapterListContainer')).toHaveText('Keine Kapitel mit diesem Filter gefunden.');
  await expect(studio.locator('#countDone')).toHaveText('Fertig (1)');
  await studio.click('[data-chapfilter=all]');
  const bundle = await studio.evaluate(() => window.buildFullBackupBundle!());
  await statusOf(studio, 1).selectOption('revision');

  await openWork(studio, 'anderes', '<h2>Ebbe</h2><p>a</p><h2>Flut</h2><p>b</p>');
  await expect(statusOf(studio, 1)).toHaveValue('draft');
  await statusOf(studio, 1).selectOption('idea');
  await rows(studio).nth(1).getByTitle('Nach oben').click();
  await expect(rows(studio).locator('.chapter-title-text')).toHaveText(['1. Flut', '2. Ebbe']);
  await expect(statusOf(studio, 0)).toHaveValue('idea');

  await studio.evaluate(() => window.openWorkById!('roman'));
  await openStudio(studio);
  await studio.click('#novelNavBtn');
  await expect(statusOf(studio, 1)).toHaveValue('revision');

  const reloaded = studio.waitForEvent('load');
  await studio.evaluate(bundle => void window.applyRestoreDirect!(bundle), bundle);
  await reloaded;
  await openStudio(studio);
  await studio.click('#novelNavBtn');
  await expect(statusOf(studio, 1)).toHaveValue('done');
  expect(await studio.evaluate(() => localStorage.getItem('tintenkate.state.1'))).toBe('done');
});

test('status, point of view and strands go with their chapter when it moves, and behind a new one', async ({ studio }) => {
  const shown = () =>
    studio.evaluate(() => {
      const valuesOf = (selector: string) => [...document.querySelectorAll<HTMLSelectElement>(selector)].map(({ value }) => value);
      return [valuesOf('.chap-state-select'), valuesOf('.chap-pov-select'), window.getChapterStrands!(4).map(({ ids }) => ids.join())];
    });
  await studio.evaluate(() => window.TintenkateChapterMode!.leave());
  await statusOf(studio, 1).selectOption('review');
  await rows(studio).nth(1).locator('.chap-pov-select').selectOption('Auktorial');
  await studio.evaluate(() => window.saveChapterSubplotsMap!({ 1: ['sp_b'] }));
  await rows(studio).nth(1).getByTitle('Nach unten').click();
  await expect.poll(shown).toEqual([
    ['draft', 'draft', 'review'],
    ['', '', 'Auktorial'],
    ['', '', 'sp_b', ''],
  ]);

  // The list stays open while she writes a new chapter above the others.
  await studio.locator('#pagesStack .page-editor').click();
  await studio.keyboard.press('Control+Home');
  await studio.keyboard.type('## Vorspiel');
  await studio.keyboard.press('Enter');
  await expect(rows(studio)).toHaveCount(4);
  expect(await shown()).toEqual([
    ['draft', 'draft', 'draft', 'review'],
    ['', '', '', 'Auktorial'],
    ['', '', '', 'sp_b'],
  ]);
});

test('a chapter that is begun above the heading of the open section leaves that chapter its marks', async ({ studio }) => {
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await statusOf(studio, 1).selectOption('review');
  await studio.locator('#pagesStack .page-editor').click();
  await studio.keyboard.press('Control+Home');
  await studio.keyboard.type('Vorspiel');
  await studio.keyboard.press('Enter');
  await expect(rows(studio).locator('.chapter-title-text')).toHaveText(['1. Kapitel 1', '2. Vorspiel', '3. Kapitel 2', '4. Kapitel 3']);
  await expect(statusOf(studio, 2)).toHaveValue('review');
  await expect(statusOf(studio, 1)).toHaveValue('draft');
  await studio.keyboard.type('Der Morgen. ');
  expect(await savedBlocks(studio)).toHaveLength(7);
});

test('one book has one count, in every list, by section or as a whole', async ({ studio }) => {
  await openWork(
    studio,
    'zahlen',
    '<h2>Eins</h2><p>Ja – und/oder<br>nein.</p><ul><li>a</li><li>b</li></ul><h2>Zwei</h2><p></p><p>Sie ging.</p>',
  );
  const figures = () =>
    studio.evaluate(() => {
      window.stats!();
      return ['docWords', 'docChars', 'novelWordCountSummary'].map(id => document.getElementById(id)!.textContent);
    });
  const wanted = ['Wörter: 10', 'Zeichen: 38', '📝 10 Wörter'];
  expect(await figures()).toEqual(wanted);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  expect(await figures()).toEqual(wanted);
  await expect(rows(studio).locator('.chapter-words')).toHaveText(['7 W.', '3 W.']);
});

test('questions and statistics stand above the chapter manager, which always gives its card back', async ({ studio }) => {
  const manager = studio.locator('#tintenkateChapterManagerDialog');
  const cardAtHome = studio.locator('#novelTabPanelStatus .novel-status-card');
  await studio.click('#openChapterManagerBtn');
  await expect(studio.locator('#chapterSearchInput')).toBeFocused();
  await rows(studio).nth(2).locator('.chap-pov-select').selectOption('_custom');
  await studio.locator('#universalPromptModal input').fill(' Die <Flut> ');
  await studio.keyboard.press('Enter');
  await expect(rows(studio).nth(2).locator('.chap-pov-select')).toHaveValue('Die <Flut>');
  await studio.click('#openPovStatsBtn');
  await expect(studio.locator('.pov-entry')).toHaveText([/Nicht zugewiesen \(2 Kapitel\)/, /Die <Flut> \(1 Kapitel\).*In: Kapitel 3/]);
  await studio.keyboard.press('Escape');
  await expect(manager).toBeVisible();
  await studio.keyboard.press('Escape');
  await expect(cardAtHome).toBeVisible();

  await studio.click('#openChapterManagerBtn');
  await studio.fill('#chapterSearchInput', ' FLUT');
  await expect(rows(studio).getByTitle('Duplizieren')).toBeDisabled();
  await rows(studio).locator('.chapter-title-text').click();
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('dritten Stufe');
  await expect(cardAtHome).toBeVisible();
});

test('a row’s camera says that its version holds the whole book, also from inside the manager', async ({ studio }) => {
  await studio.click('#openChapterManagerBtn');
  await rows(studio).nth(1).getByTitle('Schnappschuss sichern').click();
  await expect
    .poll(() => studio.evaluate(() => window.dbGet!('tintenkate.snapshots.roman')))
    .toMatchObject([{ title: 'Ganzes Buch, gesichert bei ‚Kapitel 2‘', chapter: 'Gesamtes Werk' }]);
});

test('in a small window with large controls the wide panel narrows instead of flickering', async ({ studio }) => {
  await studio.setViewportSize({ width: 1366, height: 768 });
  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1.5));
  await studio.click('#openChapterManagerBtn');
  await expect(studio.locator('#tintenkateChapterManagerDialog')).toBeInViewport({ ratio: 1 });
  await expect(studio.locator('body')).not.toHaveClass(/tk-tight/);
});
