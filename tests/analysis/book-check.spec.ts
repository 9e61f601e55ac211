/*
 * Runs the check of the whole book and reads its progress line, its spelling hints and its word
 * counts. One journey proves that it reaches chapters that aren't in the sheet and text typed just
 * before. The other hooks into the check halfway through a short book and makes something happen
 * there, once for each of three cases.
 */
import type { Page } from '@playwright/test';
import { openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, test } from '../support/studio';

async function checkBook(page: Page) {
  // A panel that an earlier round left open is not clicked again.
  if (await page.locator('#ktProofRepetitionPanel').isHidden()) await page.locator('#ktProofRepetitionTrigger').click();
  await page.locator('#checkWholeBookBtn').click();
}

test('the check finds a word in the last chapter while the first is open, and what was typed a moment ago', async ({ studio }) => {
  await openWork(studio, 'lang', `${longBook()}<p>Das ist warscheinlich das Ende.</p>`);
  await expect(studio.locator('#pagesStack')).not.toContainText('warscheinlich');
  // Nothing waits between this typing and the check, so the check must take in text that may not
  // have been saved yet.
  await typeAtEnd(studio, ' Nähmlich');
  await checkBook(studio);
  await expect(studio.locator('.check-progress')).toHaveText('Buchprüfung abgeschlossen.');
  await expect(studio.locator('.check-hints')).toContainText('Nähmlich → Nämlich');
  await expect(studio.locator('.check-hints')).toContainText('warscheinlich → wahrscheinlich');
  await expect(studio.locator('.check-words li').last()).toHaveText('Kapitel: 40×');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('.book-check')).toHaveCount(0);
});

test('an edit cancels the check and a failure is told, but a save or a live run disturbs nothing', async ({ studio }) => {
  await openWork(studio, 'kurz', '<p>Wind und Wind.</p><p>Halt.</p><p>Deich und Deich.</p>');
  const midway = await studio.evaluateHandle(() => {
    const midway = { happens: '' };
    const quality = window.TintenkateLektorQuality!;
    // The middle paragraph is the trigger: Wind has been read by then and Deich has not. An edit
    // there leaves just "Wind: 2×", while an undisturbed run also lists "Deich: 2×".
    const localHints = (text?: string) => {
      if (text !== 'Halt.') return [];
      if (midway.happens === 'failure') throw new Error('kaputt');
      // The event alone stands for an edit; the text stays the same for the next round.
      if (midway.happens === 'edit') window.editors!()[0]!.dispatchEvent(new Event('input'));
      void window.saveLocal!();
      window.runAllWatchers!();
      return [];
    };
    window.TintenkateLektorQuality = { ...quality, localHints };
    return midway;
  });
  for (const [happens, outcome, words] of [
    ['edit', 'Prüfung abgebrochen – bisherige Ergebnisse.', ['Wind: 2×']],
    ['failure', 'Prüfung fehlgeschlagen: kaputt', []],
    ['save', 'Buchprüfung abgeschlossen.', ['Wind: 2×', 'Deich: 2×']],
  ] as const) {
    // Changes the object that localHints reads in the page, so the hook is installed once and
    // serves all three rounds.
    await midway.evaluate((midway, happens) => Object.assign(midway, { happens }), happens);
    await checkBook(studio);
    await expect(studio.locator('.check-progress')).toHaveText(outcome);
    await expect(studio.locator('.check-words li')).toHaveText([...words]);
    await studio.locator('.book-check').getByRole('button', { name: 'Schließen', exact: true }).click();
  }
});
