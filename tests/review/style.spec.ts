/*
 * Checks the style analysis from its result back into the text: filler words are visited and
 * struck one by one, and hints lead to their sentences. A chip opens the navigator, its arrows
 * move through the places found, and striking passes through a confirmation that previews the
 * sentence. Because the text can change between those steps, the tests alter it, switch chapters
 * or switch books in between and expect the right place or a refusal. The same is tried on a sheet
 * that has no editor behind it.
 */
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';
import { closeNotice, novel, openDesk, selectedText, sheet } from './desk';

/**
 * The first filler is split by strong, followed by a non-breaking space and then by a word in em;
 * the second stands in direct speech before a closing quotation mark. Striking the first must join
 * none of this wrongly: "wollte" takes over the capital letter and keeps its em.
 */
const fillers = '<p>Eigent<strong>lich</strong>&nbsp;<em>wollte</em> er gehen.</p><p>„Bleib eigentlich“, sagte sie.</p>';

test('a filler word is struck one place at a time, exactly as the preview says', async ({ studio }) => {
  await openDesk(studio, novel({ 1: fillers }));
  const navigator = studio.locator('.fw-nav');
  const paragraphs = sheet(studio).locator('p');
  await studio.click('#runStyleCockpitBtn');
  await studio.click('.fw-chip');
  await expect.poll(() => selectedText(studio)).toBe('Eigentlich');
  // From the keyboard the arrow keeps the focus, or the second Enter would replace the word.
  await studio.getByTitle('Vorherige Fundstelle').press('Enter');
  await expect(navigator).toContainText(/Fundstelle 2 von 2.*in wörtlicher Rede/);
  await studio.keyboard.press('Enter');
  await expect(navigator).toContainText(/Fundstelle 1 von 2.*im Erzähltext/);
  // Its words were counted in this section, and it goes back there.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(3));
  await studio.getByTitle('Nächste Fundstelle').click();
  // Still at place 1 after the detour, so one step forward gives 2, and the next wraps round to 1.
  await expect(navigator).toContainText(/Fundstelle 2 von 2/);
  await studio.getByTitle('Nächste Fundstelle').click();
  await expect(navigator).toContainText(/Fundstelle 1 von 2/);

  await studio.click('.fw-del');
  await expect(studio.locator('#uConfirmMessage')).toContainText('Nachher: Wollte er gehen.');
  await studio.click('#uConfirmBtn');
  await expect(navigator).toContainText('Fundstelle 1 von 1');
  await expect(paragraphs.first().locator('em')).toHaveText('Wollte');
  await studio.evaluate(() => window.undo!());
  await expect(paragraphs.first()).toHaveText('Eigentlich wollte er gehen.');
  await studio.evaluate(() => window.redo!());

  // The shown one keeps its button when another one is written before it.
  await studio.evaluate(() => window.EditorBridge!.insertTextAtSelection('Eigentlich. ', { position: 1, focus: false }));
  await studio.click('.fw-del');
  // The inserted word comes first in the text, so the spoken one moves from 1 of 1 to 2 of 2. The
  // box must still name the spoken one, not whatever now has the old number.
  await expect(studio.locator('#uConfirmMessage')).toContainText(/Fundstelle 2 von 2.*in wörtlicher Rede/s);
  await studio.click('#uConfirmCancelBtn');
  await studio.evaluate(() => window.undo!());

  await studio.click('.fw-del');
  await expect(studio.locator('#uConfirmMessage')).toContainText('in wörtlicher Rede');
  // Changes the text while the confirmation is open, putting another filler ahead of the spoken
  // one. The preview no longer fits, so saying yes must end in a notice instead of a deletion.
  // After the undo the same two clicks succeed.
  await studio.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    view.dispatch(view.state.tr.insertText(' eigentlich', 10));
  });
  await studio.click('#uConfirmBtn');
  await closeNotice(studio, 'zwischenzeitlich verändert');
  await studio.evaluate(() => window.undo!());
  await studio.click('.fw-del');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#styleIssuesContainer')).toContainText('Hervorragender Stil!');
  await openStudio(studio);
  await expect(paragraphs.nth(0)).toHaveText('Wollte er gehen.');
  // The space before the struck word has gone with it, so the closing quotation mark follows
  // "Bleib" directly.
  await expect(paragraphs.nth(1)).toHaveText('„Bleib“, sagte sie.');
});

test('each of many equal hints leads to its own sentence, and none into another book', async ({ studio }) => {
  await openDesk(studio, `${'<p>Das Tor wurde fest geschlossen.</p>'.repeat(25)}<p>Man sah ja nichts.</p>`);
  const cards = studio.locator('.style-issue-item');
  await studio.click('#runStyleCockpitBtn');
  await studio.click('#metricPassive');
  await expect(studio.locator('.fw-box')).toHaveCount(0);
  await studio.getByText('5 weitere Hinweise').click();
  await expect(cards).toHaveCount(25);
  // Twenty of the 25 hints show at first, so card 22, counted from zero, exists only after the
  // rest is unfolded.
  await cards.nth(22).getByRole('button').click();
  await expect.poll(() => selectedText(studio)).toBe('Das Tor wurde fest geschlossen.');
  // All 25 sentences read the same, so the selected text cannot tell them apart; the index of the
  // top-level block can. The jump must also leave nothing to undo, as it only selects.
  expect(await studio.evaluate(() => window.EditorBridge!.getEditor()!.state.selection.$from.index(0))).toBe(22);
  expect(await studio.evaluate(() => window.EditorBridge!.getEditor()!.commands.canUndo())).toBe(false);
  await studio.click('[data-stylefilter=long]');
  await expect(studio.locator('#styleIssuesContainer')).toHaveText('Keine Bremsen in dieser Kategorie.');

  await studio.click('[data-stylefilter=filler]');
  // The new book contains "Ja" as well, so the chip's word could be found here and the refusal
  // must come from the change of book.
  await openWork(studio, 'anderes', '<p>Ja.</p>');
  await studio.click('.fw-chip');
  await closeNotice(studio, 'Das Werk wurde seit der Analyse gewechselt');
  // The book is not empty, but its single short word is still too little to analyse.
  await studio.click('#runStyleCockpitBtn');
  await closeNotice(studio, 'Bitte schreibe zuerst Text');
});

test('a sheet without editor is analysed, searched and struck in too, and keeps no mark', async ({ studio }) => {
  await openDesk(studio, '<p></p>');
  // Replaces the editor with a bare page: the bridge is destroyed before its sheet is emptied, and
  // the session is told only once the new page stands.
  await studio.evaluate(() => {
    window.EditorBridge!.destroy();
    document.getElementById('pagesStack')!.replaceChildren();
    window.pageTemplate!('<p>Eigentlich wollte er gehen</p><p>Man sah eigentlich nichts.</p>');
    window.TintenkateSession!.rebuilt();
  });
  await studio.click('#runStyleCockpitBtn');
  await studio.locator('.style-issue-item button').click();
  // The first paragraph has no full stop, yet the selected sentence does not reach back into it: a
  // paragraph's end also ends a sentence.
  await expect.poll(() => selectedText(studio)).toBe('Man sah eigentlich nichts.');
  await studio.click('.fw-chip');
  await expect(sheet(studio).locator('mark')).toHaveText('Eigentlich');
  await studio.click('.fw-del');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('.fw-nav')).toContainText('Fundstelle 1 von 1');
  await studio.locator('.fw-nav').getByTitle('Schließen').click();
  await expect(sheet(studio).locator('mark')).toHaveCount(0);
  // Removing the mark must leave the text whole, and the second filler was only shown, never
  // struck.
  await expect(sheet(studio).locator('p')).toHaveText(['Wollte er gehen', 'Man sah eigentlich nichts.']);
});

test('an analysis says whose it is while another book is open', async ({ studio }) => {
  await openWork(studio, 'b', '<p>Am Siel.</p>');
  await openDesk(studio, novel({ 1: fillers }));
  await studio.click('#runStyleCockpitBtn');
  // Wait for the result first. The next check also passes when the line is absent, so before the
  // analysis is done it would prove nothing.
  await expect(studio.locator('.fw-chip').first()).toBeVisible();
  const line = studio.getByText('Diese Auswertung gehört zu');
  await expect(line).toBeHidden();
  await studio.evaluate(() => window.openWorkById!('b'));
  await expect(line).toBeVisible();
});
