/*
 * Takes one long journey through the continuity check: seed a figure and an event, run the check,
 * filter its report, jump to a passage, take over a solution, then switch books. The model is
 * played by hand, so a click on the check stays pending until `model.answer` replies, which also
 * hands back the prompt for inspection. The steps build on each other: the cards of the second
 * report stay on the desk and are used again after the third reply proves unreadable.
 */
import { openWork } from '../support/library';
import { expect, test } from '../support/studio';
import { closeNotice, handModel, novel, openDesk, selectedText, sheet } from './desk';

/**
 * Only two of the three issues become cards. The first quote differs from the book in case and
 * runs across an em element, yet counts as found. The second quotes a sentence the book does not
 * hold and is dropped, so the badge says one critical, not two. The third has no quote and stays.
 */
const report = {
  issues: [
    {
      pillar: 'knowledge',
      severity: 'critical',
      target: '<i>Ilse</i>',
      quote: 'die flut nahm Marit mit',
      issue: 'Zu früh.',
      solution: 'Sie schwieg.',
    },
    { pillar: 'char', severity: 'critical', target: 'Ilse', quote: 'Ilse ging fort.', issue: 'Erfunden.' },
    { pillar: 'item', severity: 'warning', target: 'Kein Wort davon steht im Buch', issue: 'Unklar.' },
  ],
  passed: [{ pillar: 'char', target: 'Marit' }],
};

test('a report leads to its passages in any chapter, survives an unreadable reply, and keeps to its own book', async ({ studio }) => {
  await openDesk(studio, novel({ 5: '<p>Es wurde Nacht. Die Flut <em>nahm</em> Marit mit.</p>' }));
  await studio.evaluate(() => {
    localStorage.setItem('tintenkate.codex.siel', JSON.stringify({ chars: [{ name: 'Ilse', age: 71, appearance: { build: 'hager' } }] }));
    localStorage.setItem('tintenkate.timeline.siel', JSON.stringify([{ year: 1962, title: 'Die Flut nahm Marit mit', chars: 'Ilse' }]));
  });
  const model = await handModel(studio);
  const cards = studio.locator('.continuity-issue');
  await studio.click('#checkContinuityBtn');
  await expect(studio.locator('#checkContinuityBtn')).toBeDisabled();
  // The figure was stored without a role, so a dash stands there.
  expect(await model.answer(report)).toMatch(
    /\[Figur Ilse\]: Rolle: –, Alter: 71, Aussehen: hager.*Keine Schauplätze hinterlegt\..*\[Ereignis 1962\]: Die Flut nahm Marit mit - Figuren: Ilse/s,
  );
  await expect(cards.locator('b')).toHaveText(['<i>Ilse</i>', /Kein Wort/]);

  await studio.click('[data-pillar=time]');
  await expect(studio.locator('#continuityReportContainer')).toHaveText(
    /^Gelesen: 7\.\d+ von 115\.\d+ Zeichen, ab „Kapitel 1“\.Keine Meldungen in dieser Säule\.$/,
  );
  await expect(studio.locator('#continuityStatusBadges > *')).toHaveText(['🔴 1 Kritisch', '🟡 1 Warnung', '🟢 1 Bestanden']);
  await studio.click('[data-pillar=all]');
  await studio.click('#countOk');
  await expect(studio.getByText('Keine Unstimmigkeiten festgestellt.')).toBeVisible();

  // "Die Flut" also stands in the open chapter.
  await cards.first().getByText('Zum Text').click();
  await expect.poll(() => selectedText(studio)).toBe('Die Flut nahm Marit mit');
  await expect(sheet(studio).locator('em')).toBeInViewport();
  // What the report has marked is no choice of the author's.
  await studio.click('#checkContinuityBtn');
  expect(await model.answer(report)).toContain('Es wurde Nacht. Die Flut nahm Marit mit.');
  await cards.last().getByText('Zum Text').click();
  await closeNotice(studio, 'nicht mehr eindeutig gefunden');
  // Only the first issue brings a solution, so this matches one button; with two matches the click
  // would fail.
  await cards.getByText('Lösung').click();
  await studio.click('#uConfirmBtn');
  await expect(sheet(studio).locator('p').last()).toHaveText('Sie schwieg.');

  // This book holds the quoted sentence too, so a search by text alone would succeed here. Only
  // knowing which book the report belongs to can refuse both actions.
  await openWork(studio, 'anderes', '<p>Die Flut nahm Marit mit.</p>');
  await studio.click('#checkContinuityBtn');
  await model.answer('Das kann ich nicht prüfen.');
  await closeNotice(studio, 'nicht lesbar');
  for (const action of ['Zum Text', 'Lösung']) {
    await cards.first().getByText(action).click();
    await closeNotice(studio, 'Das Werk wurde seit der Analyse gewechselt');
  }
  await studio.click('#checkContinuityBtn');
  await model.answer({ issues: [] });
  await expect(studio.locator('#continuityReportContainer')).toContainText('5-Säulen-Prüfung bestanden!');
});
