/*
 * Covers the way from a reader's feedback to a plan and on to a research note. The comparison
 * sends the manuscript to the model section by section, then asks once more for the plan, so a
 * book of two sections takes three answers. Stores are made to fail and healed again to show that
 * the input survives a failed save and can be saved by a second click. The second test is about
 * the long run: it works in the background, can be reopened, ended, or stopped by errors.
 */
import type { Page } from '@playwright/test';
import { breakStore } from '../support/broken-store';
import { openWork, typeAtEnd } from '../support/library';
import { expect, test } from '../support/studio';
import { closeNotice, handModel, novel, plainBoxes, refuseSmallWrites, sheet } from './desk';

const content = (page: Page) => page.locator('#testleserPlanContent');

async function enterFeedback(page: Page, text: string) {
  await page.click('#testleserToggleBtn');
  await page.click('#addTestleserFeedbackBtn');
  // Typed without choosing a field, so the form must have put the focus into its text box by
  // itself.
  await page.keyboard.type(text);
  await page.click('#saveFeedbackBtn');
}

test('feedback becomes a plan and a note, and neither is lost or called saved when the store refuses', async ({ studio }) => {
  const said = plainBoxes(studio);
  const model = await handModel(studio);
  await openWork(studio, 'siel', '<h2>Eins</h2><p>Der Nebel kam.</p><h2>Zwei</h2><p>Die Flut stieg.</p>');
  await refuseSmallWrites(studio, 'tintenkate.testleser.');
  await enterFeedback(studio, 'Zu <i>langsam</i>.');
  expect(said.at(-1)).toContain('❌ Feedback konnte nicht gespeichert werden');
  await refuseSmallWrites(studio, null);
  await studio.click('#saveFeedbackBtn');
  await expect(studio.locator('.testleser-item-card')).toHaveText(/Testleser \(Gesamtes Werk\).*Zu <i>langsam<\/i>\./);
  // The second click of the pair must do no further harm: a single undo brings the card back, and
  // just once.
  await studio.getByTitle('Feedback löschen').dblclick();
  await expect(studio.locator('.testleser-item-card')).toHaveCount(0);
  await studio.getByRole('button', { name: 'Rückgängig' }).click();
  await expect(studio.locator('.testleser-item-card')).toHaveCount(1);

  // Typed immediately before the comparison starts; the prompt for the second section must already
  // contain it.
  await typeAtEnd(studio, ' Eben getippt.');
  await studio.click('#compareFeedbackWithBookBtn');
  await expect(content(studio)).toHaveText('Prüfe Manuskript – Abschnitt 1 von 2 …');
  await studio.click('#savePlanAsNoteBtn');
  await expect.poll(() => said.at(-1)).toBe('Bitte zuerst den vollständigen Buchabgleich abschließen.');
  await model.answer('Nicht belegt');
  expect(await model.answer('Belegt')).toContain('Die Flut stieg. Eben getippt.');
  await model.answer('1. Kürzen');
  await expect(content(studio)).toHaveText('1. Kürzen');

  await breakStore(studio, { reads: ['tintenkate.research.'] });
  await studio.click('#savePlanAsNoteBtn');
  await closeNotice(studio, 'deine Recherche');
  await expect.poll(() => said.at(-1)).toContain('❌ To-Do-Plan konnte nicht gesichert werden');
  await breakStore(studio, {});
  await studio.click('#savePlanAsNoteBtn');
  await expect(content(studio)).toBeHidden();
  await studio.click('#rechercheToggleBtn');
  await expect(studio.locator('#rechercheDrawer')).toContainText('Testleser To-Do-Plan');
});

test('the comparison of a novel asks first, leaves the author her keyboard, and ends when she says so', async ({ studio }) => {
  const said = plainBoxes(studio);
  const model = await handModel(studio);
  await openWork(studio, 'siel', novel());
  await enterFeedback(studio, 'Zu lang.');
  await studio.click('#compareFeedbackWithBookBtn');
  await model.asked();
  // Eight chapters in two parts each make 16 sections, and the plan is one more request: 17.
  expect(said).toEqual([expect.stringContaining('etwa 17 KI-Anfragen')]);
  await studio.keyboard.press('Escape');
  await typeAtEnd(studio, ' Sie schreibt.');
  expect(await model.answer('Belegt')).toContain('Kapitel: Kapitel 1, Teil 1\n');
  await expect(studio.locator('.job-line:visible')).toContainText('Abschnitt 2 von 16 …');
  await studio.keyboard.type(' Und weiter.');
  await expect(content(studio)).toBeHidden();
  await expect(sheet(studio)).toHaveText(/Sie schreibt\. Und weiter\.$/);

  // A click during a running comparison shows that one again, still at section 2, and starts no
  // other.
  await studio.click('#compareFeedbackWithBookBtn');
  await expect(content(studio)).toHaveText('Prüfe Manuskript – Abschnitt 2 von 16 …');
  await studio.click('#endComparisonBtn');
  await expect(content(studio)).toBeHidden();
  // Answers the request left open when the comparison was ended. Had the run continued, it would
  // now ask for section 3, and the next `answer` would find two open requests where it insists on
  // exactly one.
  await model.answer('Zu spät');

  await studio.click('#compareFeedbackWithBookBtn');
  // Six failed requests end the run: with fewer, this loop would wait in vain, and with more, the
  // error would not be shown yet.
  for (let question = 0; question < 6; question++) await model.answer(new Error('Kein Modell.'));
  await expect(content(studio)).toHaveText('❌ Fehler beim Buchabgleich: Kein Modell.');
});
