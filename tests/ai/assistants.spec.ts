/*
 * Drives the AI helpers of a German writing program in a real browser: word finder, chat, coach,
 * ghostwriter, chapter planner, twists, curves and help. Before a test body runs, a three-chapter
 * novel is opened. The tests queue model answers in the order the program will ask for them, work
 * the interface, and then compare the saved blocks, the shown text and the recorded prompts.
 * Answers that are held back let a test change the work, the chapter or the chat while a request
 * is still open. A queue that is out of step with the clicks hands an answer to the wrong request.
 */
import type { Page } from '@playwright/test';
import { novel } from '../review/desk';
import { addWork, openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { busy, expect, late, messy, refused, test } from '../support/models';
import { openShortNovel, savedBlocks } from '../support/short-novel';

const FIRST = 'Ilse stellte die Lampe ins Fenster.';
const notice = (page: Page) => page.locator('#universalAlertModal');

/**
 * Waits for the text before pressing Escape, so that the key closes the expected notice and does
 * not land in the page underneath.
 */
async function closeNotice(page: Page, text: string) {
  await expect(notice(page)).toContainText(text);
  await page.keyboard.press('Escape');
}

/**
 * Typing an empty string only puts the caret behind the first paragraph; Shift+Home then selects
 * back to the start of its line. The editor takes over the browser's selection a moment later, so
 * the helper waits until its state is no longer empty. Without that wait a following click could
 * ask the model with no passage.
 */
async function selectFirstParagraph(page: Page) {
  await typeAtEnd(page, '');
  await page.keyboard.press('Shift+Home');
  await page.waitForFunction(() => !window.EditorBridge!.getEditor()!.state.selection.empty);
}

// The novel has six blocks, a heading and a paragraph for each of three chapters. Index 1 is
// therefore the first paragraph and index 5 the last one, which the block numbers and lengths
// below rely on.
test.beforeEach(({ studio }) => openShortNovel(studio));

test('the word finder saves no marker, leaves "???" when cancelled, and its word is one undo step', async ({ studio, models }) => {
  const popup = studio.locator('.word-suggest-popup');
  // An answer made by late() is held until release(), and its asked promise yields the request.
  // That opens a window in which the marker can be seen and the search cancelled.
  const tooLate = late('spät');
  models.answer(tooLate);
  await typeAtEnd(studio, ' Was???');
  expect((await tooLate.asked).prompt).toContain(`${FIRST} Was???\n"""`);
  await expect(studio.locator('.word-suggest-marker')).toBeVisible();
  // The marker is visible in the editor at this moment, yet the saved block holds the bare
  // question marks.
  expect((await savedBlocks(studio))[1]).toBe(`${FIRST} Was???`);
  await studio.keyboard.press('Escape');
  tooLate.release();
  // A fourth question mark right after a cancelled search must not start another one, and the
  // released answer must not open the popup. The saved text further down therefore reads
  // "Was????".
  await studio.keyboard.type('?');
  await expect(popup.or(studio.locator('.word-suggest-marker'))).toHaveCount(0);

  // Four answers for four requests: one with nothing usable in it, a server error, a badly
  // formatted list, and the list for the second try. From the third, the introduction, numbering,
  // asterisks and quotation marks must go. Eight words remain, of which the popup offers the first
  // six, so "lau" and "matt" are missing below.
  models.answer(',,', busy, 'Hier sind 6 Vorschläge:\n1) **leise**,\n2. "sacht", <b>, zag, still, sanft, lau, matt', 'zag, bang');
  await studio.keyboard.type(' A ???');
  await expect(popup).toContainText('Keine Vorschläge gefunden.');
  await studio.keyboard.type(' B ???');
  await expect(popup).toContainText('❌ Ollama Server meldet HTTP 503');
  // Backspace closes the error popup and also deletes one character, which is why "B ??" has two
  // question marks in the saved text.
  await studio.keyboard.press('Backspace');
  await expect(popup).toHaveCount(0);
  await studio.keyboard.type(' Sie ging ???fort.');
  await expect(popup.locator('.tk-pills button')).toHaveText(['leise', 'sacht', '<b>', 'zag', 'still', 'sanft']);
  // Typing in the heading while the popup is open moves the place of the search. The word must
  // still replace its own question marks and not whatever now stands at the old position.
  await studio.keyboard.press('Control+Home');
  await studio.keyboard.type('Neu ');
  await popup.getByText('Andere Vorschläge').click();
  await popup.getByText('bang').click();
  // The bar makes the caret visible in the saved text. It lands behind "bang" and the blank that
  // was put in before "fort", so the author can type on at once.
  await studio.keyboard.type('|');
  expect((await savedBlocks(studio))[1]).toBe(`${FIRST} Was???? A ??? B ?? Sie ging bang |fort.`);
  // The first undo takes back the bar, the second the word together with its blank. The three
  // question marks return, and the search must not start again because of them.
  await studio.keyboard.press('Control+z');
  await studio.keyboard.press('Control+z');
  expect((await savedBlocks(studio))[1]).toMatch(/Sie ging \?\?\?fort\.$/);
  await expect(popup).toHaveCount(0);
});

test('a found word needs no blank before a full stop, and no second one in mid-sentence', async ({ studio, models }) => {
  // In the first sentence a full stop follows, so no blank is added and the caret stands directly
  // behind the word. In the second a blank is there already; it is kept single and the caret moves
  // behind it.
  for (const [typed, sentence] of [
    [' Es roch ???. Jensen ging.', ' Es roch tranig|. Jensen ging.'],
    [' Es war ??? dort.', ' Es war tranig |dort.'],
  ] as const) {
    models.answer('tranig');
    await typeAtEnd(studio, typed);
    await studio.locator('.word-suggest-popup').getByText('tranig').click();
    await studio.keyboard.type('|');
    // Both rounds type into the same novel, so the blocks are joined and searched for the sentence
    // instead of being compared as a whole.
    expect((await savedBlocks(studio)).join('')).toContain(sentence);
  }
});

test('the chat sends the passage that was selected, and each answer finds its own bubble and its own work', async ({ studio, models }) => {
  const bubbles = studio.locator('#aiChatHistory .ai-msg');
  // The passage has to be selected before the chat opens, because the focus then moves to the chat
  // input. The prompt below shows that the passage survives this.
  await selectFirstParagraph(studio);
  await studio.click('#aiAssistantToggleBtn');
  await expect(studio.locator('#aiChatActiveModelBadge')).toHaveText('OLLAMA: qwen3.5:9b');
  // The greeting and the closing phrase are there to be dropped: the block inserted later holds
  // the middle sentence alone. Its "<b>" must arrive as plain characters, not as bold type.
  models.answer('Gerne! Hier ist mein Vorschlag:\n\nLass <b> sie warten.\n\nIch hoffe, das hilft dir weiter!', busy);
  await studio.keyboard.type('Trägt das?\n');
  await expect(bubbles.last()).toContainText('Lass <b> sie warten.');
  expect(models.chats[0]!.prompt).toBe(`Trägt das?\n\n[Markierter Textauszug]:\n"${FIRST}"`);
  // Still six blocks: an answer in the chat changes nothing in the text until its button is
  // pressed.
  expect(await savedBlocks(studio)).toHaveLength(6);
  // The wait is set up before the click, since a native dialog halts the page until somebody
  // accepts it. Awaiting it afterwards proves that the message did appear.
  const told = studio.waitForEvent('dialog').then(box => box.accept());
  await bubbles.getByText('Als Notiz').click();
  await told;
  expect(await studio.evaluate(() => window.dbGet!('tintenkate.research.roman'))).toMatchObject([{ type: 'idea', title: 'KI-Vorschlag' }]);
  await bubbles.getByText('⬇ In Text').click();
  expect((await savedBlocks(studio))[2]).toBe('Lass <b> sie warten.');

  await studio.getByText('3 Szenen-Ideen').click();
  await expect(bubbles.last()).toContainText('❌ Fehler: Ollama Server meldet HTTP 503');
  // An error bubble offers no buttons, so its message can be neither inserted nor kept as a note.
  await expect(bubbles.last().locator('button')).toHaveCount(0);
  expect(models.chats[1]!.prompt).toContain(`[Aktueller Manuskript-Auszug]:\n"""\n--- Kapitel 1 ---\n\n${FIRST}`);

  await openWork(studio, 'anderes', '<p>Fremd.</p>');
  // Bubble 0 is the greeting, 1 the question and 2 its answer, which belongs to the first novel.
  // With another work open, its button must refuse and leave the text there as it is.
  await bubbles.nth(2).getByText('In Text').click();
  await closeNotice(studio, 'für ein anderes Werk');
  expect(await savedBlocks(studio)).toEqual(['Fremd.']);

  // This request is still open when the history is cleared. The second message is refused at first
  // and stays in the input; after the clearing the same text can be sent, and "frisch" goes to
  // that question.
  const cleared = late('verwaist');
  models.answer(cleared, 'frisch');
  await studio.getByText('3 Szenen-Ideen').click();
  await studio.fill('#aiChatInput', 'Noch etwas');
  await studio.click('#aiChatSendBtn');
  await expect(studio.locator('#aiChatInput')).toHaveValue('Noch etwas');
  await studio.click('#clearAiChatBtn');
  await studio.getByRole('button', { name: '🗑️ Verlauf leeren' }).click();
  await studio.click('#aiChatSendBtn');
  await expect(bubbles).toHaveText([/zurückgesetzt/, 'Noch etwas', /frisch/]);
  // Moves the focus from the chat back into the text, to show that Escape closes the chat from
  // there too.
  await typeAtEnd(studio, '');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('body')).not.toHaveClass(/ai-assistant-open/);
});

test('coach and ghostwriter insert only answers, never their own messages', async ({ studio, models }) => {
  const answer = studio.locator('#coachResultText');
  await studio.click('#coachNavBtn');
  await selectFirstParagraph(studio);
  // The chapter heading and the polite opening are wrapping that has to go. What remains are two
  // paragraphs, which must become two separate blocks when inserted.
  const slow = late('## Kapitel 4: Nacht\n\nGerne! Hier ist es:\nEs zog.\n\nDie Tür schlug.');
  models.answer(slow, `Markierter Text:\n"${FIRST}"\n\nHier ist der geschärfte Dialog:\n"Ilse rief: „Licht!“"`, busy);
  await studio.click('#coachLektorBtn');
  expect(await slow.asked).toMatchObject({ system: /Chef-Lektor/, prompt: expect.stringContaining(`[Markierter Text]:\n"${FIRST}"`) });
  // Pressed while the answer is still on its way. The block list below holds "Es zog." once, so
  // the waiting message was not inserted.
  await studio.click('#coachInsertBtn');
  slow.release();
  // Compares the rendered text, because the empty line between the paragraphs is part of what is
  // being checked.
  await expect(answer).toHaveText('Es zog.\n\nDie Tür schlug.', { useInnerText: true });
  await studio.click('#coachInsertBtn');
  await expect(studio.locator('#coachInsertBtn')).toHaveText('✓ Eingefügt!');
  // Selects the first six characters of the answer, "Es zog" without its full stop. The next
  // insert must take this part and not the whole answer, which gives the fourth block in the
  // expected list.
  await answer.evaluate(({ firstChild }) => getSelection()!.setBaseAndExtent(firstChild!, 0, firstChild!, 6));
  await studio.click('#coachInsertBtn');
  await expect.poll(async () => (await savedBlocks(studio)).slice(1, 5)).toEqual([FIRST, 'Es zog.', 'Die Tür schlug.', 'Es zog']);
  // What the prompt had put around the passage comes back with the answer.
  await studio.locator('#pagesStack .page-editor p').first().click({ clickCount: 3 });
  await studio.click('#coachDialogBtn');
  // The repeated passage, the introduction and the outer quotation marks are gone, while the
  // German quotation marks inside the sentence stay.
  await expect(answer).toHaveText('Ilse rief: „Licht!“');
  await studio.click('#coachInsertBtn');
  await expect.poll(async () => (await savedBlocks(studio))[5]).toBe('Ilse rief: „Licht!“');
  await studio.click('#coachContinueBtn');
  await expect(answer).toHaveText(/^❌ Fehler: /);
  await studio.click('#coachInsertBtn');
  // Six blocks at the start, two from the whole answer, one from the selected part and one from
  // the dialogue make ten. The error message on show has added none.
  expect(await savedBlocks(studio)).toHaveLength(10);

  // The opening paragraph repeats one word a hundred times, more than the prompt may carry. The
  // last text paragraph sits in a quotation with a heading behind it, so the end of the work is
  // not the place to continue.
  await openWork(studio, 'zitat', `<p>${'Früher. '.repeat(100)}</p><blockquote><p>Sie sagte</p></blockquote><h2>Danach</h2>`);
  // Emphasis marks, a line break within the sentence and blanks around it must all be gone before
  // the proposal is shown.
  const proposal = late(' *nichts*\nmehr. ');
  models.answer(proposal);
  await studio.click('#worksNavBtn');
  await studio.keyboard.press('Control+Space');
  // Between 80 and 85 of the hundred repetitions are left, so the excerpt is cut at its front and
  // keeps the end whole. The expression takes what stands between the two lines of quotation
  // marks.
  expect(/"""\n(.*)\n"""/s.exec((await proposal.asked).prompt)![1]).toMatch(/^(Früher\. ?){80,85}\n\nSie sagte\n\nDanach$/);
  // There is nothing to insert yet. If this click had any effect, the saved blocks below would
  // hold more than the one proposal.
  await studio.click('#ghostwriterInsertBtn');
  proposal.release();
  await expect(studio.locator('#ghostwriterResultText')).toHaveText('nichts mehr.');
  await studio.click('#ghostwriterInsertBtn');
  expect((await savedBlocks(studio)).slice(1)).toEqual(['Sie sagte nichts mehr.', 'Danach']);
  // One undo removes the whole proposal and leaves the author's own words.
  await studio.keyboard.press('Control+z');
  expect((await savedBlocks(studio))[1]).toBe('Sie sagte');

  // Zen mode hides the panel, so the proposal comes to the sheet.
  models.answer('wenig.', 'viel.');
  await studio.click('#topbarZenBtn');
  await studio.keyboard.press('Control+Space');
  await expect(studio.locator('#zen #ghostwriterResultText')).toHaveText('wenig.');
  // Escape discards the proposal on the sheet but keeps Zen mode open, as the next request is
  // answered there again. The word "wenig." must therefore be missing from the final text.
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#ghostwriterResultText')).toBeHidden();
  await studio.keyboard.press('Control+Space');
  await expect(studio.locator('#zen #ghostwriterResultText')).toHaveText('viel.');
  await studio.click('#ghostwriterInsertBtn');
  await expect(studio.locator('#ghostwriterResultText')).toBeHidden();
  await studio.click('#closeZen');
  // The same element that was shown on the sheet is back in the panel once Zen mode ends.
  await expect(studio.locator('#coachPanelCard #ghostwriterResultText')).toBeVisible();
  expect((await savedBlocks(studio))[1]).toBe('Sie sagte viel.');
});

test('at a chapter’s end a proposal joins the last sentence, not the empty line behind the page break', async ({ studio, models }) => {
  // A page break is followed by an empty paragraph, which is strictly the last one of the first
  // chapter. A proposal placed there would stand alone on the next page.
  const pageBreak = '<div data-manual-page-break="1"><br></div><p></p>';
  await openWork(studio, 'siel', `<h2>Eins</h2><p>Sie sah auf.</p>${pageBreak}<h2>Zwei</h2><p>»Ich war da.«</p>`);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  // The caret stands once in the paragraph and once in the heading. Both times the proposal must
  // join the last sentence, hence two copies in one block.
  for (const goThere of ['p', 'h2']) {
    models.answer('"Nein."');
    await studio.locator(`#pagesStack .page-editor ${goThere}`).first().click();
    await studio.keyboard.press('End');
    await studio.keyboard.press('Control+Space');
    await expect(studio.locator('#ghostwriterResultText')).toHaveText('"Nein."');
    await studio.click('#ghostwriterInsertBtn');
  }
  // The model sent straight quotation marks and the panel shows them so. On insertion they take
  // the form that the second chapter of this book uses.
  expect((await savedBlocks(studio))[1]).toBe('Sie sah auf. »Nein.« »Nein.«');
});

test('a proposal goes on where the caret stands, and is gone with its section', async ({ studio, models }) => {
  await openWork(studio, 'flut', novel({ 1: '<p>Sie sah auf. Er schwieg.</p>' }));
  const opening = studio.locator('#pagesStack .page-editor p').first();
  await opening.click();
  await studio.keyboard.press('Home');
  // Twelve steps from the start of the line put the caret right behind "auf.", in the middle of
  // the paragraph.
  for (let letter = 0; letter < 'Sie sah auf.'.length; letter++) await studio.keyboard.press('ArrowRight');
  models.answer('Draußen fiel Schnee.', 'Niemand kam.', 'Es wurde Tag.');
  await studio.keyboard.press('Control+Space');
  const proposal = studio.locator('#ghostwriterResultText');
  await expect(proposal).toHaveText('Draußen fiel Schnee.');
  // The excerpt ends at the caret, so the sentence behind it is not given as the text to continue.
  expect(models.chats.at(-1)!.prompt).toContain('Sie sah auf.\n"""');
  await studio.click('#ghostwriterInsertBtn');
  await expect(opening).toHaveText('Sie sah auf. Draußen fiel Schnee. Er schwieg.');
  // Typing goes on behind the inserted sentence, which shows where the caret was left.
  await studio.keyboard.type(' Viel.');
  await expect(opening).toHaveText('Sie sah auf. Draußen fiel Schnee. Viel. Er schwieg.');

  await studio.keyboard.press('Control+Space');
  await expect(proposal).toHaveText('Niemand kam.');
  // The open proposal was made for a place in another section, so changing the section removes it
  // instead of letting it be inserted here.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(3));
  await expect(proposal).toBeHidden();
  // In a chapter that was only opened it goes on where the chapter ends.
  await studio.keyboard.press('Control+Space');
  await expect(proposal).toHaveText('Es wurde Tag.');
  await studio.click('#ghostwriterInsertBtn');
  await expect(studio.locator('#pagesStack .page-editor p').last()).toHaveText(/Es wurde Tag\.$/);
});

test('an answer goes to the end of the chapter that it was asked for, whatever is open by then', async ({ studio, models }) => {
  // The part title comes first and forms a section of its own. It is the one on show when the
  // coach is asked, so the program has to pick the first real chapter itself.
  await openWork(studio, 'flut', `<h1>Erster Teil</h1>${novel()}`);
  const title = () => studio.locator('#pagesStack .page-editor').locator('h1,h2').first();
  await expect(title()).toHaveText('Erster Teil');
  await studio.click('#coachNavBtn');
  models.answer('Es wurde still.');
  await studio.click('#coachContinueBtn');
  await expect(studio.locator('#coachResultText')).toHaveText('Es wurde still.');
  // A title page is no text to go on from.
  expect(models.chats.at(-1)!.prompt).toMatch(/Nummer 1-41-7 lief über das Watt\.\n"""/);
  // Another chapter is open when the answer is inserted. The text still goes to chapter 1, and the
  // program opens that chapter and says so in a notice.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(4));
  await studio.click('#coachInsertBtn');
  await closeNotice(studio, 'am Ende von „Kapitel 1“');
  await expect(title()).toHaveText('Kapitel 1');
  await expect(studio.locator('#pagesStack .page-editor p').last()).toHaveText('Es wurde still.');

  await studio.click('#novelNavBtn');
  models.answer('Da fiel ein Schuss.');
  await studio.click('#cliffhangerBtn');
  await expect(studio.locator('#novelPreviewText')).toHaveValue('Da fiel ein Schuss.');
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(4));
  await studio.click('#btnInsertNovelPreview');
  await closeNotice(studio, 'am Ende von „Kapitel 1“');
});

test('the title page of a book that has another name in the library is no text to go on from', async ({ studio, models }) => {
  const front = '<h1>Siel</h1><p>Roman von Ilse Brandt</p><p>nach den Briefen ihrer Mutter und den Tagebüchern ihres Vaters vom Deich</p>';
  // The library calls the copy "Siel (2)", but its title page still reads "Siel". Comparing the
  // heading with the library title alone would take the front matter for a chapter and continue
  // from the line about the letters.
  await addWork(studio, { id: 'siel', title: 'Siel (2)', copyOf: 'Siel', pages: [`${front}<h1>Eins</h1><p>Es regnet.</p>`] });
  expect(await studio.evaluate(() => window.openWorkById!('siel'))).toBe(true);
  await studio.click('#novelNavBtn');
  models.answer('Da fiel ein Schuss.');
  await studio.click('#cliffhangerBtn');
  await expect(studio.locator('#novelPreviewText')).toHaveValue('Da fiel ein Schuss.');
  expect(models.chats.at(-1)!.prompt).toContain('Es regnet.\n"""');
});

test('text for a chapter finds its end in the whole book too, and leaves an author alone who writes elsewhere', async ({
  studio,
  models,
}) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  // Looks the paragraph up anew at each call, as the sheet changes between uses.
  const second = () => sheet.getByText('Marit kam über den Deich.');
  const texts = () => sheet.locator('> *').allTextContents();
  await studio.click('#coachNavBtn');
  models.answer('Es wurde still.');
  await studio.click('#coachContinueBtn');
  await expect(studio.locator('#coachResultText')).toHaveText('Es wurde still.');
  // Leaves the view of a single chapter, so the end of chapter 1 is now in the middle of the sheet
  // and not at its end.
  await studio.evaluate(() => window.TintenkateChapterMode!.leave());
  await second().click();
  await studio.keyboard.press('End');
  await studio.click('#coachInsertBtn');
  await closeNotice(studio, 'am Ende von „Kapitel 1“');
  expect((await texts()).slice(1, 4)).toEqual([FIRST, 'Es wurde still.', '--- Kapitel 2 ---']);
  // The insertion happened further up, in chapter 1. That these letters still land behind Marit's
  // sentence proves that the author's caret stayed with its text.
  await studio.keyboard.type(' Da.');
  expect((await texts())[4]).toBe('Marit kam über den Deich. Da.');

  await studio.click('#novelNavBtn');
  // Queues the answer before the click that asks for it, and waits until the preview shows it. A
  // following insert therefore acts on the new text and not on the previous one.
  const askForCliffhanger = async (text: string) => {
    models.answer(text);
    await studio.click('#cliffhangerBtn');
    await expect(studio.locator('#novelPreviewText')).toHaveValue(text);
  };
  await askForCliffhanger('Da fiel ein Schuss.');
  expect(models.chats.at(-1)!.prompt).toContain('Marit kam über den Deich. Da.\n"""');
  await studio.click('#btnInsertNovelPreview');
  await closeNotice(studio, 'an dein aktuelles Kapitel angefügt');
  expect((await texts()).slice(4, 7)).toEqual(['Marit kam über den Deich. Da.', 'Da fiel ein Schuss.', '--- Kapitel 3 ---']);
  // A single undo removes the cliffhanger and leaves the words typed before it.
  await studio.evaluate(() => window.undo!());
  expect((await texts()).slice(4, 6)).toEqual(['Marit kam über den Deich. Da.', '--- Kapitel 3 ---']);

  // Meanwhile the chapter is cut in two, and its end moves behind the next one.
  await askForCliffhanger('Das Licht ging aus.');
  // The new heading goes between the heading of chapter 2 and its paragraph. Chapter 2 is left
  // empty, and the sentence that the cliffhanger belongs to now stands under "Die Flut".
  await sheet.getByText('--- Kapitel 2 ---').click();
  await studio.keyboard.press('End');
  await studio.keyboard.type('\nDie Flut');
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.commands.setHeading({ level: 2 }));
  // The second argument is a step, not a target: section 2, "Die Flut", moves one place down
  // behind chapter 3. The insert must follow the sentence there, not the number the chapter once
  // had.
  await studio.evaluate(() => window.moveChapter!(2, 1));
  await studio.click('#btnInsertNovelPreview');
  await closeNotice(studio, 'an dein aktuelles Kapitel angefügt');
  const moved = ['Die Flut', 'Marit kam über den Deich. Da.'];
  const third = ['--- Kapitel 3 ---', 'Das Wasser stieg bis zur dritten Stufe.'];
  expect((await texts()).slice(3)).toEqual(['--- Kapitel 2 ---', ...third, ...moved, 'Das Licht ging aus.']);

  await askForCliffhanger('Niemand kam.');
  // Index 3 is the moved section with the sentence the answer was asked for. With its place gone,
  // the insert must refuse rather than choose another chapter.
  await studio.evaluate(() => window.EditorBridge!.deleteChapterByIndex(null, 3));
  await studio.click('#btnInsertNovelPreview');
  await closeNotice(studio, 'gibt es nicht mehr');
  expect((await texts()).slice(3)).toEqual(['--- Kapitel 2 ---', ...third]);
});

test('the coach revises the passage that was shown, but no word that was found', async ({ studio, models }) => {
  await studio.click('#coachNavBtn');
  const blockId = await studio.evaluate(() => window.ManuscriptCore!.getState()!.blocks[1]!.id);
  // A passage as long as the whole sentence is sent as marked text. With an end of 4 just "Ilse"
  // is shown, a single found word, and the coach gets the current text instead.
  for (const [to, sent] of [
    [FIRST.length, `[Markierter Text]:\n"${FIRST}"`],
    [4, '[Aktueller Text'],
  ] as const) {
    await studio.evaluate(([blockId, to]) => window.showPassage!({ blockId, to }), [blockId, to] as const);
    // The number makes the two answers differ, so the second round cannot pass on the answer left
    // over from the first.
    models.answer(`Ilse stellte ${to} Lampen ins Fenster.`);
    await studio.click('#coachLektorBtn');
    await expect(studio.locator('#coachResultText')).toHaveText(`Ilse stellte ${to} Lampen ins Fenster.`);
    expect(models.chats.at(-1)!.prompt).toContain(sent);
  }
});

test('the next chapter is numbered from the whole book and lands at its end, once', async ({ studio, models }) => {
  await studio.click('#novelNavBtn');
  await expect(studio.locator('.novel-model')).toHaveText('OLLAMA: qwen3.5:9b✓ KI bereit');
  await studio.getByText('Szenenplaner').click();
  await studio.fill('#sceneGoal', 'Fliehen');
  // Takes control of the page's timers, so that half a minute of progress can pass at once.
  await studio.clock.install();
  const chapter = late('## Kapitel 2 – Nebel\n\n<p>Der Nebel kam.</p>');
  // The error goes to the cliffhanger and the held answer to the chapter. The failed request must
  // not stand in the way of the next one.
  models.answer(busy, chapter);
  await studio.click('#cliffhangerBtn');
  await expect(studio.locator('#novelAiStatusDetail')).toHaveText(/^❌ Ollama/);
  await studio.click('#generateChapterBtn');
  // The request builds on the end of the third chapter and asks for number 4. The s flag lets the
  // dots run across line breaks in the prompt.
  expect((await chapter.asked).prompt).toMatch(/Ende von Kapitel 3.*dritten Stufe\.\n""".*KAPITEL 4.*Szenenziel der Figur: Fliehen/s);
  await studio.clock.runFor(30_000);
  // The bar is an estimate driven by time. After thirty seconds without an answer it must still
  // stop short of the end.
  await expect(studio.locator('#novelAiProgressPercent')).toHaveText('93 %');
  chapter.release();
  // The model called its chapter number 2; the heading is replaced by the one that fits the book,
  // and the paragraph tags are removed.
  await expect(studio.locator('#novelPreviewText')).toHaveValue('--- Kapitel 4 ---\n\nDer Nebel kam.');
  expect(await savedBlocks(studio)).toHaveLength(6);
  // Both clicks happen in one call inside the page, with no pause in which the button could be
  // redrawn. Still one chapter is added, and one undo removes it.
  await studio.locator('#btnInsertNovelPreview').evaluate((button: HTMLElement) => [button.click(), button.click()]);
  await closeNotice(studio, 'Neues Kapitel wurde erfolgreich');
  expect((await savedBlocks(studio)).slice(5)).toEqual(['Das Wasser stieg bis zur dritten Stufe.', '--- Kapitel 4 ---', 'Der Nebel kam.']);
  await studio.keyboard.press('Control+z');
  expect(await savedBlocks(studio)).toHaveLength(6);

  const forOtherWork = late('Zu spät.');
  models.answer(forOtherWork);
  await studio.click('#cliffhangerBtn');
  await forOtherWork.asked;
  // The work changes while the request is open. The answer that then arrives must not be offered
  // as a preview, since it continues a different story.
  await openWork(studio, 'leer', '<p></p>');
  forOtherWork.release();
  await expect(studio.locator('#novelAiStatusDetail')).toContainText('anderen Werk');
  await expect(studio.locator('#novelPreviewCard')).toBeHidden();
  // The work is empty and no idea has been entered, so there is nothing to build a chapter on and
  // the program asks for an idea first.
  await studio.click('#generateChapterBtn');
  await closeNotice(studio, 'Bitte trage eine Romanidee');
  await studio.fill('#novelIdea', 'Eine Flut');
  await studio.getByRole('button', { name: 'Geruch' }).click();
  await studio.click('#generateChapterBtn');
  await expect(studio.locator('#novelPreviewTitle')).toHaveText('📖 Kapitel 1 (Vorschau):');
  expect(models.chats.at(-1)!.prompt).toMatch(/- Idee: Eine Flut\n.*- Tonalität: Spannend\n- Sinne: Geruch\n/s);
});

test('twists and curves take messy answers as text, and a refusal leaves the picture as it was', async ({ studio, models }) => {
  // The refusal answers the first request, the list the second. In the list "Halb" has no
  // description and is left out; of the three complete entries the first two are shown.
  models.answer(
    refused,
    messy([{ title: 'Verrat', desc: 'Der <i>Mentor lügt' }, { title: 'Halb' }, { title: 'C', desc: 'c' }, { title: 'D', desc: 'd' }]),
  );
  await studio.evaluate(() => window.generatePlotTwists!());
  await expect(studio.locator('#plotTwistContent')).toHaveText('KI-Anfrage fehlgeschlagen: Keine gültigen Plot-Twists erhalten.');
  await studio.click('#rerollTwistsBtn');
  await expect(studio.locator('.twist-card-title')).toHaveText(['✦ Verrat', '✦ C']);
  await studio.locator('.twist-insert-btn').first().click();
  // Title and description are joined into one block, and the unclosed tag stays as the characters
  // the model wrote.
  expect((await savedBlocks(studio))[2]).toBe('Verrat: Der <i>Mentor lügt');
  await studio.evaluate(() => window.openTensionCurve!());
  await expect(studio.locator('#tensionContent')).toContainText(/\d Seiten? · 29 Wörter\).*nicht aus deinem Text berechnet/);
  await studio.click('#closeTensionBtn');

  await openWork(studio, 'lang', `<h1>Erster Teil</h1>${longBook()}`);
  await studio.click('#coachNavBtn');
  await studio.click('#coachPacingCurveBtn');
  await expect(studio.locator('.pacing-point')).toHaveCount(40);
  // Keeps the diagnosis made without a model, to check that a failed analysis does not overwrite
  // it.
  const local = await studio.locator('#pacingDiagnosisTitle').textContent();
  // The first row has a word for a score and is unusable; the other nineteen have 12, which is
  // above the scale and must count as 10. That gives the average of 10,0.
  const rows = messy(Array.from({ length: 20 }, (_, index) => ({ chapter: index + 1, title: '<b>', score: index ? 12 : 'hoch' })));
  // Forty chapters go out in two parts of twenty, with two tries for each. Four refusals use up
  // the first click. On the second, one part succeeds at once and the other after a refusal.
  models.answer(refused, refused, refused, refused, rows, refused, rows);
  await studio.click('#pacingAiAnalyzeBtn');
  await expect(studio.locator('#pacingAiStatus')).toContainText('nicht lesbar');
  await expect(studio.locator('#pacingDiagnosisTitle')).toHaveText(local!);
  await studio.click('#pacingAiAnalyzeBtn');
  await expect(studio.locator('#pacingDiagnosisTitle')).toHaveText('📊 Gesamt-Pacing: Ø 10,0 / 10');
  // Two parts with nineteen usable rows each make 38 titles, so the numbering of the rows starts
  // again within a part. The tag is shown as text.
  await expect(studio.locator('.pacing-chap-head b')).toHaveText(Array(38).fill('§ <b>'));
});

test('the help chat tells its model the menus that are there, and names no control that is not', async ({ studio, models }) => {
  await studio.evaluate(() => window.openHelpChat!());
  models.answer('So.');
  await studio.getByText('Wie exportiere ich ein E-Book?').click();
  await expect(studio.locator('.help-msg').last()).toHaveText('So.');
  const told = models.chats[0]!.system;
  expect(told).toMatch(/^Menü Datei: Dokument öffnen \| Speichern \|.*Speicher-Doktor/m);
  expect(told).toMatch(/^Seitenleiste links: Werke \|.*System$/m);
  // Gathers the labels of the buttons in the page, hidden ones included, because the prompt may
  // name controls in closed menus and panels.
  const labels = await studio.locator('button').allTextContents();
  const named = [...told.matchAll(/„(.+?)“/g)].map(([, name]) => name!);
  // What is left over are names in German quotation marks that no button carries. Comparing with
  // an empty list makes a failure print those names.
  expect(named.filter(name => !labels.some(label => label.includes(name)))).toEqual([]);
});

test('the help chat puts each answer under its question and explains the set-up without any model', async ({ studio, models }) => {
  const light = studio.locator('#helpOllamaStatus');
  await studio.clock.install();
  await studio.evaluate(() => window.openHelpChat!());
  await expect(light).toHaveText('Ollama bereit');
  const first = late('<eins>');
  models.answer(first, 'zwei');
  // The question is typed blindly into whatever has the focus, so the input must have it first.
  await expect(studio.locator('#helpAiModal input')).toBeFocused();
  await studio.keyboard.type('Erste?\n');
  // Waits until the first request has reached the model. Only then is the second question put,
  // which keeps the queued answers with their questions.
  await first.asked;
  await studio.getByText('Wie nutze ich das Denkbrett?').click();
  // The second question is on its way before the first is answered. The answer must go above it,
  // under "Erste?", with its angle brackets as text.
  first.release();
  await expect(studio.locator('.help-msg')).toHaveText([/^Hallo/, 'Erste?', '<eins>', 'Wie nutze ich das Denkbrett?', 'zwei']);

  // The choice is forced because the native list itself is not what the user sees. This model is
  // not installed, so the light has to tell a running server from a usable model.
  await studio.locator('#helpAiProviderSelect').selectOption('ollama:llama3.1:8b', { force: true });
  await expect(light).toHaveText('Ollama läuft · Modell fehlt');
  expect(await studio.evaluate(() => localStorage.getItem('tintenkate.helpAiModel'))).toBe('ollama:llama3.1:8b');
  await models.stop();
  // The light is renewed by a timer; moving the clock ten seconds on makes it notice that the
  // server is gone.
  await studio.clock.fastForward(10_000);
  await expect(light).toHaveText('Ollama nicht erreichbar');
  await studio.getByText('Wie funktioniert das Diktieren?').click();
  await expect(studio.locator('.help-msg').last()).toHaveText(/^KI nicht erreichbar\./);
  // The server is still stopped, so these five steps must come from the program itself.
  await studio.getByText('Wie richte ich die KI ein?').click();
  await expect(studio.locator('.help-msg').last().locator('li')).toHaveCount(5);
});
