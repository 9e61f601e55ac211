/*
 * Checks that a comment and its passage stay together. The passage carries marks in the sheet, the
 * comment has a card in the drawer, and both share an id; tests change one side and look at the
 * other. They go through changes of section, restoring a project, overlapping passages, a store
 * that refuses to write, copying between works and undoing. In chapter mode the sheet holds one
 * section, so a passage often has to be fetched back before its marks can be counted. The last two
 * tests concern the button that floats beside a selection.
 */
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';
import { answerPrompt, novel, plainBoxes, refuseSmallWrites, selectedText, sheet } from './desk';

/**
 * These are mark elements, not comments: one comment has several where its passage crosses
 * emphasis, a paragraph's end or another comment.
 */
const anchors = (page: Page) => sheet(page).locator('.manuscript-comment-mark');
const cards = (page: Page) => page.locator('.comment-card-item');

/** Selects from the beginning of one passage to the end of another, and presses the bubble's button. */
async function beginComment(page: Page, first: string, last = first) {
  await page.evaluate(
    ([first, last]) => {
      const { view, state } = window.EditorBridge!.getEditor()!;
      // The first occurrence counts, so a test has to choose words that do not occur earlier in
      // the sheet.
      const find = (text: string) => window.TintenkateLektorQuality!.positions(state.doc, text!)[0]!;
      view.focus();
      view.dispatch(
        state.tr.setSelection(window.EditorKit!.TextSelection.create(state.doc, find(first!).from, find(last!).to)).scrollIntoView(),
      );
    },
    [first, last],
  );
  await page.click('#btnFloatingAddComment');
}

test('a comment stays on its passage through a change of section, a restart and the project file, and goes with its anchor', async ({
  studio,
}) => {
  plainBoxes(studio);
  await openWork(studio, 'siel', novel({ 1: '<p>Ilse stellte <em>die Lampe</em> hin.</p><p>Niemand kam.</p>' }));
  await beginComment(studio, 'stellte', 'Niemand');
  await answerPrompt(studio, ' TODO: <b>Welche</b> Lampe? ');
  // The spaces around the note are gone, and its tags are shown as letters.
  await expect(cards(studio).locator('.comment-body-text')).toHaveText('TODO: <b>Welche</b> Lampe?');
  await expect(studio.locator('#commentsCountBadge')).toHaveText('1');
  expect(await selectedText(studio), 'the next letter would replace the passage').toBe('');

  // Another section is opened first, so the project is saved while the commented passage is not in
  // the sheet. Sections count from 0 here: 4 is the one that the cards call Kapitel 5.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(4));
  // The wait for the new page begins before the restore that causes it. The bundle goes through
  // JSON as it would through a file, and void keeps the call from waiting for a restore that
  // reloads the page under it.
  await Promise.all([
    studio.waitForEvent('load'),
    studio.evaluate(async () => void window.applyRestoreDirect!(JSON.parse(JSON.stringify(await window.buildFullBackupBundle!())), true)),
  ]);
  await openStudio(studio);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(4));
  await studio.click('#commentsToggleBtn');
  await studio.click('.comment-snippet-quote');
  // The passage crosses emphasis and two paragraphs, so its marks are joined before they are
  // compared. Polling gives the jump from the other section time to arrive.
  await expect.poll(async () => (await anchors(studio).allTextContents()).join('')).toBe('stellte die Lampe hin.Niemand');
  await expect(sheet(studio)).toBeFocused();
  // The caret stands before the passage and nothing is selected: what is typed comes in front of
  // "stellte" and replaces nothing.
  await studio.keyboard.type('selbst ');
  await expect(sheet(studio)).toContainText('Ilse selbst stellte');

  await studio.keyboard.press('Escape');
  await expect(studio.locator('#commentsDrawer')).toBeHidden();
  await anchors(studio).first().click();
  await expect(cards(studio)).toBeVisible();

  // The comment is deleted from a section that does not show its passage. Back in the first one,
  // the marks have to be gone and the words still there.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(4));
  await studio.click('.btn-del-comment');
  await expect(studio.locator('.comments-empty-hint')).toHaveText('Noch keine Kommentare angelegt.');
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  await expect(sheet(studio)).toContainText('Ilse selbst stellte die Lampe hin.');
  await expect(anchors(studio)).toHaveCount(0);
});

test('comments keep their passages when others lie across, within or around them, also when one of those is deleted', async ({
  studio,
}) => {
  plainBoxes(studio);
  await openWork(studio, 'siel', novel({ 1: '<p>Ilse stellte die alte Lampe auf den Tisch.</p>' }));
  // Innen lies within Außen, while Quer shares "Lampe" with Außen and runs on beyond its end.
  // Innen names one word, so the second is undefined and beginComment takes the first for both
  // ends.
  const passages = { Innen: ['alte'], Quer: ['Lampe', 'Tisch'], Außen: ['stellte', 'Lampe'] };
  for (const [note, [first, last]] of Object.entries(passages)) {
    await beginComment(studio, first!, last);
    await answerPrompt(studio, note);
    await expect(cards(studio).first()).toContainText(note);
  }
  const anchored = async (note: string) => {
    const id = await cards(studio).filter({ hasText: note }).getAttribute('data-comment-id');
    // Overlapping comments divide each other's marks, so the pieces with one id are joined to get
    // the whole passage.
    return (await sheet(studio).locator(`mark[data-comment-id="${id}"]`).allTextContents()).join('');
  };
  const all = { Innen: 'alte', Quer: 'Lampe auf den Tisch', Außen: 'stellte die alte Lampe' };
  const [{ Innen: _, ...others }, enter] = [all, (n: number) => studio.evaluate(n => window.TintenkateChapterMode!.enter(n), n)];
  await enter(4);
  await beginComment(studio, 'Nummer 5-1-0');
  await answerPrompt(studio, 'Anderswo');
  // The newest card comes first, so the comment from the fifth chapter is on top and is the one
  // deleted next.
  await expect(cards(studio).locator('.finding-page')).toHaveText(['Kapitel 5', 'Kapitel 1', 'Kapitel 1', 'Kapitel 1']);
  await cards(studio).first().locator('.btn-del-comment').click();
  await enter(0);
  for (const [note, text] of Object.entries(all)) expect(await anchored(note)).toBe(text);
  await anchors(studio).getByText('alte', { exact: true }).last().click();
  // The word lies in the passages of both Innen and Außen; the click has to point out the card of
  // the narrower one.
  await expect(cards(studio).filter({ hasText: 'Innen' })).toHaveClass(/is-found/);

  // Out of the book, while its section is not in the sheet.
  await enter(4);
  await cards(studio).filter({ hasText: 'Innen' }).locator('.btn-del-comment').click();
  await expect(cards(studio)).toHaveCount(2);
  await enter(0);
  for (const [note, text] of Object.entries(others)) expect(await anchored(note)).toBe(text);
  await cards(studio).filter({ hasText: 'Außen' }).locator('.btn-del-comment').click();
  await expect(cards(studio)).toHaveCount(1);
  expect(await anchored('Quer')).toBe(all.Quer);
  // With its neighbours gone, Quer is a single mark again, no longer divided at "Lampe".
  await expect(anchors(studio)).toHaveCount(1);
});

test('a changed text or a full store leaves neither an anchor without comment nor a comment without anchor', async ({ studio }) => {
  const said = plainBoxes(studio);
  await openWork(studio, 'siel', '<p>Ilse stellte die Lampe hin.</p>');
  await beginComment(studio, 'Lampe');
  // The text is changed while the dialog is open, which moves the passage away from the positions
  // known when it was opened. The comment is refused then, not attached to other words.
  await studio.evaluate(() => window.EditorBridge!.insertTextAtSelection('Die alte ', { position: 1, focus: false }));
  await answerPrompt(studio, 'Welche?');
  await expect.poll(() => said.at(-1)).toContain('Die Textstelle hat sich seit dem Öffnen des Dialogs verändert.');

  await refuseSmallWrites(studio, 'tintenkate.comments.');
  await beginComment(studio, 'Lampe');
  // No text is given from here on, yet the card further down reads "Welche?": the dialog has to
  // keep the words of an attempt that failed.
  await answerPrompt(studio);
  await expect.poll(() => said.at(-1)).toContain('❌ Kommentar konnte nicht gespeichert werden');
  // Both sides are counted together, so 0 rules out a mark without a card as well as a card
  // without a mark.
  await expect(anchors(studio).or(cards(studio))).toHaveCount(0);

  await refuseSmallWrites(studio, null);
  await beginComment(studio, 'Lampe');
  await answerPrompt(studio);
  await expect(cards(studio)).toContainText('Welche?');

  await refuseSmallWrites(studio, 'tintenkate.comments.');
  // The same message was already shown above. Unless the list is emptied, the poll would find the
  // old one and pass at once.
  said.length = 0;
  await studio.click('.btn-del-comment');
  await expect.poll(() => said.at(-1)).toContain('❌ Kommentar konnte nicht gespeichert werden');
  // One mark and one card: a deletion that cannot be stored has to leave both.
  await expect(anchors(studio).or(cards(studio))).toHaveCount(2);
});

test('tasks are counted, filtered and searched, each in its own work', async ({ studio }) => {
  await openWork(studio, 'siel', '<p>Text</p>');
  await studio.click('#testleserToggleBtn');
  await studio.click('#commentsToggleBtn');
  // Opening the comments has to close the other drawer.
  await expect(studio.locator('body')).not.toHaveClass(/testleser-open/);
  for (const task of ['Sieltor nachlesen', 'Namen festlegen']) {
    await studio.click('#addNewGeneralTaskBtn');
    await answerPrompt(studio, task);
  }
  await expect(cards(studio)).toContainText(['Namen', 'Sieltor']);
  await cards(studio).first().locator('input').click();
  await expect(studio.locator('#commentsStatsSummary')).toHaveText('1 Offen · 1 Erledigt');
  await studio.click('.comment-filter-pill[data-filter=open]');
  await expect(cards(studio)).toHaveText([/Sieltor/]);
  await studio.fill('#commentsSearchInput', ' NAMEN');
  // Filter and search work together: "Namen" is found without regard to case or the leading space,
  // but it is done and the filter shows open tasks. With the filter on done, the same search finds
  // it.
  await expect(studio.locator('.comments-empty-hint')).toHaveText('Keine Aufgaben für diese Suche.');
  await studio.click('.comment-filter-pill[data-filter=done]');
  await expect(cards(studio)).toHaveText([/Namen/]);
  await studio.click('#addNewGeneralTaskBtn');
  await answerPrompt(studio, 'Karte zeichnen');
  // A new task is open and does not match the search, so it would stay hidden; adding it therefore
  // clears both the filter and the search.
  await expect(cards(studio)).toHaveText([/Karte/, /Namen/, /Sieltor/]);
  await expect(studio.locator('#commentsSearchInput')).toHaveValue('');
  await openWork(studio, 'deich', '<p>Anderes</p>');
  await expect(studio.locator('#commentsStatsSummary')).toHaveText('0 Offen · 0 Erledigt');
});

test('a comment names the page that the sheet shows beside its passage, and leads nowhere when that is deleted', async ({ studio }) => {
  const said = plainBoxes(studio);
  // The 120 paragraphs push the passage beyond the first page, and as the last line of the book it
  // belongs to the last page guide.
  await openWork(studio, 'siel', `${'<p>Die Flut lief über das Watt.</p>'.repeat(120)}<p>Niemand kam.</p>`);
  const lastPage = studio.locator('.continuous-page-guide').last();
  await expect(lastPage).toBeAttached();
  await beginComment(studio, 'Niemand');
  await answerPrompt(studio, 'Wer?');
  const page = cards(studio).locator('.finding-page');
  await expect(page).toHaveText((await lastPage.getAttribute('data-page-label'))!);
  const before = await page.textContent();
  await studio.evaluate(() => window.EditorBridge!.insertHtmlAtSelection('<p>Ebbe.</p>'.repeat(90), { position: 0, focus: false }));
  // Ninety paragraphs in front move the passage to a later page. The card has to leave its old
  // label before it is compared with the guide again.
  await expect(page).not.toHaveText(before!);
  await expect(page).toHaveText((await lastPage.getAttribute('data-page-label'))!);
  await studio.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    // The last block reaches from its own size before the end up to the end. The comment remains,
    // but its passage is gone.
    view.dispatch(state.tr.delete(state.doc.content.size - state.doc.lastChild!.nodeSize, state.doc.content.size));
    // The window starts at the very top, so any scrolling towards a passage that is gone would
    // show in the last check.
    scrollTo({ top: 0, behavior: 'instant' });
  });
  await studio.click('.comment-snippet-quote');
  await expect.poll(() => said.at(-1)).toContain('steht nicht mehr im Buch');
  expect(await studio.evaluate(() => scrollY)).toBe(0);
});

test('comments come along with a chapter that is copied into another work, once, and go when that is undone', async ({ studio }) => {
  const said = plainBoxes(studio);
  await openWork(studio, 'siel', '<h2>Ebbe</h2><p>Ilse stellte die Lampe hin.</p>');
  await beginComment(studio, 'Lampe');
  await answerPrompt(studio, 'Welche?');
  await expect(cards(studio)).toBeVisible();
  await sheet(studio).press('Control+a');
  await studio.keyboard.press('Control+c');
  await openWork(studio, 'deich', '<h2>Flut</h2><p>Niemand kam.</p>');
  await expect(cards(studio)).toHaveCount(0);
  await sheet(studio).press('Control+End');

  await refuseSmallWrites(studio, 'tintenkate.comments.');
  // The store refuses the comment, but the pasted text has to arrive all the same.
  await studio.keyboard.press('Control+v');
  await expect.poll(() => said.at(-1)).toContain('❌ Kommentar konnte nicht gespeichert werden');
  await expect(sheet(studio)).toContainText('Niemand kam.EbbeIlse stellte die Lampe hin.');
  await refuseSmallWrites(studio, null);
  // Once the store takes writes again, a click on the pasted passage brings its comment, which was
  // not lost with the failed attempt.
  await anchors(studio).click();
  await expect(cards(studio)).toContainText('Welche?');
  await cards(studio).locator('.btn-del-comment').click();
  await expect(cards(studio).or(anchors(studio))).toHaveCount(0);

  await sheet(studio).press('Control+End');
  await studio.keyboard.press('Control+v');
  await expect(cards(studio)).toContainText('Welche?');
  // Text and comment came in one step: undoing takes away both, and redoing brings both back.
  await studio.keyboard.press('Control+z');
  await expect(cards(studio).or(anchors(studio))).toHaveCount(0);
  await studio.keyboard.press('Control+y');
  await expect(cards(studio)).toContainText('Welche?');
  await studio.keyboard.press('Control+v');
  // Three copies of the text stand there now: one from the first paste, whose comment was deleted,
  // one redone and one new. The comment is already in this work, so the newest copy brings no
  // second anchor.
  await expect(sheet(studio).getByText('Ilse stellte')).toHaveCount(3);
  await expect(anchors(studio)).toHaveCount(1);
  await expect(cards(studio)).toHaveCount(1);
});

test('an anchor that came back without its comment can be taken away, and its words stay', async ({ studio }) => {
  plainBoxes(studio);
  // The mark is written into the HTML by hand, and no comment with its id exists in this work.
  await openWork(studio, 'siel', '<p>Ilse <mark class="manuscript-comment-mark" data-comment-id="cm_1">stellte</mark> sie hin.</p>');
  await anchors(studio).click();
  await expect(anchors(studio)).toHaveCount(0);
  await expect(sheet(studio)).toHaveText('Ilse stellte sie hin.');
});

test('the bubble leaves the chosen words in sight, also right under the bars, and the cover as well', async ({ studio }) => {
  await openWork(studio, 'siel', novel());
  const paragraph = sheet(studio).locator('p').nth(20);
  await paragraph.evaluate(element => {
    const bars = document.querySelector('.document-strip')!.getBoundingClientRect().bottom;
    // Puts the paragraph 5 pixels below the bars, which leaves no room for the bubble above it.
    // With its top at 900 and the bars ending at 120, the window scrolls by 775.
    scrollBy({ top: element.getBoundingClientRect().top - bars - 5, behavior: 'instant' });
  });
  await paragraph.dblclick({ position: { x: 60, y: 8 } });
  await expect(studio.locator('#floatingCommentBubble')).toBeVisible();
  const bubble = await studio.locator('#floatingCommentBubble').boundingBox();
  const words = await studio.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().bottom);
  // The bubble has to begin at or below the lower edge of the chosen words, as above them it would
  // lie under the bars.
  expect(bubble!.y).toBeGreaterThanOrEqual(words);
  await studio.click('#coverNavBtn');
  await expect(studio.locator('#floatingCommentBubble')).toBeHidden();
});

test('a word can be dragged to the line above, where the bubble stood', async ({ studio }) => {
  await openWork(studio, 'siel', '<h2>Eins</h2><p>Oben stand das Haus.</p><p>Wir sahen Ilse nicht.</p>');
  await sheet(studio)
    .locator('p')
    .last()
    .dblclick({ position: { x: 80, y: 8 } });
  const bubble = studio.locator('#floatingCommentBubble');
  await expect(bubble).toBeVisible();
  // The middle of the chosen word is where the mouse has to take hold; pressed beside it, the
  // selection would be lost instead of dragged.
  const chosen = await studio.evaluate(() => {
    const { x, y, width, height } = getSelection()!.getRangeAt(0).getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  });
  // The place of the bubble is read before the drag begins, as that is where the word will be
  // dropped.
  const { x, y, width, height } = (await bubble.boundingBox())!;
  await studio.waitForTimeout(500); // sooner at the same place it would be a double click
  await studio.mouse.move(chosen.x, chosen.y);
  await studio.mouse.down();
  await studio.mouse.move(chosen.x + 4, chosen.y); // only a short way begins to drag
  await studio.mouse.move(x + width / 2, y + height / 2, { steps: 5 });
  await studio.mouse.up();
  // The word has to land in the upper paragraph, so the bubble may not catch the drop at the place
  // where it stood.
  await expect(sheet(studio).locator('p').first()).toContainText('sahen');
});
