/*
 * Drives the cover studio through three kinds of stored lists: the variants of a work, the style
 * of a series and the author's own templates. The tests click through the page with the helpers
 * from desk and then compare what the store or the cover snapshot holds. Failures of the store are
 * switched on for given keys with breakStore, and ended with an empty object before saving is
 * expected to work again.
 */
import type { Page } from '@playwright/test';
import { breakStore } from '../support/broken-store';
import { addWork } from '../support/library';
import { expect, test } from '../support/studio';
import { acknowledge, agree, applyTemplate, coverOf, designCover, openCoverStudio, openTab, switchTo } from './desk';

/**
 * Gives undefined when nothing is stored under the key, and an empty array when an empty list is,
 * so the two can be told apart.
 */
const storedNames = (page: Page, key: string) =>
  page.evaluate(async key => ((await window.dbGet!(key)) as { name: string }[] | null)?.map(({ name }) => name), key);

test('eight variants are kept for each work, and neither a failed read nor a work switch loses or moves one', async ({ studio }) => {
  const cards = studio.locator('.cp-variant-card');
  const save = studio.locator('#cpVariantSave');
  await addWork(studio, { id: 'zwei', title: 'Band zwei' });
  // Read while the first work is active, so the key goes on naming that work's list after the
  // switch to the second.
  const key = `tintenkate.cover.variants.v1.${await studio.evaluate(() => window.getActiveWorkId!())}`;
  await designCover(studio);
  await openTab(studio, 'pro');
  await studio.locator('#cpVariantName').fill('<i>Nebel</i>');
  await save.click();
  await expect(cards.getByAltText('Vorschau <i>Nebel</i>')).toHaveJSProperty('naturalWidth', 901);
  const saved = await coverOf(studio);

  // Changes the cover after the snapshot; without it, taking over the first variant would have
  // nothing to restore.
  await applyTemplate(studio, 'kids-bright');
  // A failed read must not pass for an empty list, or the save would replace the variant already
  // stored.
  await breakStore(studio, { reads: [key] });
  await save.click();
  await acknowledge(studio, 'Der Speicher des Fensters lässt sich gerade nicht lesen');
  await breakStore(studio, { writes: [key] });
  await save.click();
  await acknowledge(studio, 'Speichern nicht möglich (Speicherplatz prüfen).');
  await breakStore(studio, {});
  // Starts at 2 because one variant exists. If a failed save had left a card behind, the first
  // pass would count 3.
  for (let count = 2; count <= 8; count++) {
    await save.click();
    await expect(cards).toHaveCount(count);
  }
  await save.click();
  await acknowledge(studio, 'Maximal acht Entwürfe pro Werk.');

  await cards.first().getByText('Übernehmen').click();
  await agree(studio, 'Coverentwurf übernehmen');
  await expect.poll(() => coverOf(studio)).toEqual(saved);

  // The question is still open when the work changes and is answered in the second one; the
  // variant must go from the list of the first.
  await cards.last().getByText('Löschen').click();
  await switchTo(studio, 'zwei');
  await agree(studio, 'Coverentwurf löschen');
  await expect.poll(() => storedNames(studio, key)).toEqual(['<i>Nebel</i>', ...[2, 3, 4, 5, 6, 7].map(number => `Entwurf ${number}`)]);
  await openCoverStudio(studio);
  await expect(studio.locator('#cpVariantGrid')).toHaveText('Noch keine Entwürfe für dieses Buch gespeichert.');
  expect(await storedNames(studio, 'tintenkate.cover.variants.v1.zwei')).toBeUndefined();
});

test('the next volume takes the style of its series and keeps its title', async ({ studio }) => {
  await addWork(studio, { id: 'zwei', title: 'Band zwei' });
  await designCover(studio);
  await studio.locator('#coverSeries').fill('Marsch');
  await openTab(studio, 'pro');
  await studio.locator('#cpSeriesSave').click();
  await acknowledge(studio, '„Marsch“ kann jetzt bei allen Werken');

  await switchTo(studio, 'zwei');
  await openCoverStudio(studio);
  // With this box ticked the picture comes along too, while title and ISBN below stay those of the
  // second work.
  await studio.locator('#cpSeriesWithImage').check();
  await studio.locator('#cpSeriesApply').click();
  await agree(studio, 'Reihenstil übernehmen');
  await acknowledge(studio, 'Das aktuelle Buch verwendet nun das Reihenlayout.');
  expect(await coverOf(studio)).toMatchObject({
    title: 'Band zwei',
    isbn: '',
    genre: 'Roman',
    series: 'Marsch',
    image: 'images/thriller.png',
  });

  await studio.locator('#cpSeriesDelete').click();
  await agree(studio, 'Reihenstil löschen');
  await expect(studio.locator('#cpSeriesSelect option')).toHaveText(['Bitte auswählen']);
});

test('own templates move from their older place only once the store has them, and the newest thirty stay', async ({ studio }) => {
  const [olderKey, key] = ['tintenkate.cover.customTemplates.v1', 'tintenkate.cover.customTemplates.v2'];
  const cards = studio.locator('[data-custom-template]');
  const hasOlder = () => studio.evaluate(key => key in localStorage, olderKey);
  // The list is already full: one new template makes 31, so Alt 29 at the end has to go and Alt 0
  // to Alt 28 stay.
  const older = Array.from({ length: 30 }, (_, index) => ({ name: `Alt ${index}`, created: 0, state: { title: `Buch ${index}` } }));
  await studio.evaluate(([key, text]) => localStorage.setItem(key!, text!), [olderKey, JSON.stringify(older)]);
  await openCoverStudio(studio);
  // The move cannot be written now, so the templates must still be usable from localStorage and
  // stay there.
  await breakStore(studio, { writes: [key] });
  await studio.locator('[data-template-filter="custom"]').click();
  await cards.nth(1).click();
  await expect(studio.locator('#previewTitle')).toHaveText('Buch 1');
  expect(await hasOlder()).toBe(true);

  const save = async () => {
    await studio.locator('#coverSaveTemplateBtn').click();
    await studio.locator('#uPromptConfirmBtn').click();
  };
  await breakStore(studio, {});
  await save();
  await expect(cards.first()).toContainText('Buch 1 – Vorlage');
  const names = ['Buch 1 – Vorlage', ...older.slice(0, 29).map(({ name }) => name)];
  expect([await storedNames(studio, key), await hasOlder()]).toEqual([names, false]);

  await breakStore(studio, { reads: [key] });
  await save();
  await acknowledge(studio, 'Das Cover konnte nicht gespeichert werden.');
  await breakStore(studio, {});
  expect(await storedNames(studio, key)).toEqual(names);
});
