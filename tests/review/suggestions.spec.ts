/*
 * Follows the corrections a model proposes for a manuscript, from the prompt through ticking to
 * the changed text. A reply becomes a list of cards; ticked ones are applied after a confirmation,
 * provided their passage is unambiguous and the text is still the one that was checked. The tests
 * vary what happens in between: nothing, a look at another chapter, or an edit before or after the
 * reply. Native dialogs are accepted and collected in `said`, where the outcome is read.
 */
import type { Page } from '@playwright/test';
import { expect, openStudio, test } from '../support/studio';
import { handModel, novel, openDesk, plainBoxes, sheet } from './desk';

const opening = '<p>Sie wusste, das er kam. <strong>Am frühen morgen</strong> ging er langsam.</p>';
/**
 * Each entry meets a different fate in the novel. The first two are errors found once, the second
 * inside strong. "über das Watt" stands in every numbered sentence, so it is shown but cannot be
 * placed. The fourth is a matter of style, and the fifth occurs nowhere and gets no card: five
 * proposals, four cards.
 */
const changes = [
  { original: 'wusste, das er', correction: 'wusste, dass er', rule: 'Konjunktion', type: 'fehler' },
  { original: 'frühen morgen', correction: 'frühen Morgen', type: 'fehler' },
  { original: 'über das Watt', correction: 'übers Watt', type: 'fehler' },
  { original: 'ging er langsam', correction: 'schlurfte er', type: 'stil' },
  { original: 'steht nirgends', correction: 'ist erfunden', type: 'fehler' },
];

/**
 * Adds a letter at the end of the last block; the position one before the document's end is still
 * inside it. The passages to be corrected stay untouched, so a refusal can only come from
 * comparing the whole text.
 */
const changeSheet = (page: Page) =>
  page.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    view.dispatch(view.state.tr.insertText('x', view.state.doc.content.size - 1));
  });

test('only ticked, unambiguous corrections are applied, saved, and undone together', async ({ studio }) => {
  await openDesk(studio, novel({ 1: opening }));
  // "Lina" with a trailing space counts as the same name and null is skipped, while "Linda" must
  // survive as a name of its own. The prompt therefore lists two names.
  await studio.evaluate(() => {
    localStorage.setItem(
      'tintenkate.codex.siel',
      JSON.stringify({ chars: [{ name: 'Lina' }, { name: 'Lina ' }, null, { name: 'Linda' }] }),
    );
  });
  const model = await handModel(studio);
  // Without a dialog listener Playwright dismisses each box, which would answer the confirmation
  // with no.
  const said = plainBoxes(studio);
  await studio.click('#checkDudenBtn');
  expect(await model.answer({ changes })).toMatch(/HINWEIS ZUR TEXTLÄNGE: .*:\n- Lina\n- Linda\n\nTEXT:/s);
  await expect(studio.locator('.duden-change')).toHaveCount(4);
  await expect(studio.locator('#insertDramaResultBtn')).toBeHidden();
  await studio.click('#applyDudenSelectedBtn');
  await expect.poll(() => said.at(-1)).toContain('ausdrücklich aus');

  await studio.getByText('Nur Fehler auswählen').click();
  await studio.getByText('Stil-Vorschläge (1)').click();
  await expect(studio.locator('.duden-change input')).not.toBeChecked();
  // Applied while only the style card is listed: the ticks on the three errors must outlast the
  // change of filter. Two can be placed, the third is ambiguous, hence "2 übernommen, 1
  // ausgelassen".
  await studio.click('#applyDudenSelectedBtn');
  await expect.poll(() => said.at(-1)).toBe('2 KI-Vorschläge übernommen. 1 unsicherer Vorschlag ausgelassen.');
  expect(said.at(-2)).toContain('Die nicht ausgewählten Vorschläge verfallen damit.');
  await expect(studio.locator('#applyDudenSelectedBtn')).toBeHidden();
  const first = sheet(studio).locator('p').first();
  await expect(first.locator('strong')).toHaveText('Am frühen Morgen');
  // One undo must take back both corrections, as they were applied together.
  await studio.evaluate(() => window.undo!());
  await expect(first).toHaveText('Sie wusste, das er kam. Am frühen morgen ging er langsam.');
  await studio.evaluate(() => window.redo!());
  await openStudio(studio);
  await expect(first).toHaveText('Sie wusste, dass er kam. Am frühen Morgen ging er langsam.');
});

test('corrections wait while the author looks at another chapter', async ({ studio }) => {
  await openDesk(studio, novel({ 1: opening }));
  const model = await handModel(studio);
  const said = plainBoxes(studio);
  await studio.click('#checkDudenBtn');
  await model.answer({ changes });
  await studio.locator('.duden-change').first().click();
  await studio.keyboard.press('Escape');
  for (const chapter of [4, 0]) await studio.evaluate(chapter => window.TintenkateChapterMode!.enter(chapter), chapter);
  await studio.getByRole('button', { name: 'Ansehen' }).click();
  await studio.click('#applyDudenSelectedBtn');
  await expect.poll(() => said.at(-1)).toContain('1 KI-Vorschlag übernommen.');
  await expect(sheet(studio)).toContainText('Sie wusste, dass er kam.');
});

test('corrections for a text that has changed meanwhile are dropped or refused', async ({ studio }) => {
  await openDesk(studio, opening);
  const model = await handModel(studio);
  const said = plainBoxes(studio);
  await studio.click('#checkDudenBtn');
  // The edit has to fall between question and answer. Without this wait it could land before the
  // text is read, and the reply would then fit.
  await model.asked();
  await changeSheet(studio);
  await model.answer({ changes });
  await expect(studio.locator('#dramaModalContent')).toContainText('während der KI-Prüfung geändert');
  await studio.keyboard.press('Escape');

  await studio.click('#checkDudenBtn');
  await model.answer({ changes });
  await studio.locator('.duden-change').first().click();
  await changeSheet(studio);
  await studio.click('#applyDudenSelectedBtn');
  await expect.poll(() => said.at(-1)).toContain('seit der KI-Prüfung verändert');
  await expect(sheet(studio)).toContainText('wusste, das er');

  // The same dialog also shows other results, so the buttons for corrections must not linger in
  // it.
  await studio.evaluate(() => window.showDramaResult!('Logik-Lücken', 'Keine.', true));
  await expect(studio.locator('#dramaResultModal .modal-actions button:visible')).toHaveText(['✓ Ins Manuskript einfügen']);
  await expect(studio.locator('#dramaResultModal .char-modal-kicker')).toHaveText('DRAMATURGIE & PLOT');
});
