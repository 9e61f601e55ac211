import type { Page } from '@playwright/test';
import { breakStore } from '../support/broken-store';
import { openWork, typeAtEnd } from '../support/library';
import { richBook } from '../support/rich-book';
import { expect, openStudio, test } from '../support/studio';
import { answerPrompt, novel, plainBoxes, selectedText, sheet } from './desk';

const pixel = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const cards = (page: Page) => page.locator('.snapshot-card-item');
const openVersions = (page: Page) => page.evaluate(() => window.openVersionsModal!());
const bookHtml = (page: Page) =>
  page.evaluate(() => {
    window.ManuscriptCore!.syncFromEditor();
    return window.ManuscriptCore!.toContinuousHtml().replace(/ data-block-id="[^"]*"/g, '');
  });

test('a novel in chapter mode comes back whole from a version, and the author writes on in her editor', async ({ studio }) => {
  const said = plainBoxes(studio);
  const filler = `<p>${'Das Watt lag still und grau. '.repeat(40)}</p>`.repeat(15);
  const openings = { 2: richBook(pixel, pixel).replace('\ud800', ''), 6: '<p>Ilse <b>stellte</b> die Lampe hin.</p>' };
  await openWork(studio, 'siel', novel(openings).replaceAll('<h2>Kapitel', `${filler}<h2>Kapitel`));
  const original = await bookHtml(studio);
  await studio.click('#snapshotBtn');
  await answerPrompt(studio);
  await expect.poll(() => said.at(-1)).toMatch(/^✓ Schnappschuss „Fassung 1 \([\d.]+ W\.\)“ erfolgreich gesichert!$/);

  await studio.evaluate(async () => {
    const block = window.ManuscriptCore!.getState()!.blocks.find(({ runs }) => runs?.[0]?.text === 'Ilse ')!;
    await window.showPassage!({ blockId: block.id, from: 17, to: 22 });
  });
  await studio.keyboard.type('Funzel');
  // An earlier version of the program has counted by another rule.
  await studio.evaluate(async () => {
    const list = (await window.dbGet!('tintenkate.snapshots.siel')) as { wordCount: number }[];
    await window.dbSet!('tintenkate.snapshots.siel', [{ ...list[0], wordCount: list[0]!.wordCount + 113 }]);
  });
  await openVersions(studio);
  await expect(studio.locator('#diffActiveMeta')).toContainText('(+0 Wörter Unterschied zu heute)');
  await expect(studio.locator('#diffContentBox :is(del,ins)')).toHaveText(['Lampe', 'Funzel']);
  await expect(studio.locator('#diffContentBox ins')).toBeInViewport();

  const revised = await bookHtml(studio);
  const section = await studio.evaluate(() => window.TintenkateChapterMode!.activeKey());
  await studio.evaluate(() => window.saveLocal!());
  await breakStore(studio, { writes: ['tintenkate.manuscriptModel.siel', 'tintenkate.snapshots.'] });
  await studio.click('#btnRestoreFullVersion');
  await expect.poll(() => said.at(-1)).toContain('❌ Die Fassung konnte nicht wiederhergestellt werden.');
  await expect(sheet(studio)).toContainText('Funzel');
  expect(await bookHtml(studio)).toBe(revised);

  await breakStore(studio, {});
  await studio.click('#btnRestoreFullVersion');
  await expect(studio.locator('#versionHistoryModal')).toBeHidden();
  expect(said.at(-1)).toContain('✓ Manuskript erfolgreich');
  expect(await bookHtml(studio)).toBe(original);
  expect(await studio.evaluate(() => window.TintenkateChapterMode!.activeKey())).toBe(section);

  // The caret is where she was writing, not before the chapter's title.
  await studio.keyboard.press('Control+Shift+ArrowLeft');
  expect(await selectedText(studio)).toBe('Lampe ');

  await typeAtEnd(studio, ' Weiter.');
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  await openStudio(studio);
  expect((await bookHtml(studio)).replace(' Weiter.', '')).toBe(original);
  await expect(sheet(studio)).toContainText('Weiter.');
  await openVersions(studio);
  await expect(cards(studio)).toContainText(['Sicherheit vor Wiederherstellung', 'Fassung 1']);
  await expect(studio.locator('#diffContentBox del').first()).toHaveText('Funzel');
});

test('a long passage comes back from the comparison whole and as it was, also the part that was never in view', async ({ studio }) => {
  plainBoxes(studio);
  const scene = Array.from({ length: 60 }, (_, index) => `<p>${index}. ${'Das Watt lag still und grau. '.repeat(12)}Ende.</p>`).join('');
  await openWork(studio, 'siel', `<p>Vorher.</p>${scene}<p>Nachher.</p>`);
  const original = await bookHtml(studio);
  await studio.click('#snapshotBtn');
  await answerPrompt(studio);
  await studio.evaluate(() => window.EditorBridge!.setContent('<p>Vorher.</p><p>Ilse kam.</p><p>Nachher nicht.</p>'));
  await openVersions(studio);
  await expect(studio.locator('#diffContentBox del').first()).toBeVisible();
  await studio.evaluate(() => getSelection()!.selectAllChildren(document.getElementById('diffContentBox')!));
  await studio.keyboard.press('Control+C');
  await studio.keyboard.press('Escape');
  await sheet(studio).press('Control+A');
  await studio.keyboard.press('Control+V');
  expect(await bookHtml(studio)).toBe(original);
});

test('a chapter that a version has brought back does not come a second time with an undo where it was deleted', async ({ studio }) => {
  plainBoxes(studio);
  const enter = (index: number) => studio.evaluate(index => window.TintenkateChapterMode!.enter(index), index);
  await openWork(studio, 'siel', '<h2>Eins</h2><p>Ebbe.</p><h2>Drei</h2><p>Flut.</p>');
  await enter(0);
  await typeAtEnd(studio, '\nZwei');
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.commands.setHeading({ level: 2 }));
  await studio.keyboard.type('\nSturm.');
  const original = await bookHtml(studio);
  await studio.evaluate(() => window.createNewSnapshot!('Früher'));
  await studio.evaluate(() => window.EditorBridge!.deleteChapterByIndex(null, 1));
  await enter(1);
  expect(await bookHtml(studio)).not.toContain('Sturm.');
  await openVersions(studio);
  await studio.click('#btnRestoreFullVersion');
  await expect(studio.locator('#versionHistoryModal')).toBeHidden();
  await enter(0);
  await sheet(studio).focus();
  await studio.keyboard.press('Control+z');
  expect(await bookHtml(studio)).toBe(original);
});

test('a restore that fails or is cut off leaves the book as it was, and never says otherwise', async ({ studio }) => {
  const said = plainBoxes(studio);
  await openWork(studio, 'siel', '<h2>Eins</h2><p>Alt.</p>');
  await studio.evaluate(() => window.createNewSnapshot!('Früher'));
  await typeAtEnd(studio, ' Neu.');
  const present = await bookHtml(studio);
  const restore = async () => {
    said.length = 0;
    await openVersions(studio);
    await cards(studio).last().click();
    await studio.click('#btnRestoreFullVersion');
  };
  const expectRefusal = async () => {
    await expect.poll(() => said.at(-1)).toContain('❌ Die Fassung konnte nicht wiederhergestellt werden.');
    await expect(sheet(studio)).toHaveText('EinsAlt. Neu.');
    expect(await studio.evaluate(() => window.TintenkateSession!.phase === 'live' && window.TintenkateSession!.mayCapture())).toBe(true);
    await breakStore(studio, {});
    await openStudio(studio);
    expect(await bookHtml(studio)).toBe(present);
  };

  await studio.evaluate(() => {
    window.pageTemplate = () => {
      throw new Error('Kein Speicher');
    };
  });
  await restore();
  await expectRefusal();

  await studio.evaluate(() => window.saveLocal!());
  await breakStore(studio, { writes: ['tintenkate.manuscriptModel.siel', 'tintenkate.snapshots.'] });
  await restore();
  await expectRefusal();
  expect(said[1]).toContain('Trotzdem wiederherstellen?');

  await studio.evaluate(() => {
    window.HUGE_MANUSCRIPT_CHAR_THRESHOLD = 0;
    window.buildContinuousEditorChunked = () => new Promise(() => window.pageTemplate!('<p>Halb</p>'));
  });
  await restore();
  await expect(sheet(studio)).toHaveText('Halb');
  await openStudio(studio);
  expect(await bookHtml(studio)).toBe(present);
});

test('a refused version or deletion is told, and the list shows what the store holds', async ({ studio }) => {
  const said = plainBoxes(studio);
  await openWork(studio, 'siel', '<p>Text</p>');
  await openVersions(studio);
  await expect(studio.locator('#snapshotsListContainer')).toContainText('Noch keine Fassungen gesichert.');
  for (const title of ['Eins', 'Zwei']) await studio.evaluate(title => window.createNewSnapshot!(title), title);

  await breakStore(studio, { writes: ['tintenkate.snapshots.'] });
  await studio.evaluate(() => window.createNewSnapshot!('Drei'));
  expect(said.at(-1)).toContain('konnte NICHT gespeichert werden');
  await studio.locator('.btn-del-snap').first().click();
  await expect.poll(() => said.at(-1)).toContain('konnte nicht gelöscht werden');
  await expect(cards(studio)).toContainText(['Zwei', 'Eins']);

  await breakStore(studio, {});
  await studio.locator('.btn-del-snap').first().click();
  await expect(studio.locator('#diffActiveTitle')).toHaveText('Stand: „Eins“');
  await studio.click('.btn-del-snap');
  await expect(studio.locator('#diffContentBox')).toHaveText('Keine Fassungen vorhanden.');
  await expect(studio.locator('#btnRestoreFullVersion')).toBeHidden();
});
