/*
 * Tests the marks for repeated and misspelled words, the popover that opens on them, the
 * drop-downs with their badges, and the lists of ignored words. Most journeys load a small work
 * through openChecked, click a mark or badge, choose an entry in the popover and compare the
 * resulting text. The sample sentences are built so that a replacement at the wrong passage, or in
 * the wrong case, gives a different text. Where timing matters, the journey holds back the model's
 * answers or redraws the marks itself.
 */
import type { Page } from '@playwright/test';
import { openWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const sheetText = (page: Page) => page.evaluate(() => window.EditorBridge!.getEditor()!.getText());
const repetitionMarks = (page: Page) => page.locator('.rep-inline-mark');
const spellingMarks = (page: Page) => page.locator('.spell-inline-mark');
const popover = (page: Page) => page.locator('.rep-synonym-popover');
const choose = (page: Page, name: string) => popover(page).getByRole('button', { name }).click();

/** Opens a work and waits for the check that follows every load. */
async function openChecked(page: Page, html: string, id = 'probe') {
  await openWork(page, id, html);
  // The list loses this placeholder once a check has run; without the wait, a journey could look
  // for marks that aren't drawn yet.
  await expect(page.locator('#spellBadgesList')).not.toHaveText('Noch nicht geprüft');
}

test('after a pause in typing words are marked, and neither the caret nor the saved text knows of it', async ({ studio }) => {
  await openChecked(studio, '<p>Der Deich lag still.</p>');
  // The loaded text holds Deich once, so the pair of marks can only come from a check that ran
  // after this typing.
  await typeAtEnd(studio, ' Am Deich war es garnicht kalt.');
  await expect(repetitionMarks(studio)).toHaveText(['Deich', 'Deich']);
  await expect(spellingMarks(studio)).toHaveText(['garnicht']);
  await expect(studio.locator('.kt-proof-count')).toHaveText(['1', '1']);
  // Typed without another click: had the marking moved the caret, these letters would land
  // elsewhere in the sentence.
  await studio.keyboard.type(' Ende');
  // The pattern allows attributes on the paragraph but no element inside it, so a mark that
  // slipped into the saved text fails here. A refused save yields a falsy value, which fails as
  // well.
  expect(await studio.evaluate(async () => (await window.saveLocal!()) && window.ManuscriptCore!.toContinuousHtml())).toMatch(
    /^<p[^>]*>Der Deich lag still\. Am Deich war es garnicht kalt\. Ende<\/p>$/,
  );
});

test('the badges are those of the section that is open', async ({ studio }) => {
  await openChecked(studio, '<h2>Eins</h2><p>Siel, Siel, garnicht.</p><h2>Zwei</h2><p>Watt, Watt.</p>');
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  // An array compares the number of badges too: Watt from the second section must not be listed
  // here.
  await expect(studio.locator('#repetitionBadgesList b')).toHaveText(['Siel']);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await expect(studio.locator('#spellBadgesList')).not.toContainText('garnicht');
  await expect(studio.locator('#repetitionBadgesList b')).toHaveText(['Watt']);
});

test('a synonym changes exactly the clicked word, in its case, and one undo brings it back', async ({ studio }) => {
  const text = 'Das Haus am Siel, ein haus aus Stein, ihr Haus.';
  await openChecked(studio, `<p>${text}</p>`);
  // The second of three marks is the lower-case "haus". The popover counts from one and shows 2,
  // and the chosen "Heim" goes in as "heim".
  await repetitionMarks(studio).nth(1).click();
  await expect(popover(studio).locator('.rep-occ-btn.active')).toHaveText('2');
  await choose(studio, 'Heim');
  await expect(popover(studio)).toBeHidden();
  expect(await sheetText(studio)).toBe('Das Haus am Siel, ein heim aus Stein, ihr Haus.');
  await studio.keyboard.press('Control+z');
  expect(await sheetText(studio)).toBe(text);
});

test('what the author was led to is what changes, in its own case, and writing on closes the popover', async ({ studio }) => {
  // "Die die" stands once at the start of a sentence and once within one, and "garnicht" comes in
  // both cases. The badges group such passages under one spelling, so the case of a correction has
  // to come from the passage chosen.
  await openChecked(studio, '<h2>Die Nacht</h2><p>Nacht war es. Die die Tür, das Haus und die die Lampe. Garnicht das Haus, garnicht.</p>');
  const badge = (word: string) => studio.locator('.rep-word-badge b, .spell-error-badge b').filter({ hasText: word });
  await expect(studio.locator('.spell-error-badge b')).toHaveText(['Die Die', 'Garnicht']);
  await studio.locator('#ktProofRepetitionTrigger').click();
  await badge('Haus').click();
  await popover(studio).locator('[data-occ="2"]').click();
  await choose(studio, 'Heim');
  await studio.locator('#ktProofSpellingTrigger').click();
  await badge('Die Die').click();
  await expect(popover(studio)).toContainText('Auf „Die“ korrigieren');
  // Passage 2 is "die die Lampe", so the offer changes from „Die“ to „die“ and the sentence reads
  // "und die Lampe".
  await popover(studio).locator('[data-occ="2"]').click();
  await choose(studio, 'Auf „die“ korrigieren');
  // A string filter ignores case and also finds "Garnicht"; last() picks the lower-case one at the
  // end.
  await spellingMarks(studio).filter({ hasText: 'garnicht' }).last().click();
  await choose(studio, 'Auf „gar nicht“ korrigieren');
  const corrected = 'Nacht war es. Die die Tür, das Haus und die Lampe. Garnicht das Heim, gar nicht.';
  await expect(studio.locator('.page-editor p')).toHaveText(corrected);

  await typeAtEnd(studio, ' Es');
  await spellingMarks(studio).first().click();
  await expect(popover(studio)).toBeVisible();
  await studio.keyboard.type('hr');
  await expect(popover(studio)).toBeHidden();
});

// Each row holds an edit, the words marked anew, and the text expected after choosing "Heim". The
// last Haus begins at position 21. Thirteen characters put in at position 1 move it to 34, and the
// synonym has to follow. Position 23 lies between its a and u, which makes "Hauus"; that is no
// longer the word the popover was opened for, so nothing is replaced.
for (const [what, edit, marked, text] of [
  ['text was put before it', { text: 'Haus, Licht. ', at: 1 }, ['Haus', 'Licht'], 'Haus, Licht. Licht, Haus, Licht, Heim.'],
  ['it is no longer marked', null, ['Licht'], 'Licht, Haus, Licht, Heim.'],
  ['it was edited', { text: 'u', at: 23 }, ['Haus', 'Licht'], 'Licht, Haus, Licht, Hauus.'],
] as const) {
  test(`marks drawn anew under the popover send no synonym to another passage when ${what}`, async ({ studio }) => {
    await openChecked(studio, '<p>Licht, Haus, Licht, Haus.</p>');
    await repetitionMarks(studio).last().click();
    await studio.evaluate(
      ({ edit, items }) => {
        const { view } = window.EditorBridge!.getEditor()!;
        // A transaction changes the text without a key press, since typing would close the popover
        // that the next step needs.
        if (edit) view.dispatch(view.state.tr.insertText(edit.text, edit.at));
        window.EditorBridge!.setDiagnosticHighlights('repetition', items);
      },
      { edit, items: marked.map(word => ({ word })) },
    );
    await choose(studio, 'Heim');
    expect(await sheetText(studio)).toBe(text);
  });
}

test('a word that is half bold, or marked by both checks, is replaced as a whole', async ({ studio }) => {
  await openChecked(studio, '<p><strong>R</strong>egen und Regen.</p><p>Die Nacht Nacht kam.</p>');
  // The bold R splits the word into two mark elements, and the click hits the second. The popover
  // still counts two passages, not three elements, and the replacement covers both halves.
  await repetitionMarks(studio)
    .filter({ hasText: /^egen$/ })
    .click();
  await expect(popover(studio)).toContainText('Fundstellen (2):');
  await choose(studio, 'Schauer');
  // With one Regen replaced, the other is no repetition any more. Nacht remains, marked as a
  // repetition and as a doubled word.
  await expect(repetitionMarks(studio)).toHaveText(['Nacht', 'Nacht']);
  await studio.locator('#ktProofSpellingTrigger').click();
  await studio.locator('.spell-error-badge b').click();
  await choose(studio, 'Auf „Nacht“ korrigieren');
  expect(await studio.evaluate(() => window.EditorBridge!.getHTML())).toBe(
    '<p><strong>S</strong>chauer und Regen.</p><p>Die Nacht kam.</p>',
  );
});

test('a model is asked once for each opening, and its late answer stays out of the next word’s list', async ({ studio }) => {
  await openChecked(studio, '<p>Deich und Möwe, Deich und Möwe.</p>');
  const requests = await studio.evaluateHandle(() => {
    const requests: { prompt: string; answer(reply: string): void; fail(error: Error): void }[] = [];
    // Each request is kept open with its own answer and fail, so the journey decides which reply
    // comes first.
    window.callAiTask = (_, prompt) => new Promise((answer, fail) => requests.push({ prompt, answer, fail }));
    return requests;
  });
  const list = studio.locator('#repSynListLive');
  await repetitionMarks(studio).first().click({ button: 'right' });
  await repetitionMarks(studio).last().click();
  // Reads the first quoted word of each prompt. Exactly two entries show that neither the right
  // nor the left click asks twice.
  expect(await requests.evaluate(all => all.map(({ prompt }) => /"(.*?)"/.exec(prompt)![1]))).toEqual(['Deich', 'Möwe']);
  // Answers Deich while the popover is already showing Möwe; the list has to go on searching.
  await requests.evaluate(all => all[0]!.answer('Damm, Wall'));
  await expect(list).toHaveText('🔍 Suche passende Synonyme …');
  // The tags must appear as plain letters, because a model's reply is shown as text and not as
  // markup.
  await requests.evaluate(all => all[1]!.answer('Seevogel, <b>Lachmöwe</b>'));
  await expect(list.getByRole('button')).toHaveText(['✦ Seevogel', '✦ <b>Lachmöwe</b>']);

  await repetitionMarks(studio).first().click();
  // Index 2 exists only if opening Deich again has sent a new request, although the first one was
  // answered.
  await requests.evaluate(all => all[2]!.fail(new Error('Kein Modell')));
  await expect(list).toHaveText('❌ Kein Modell');
});

test('the popover lies wholly in the window, stays where it was dragged, and goes with a click beside it', async ({ studio }) => {
  await openChecked(studio, `${'<p>…</p>'.repeat(14)}<p>Das Haus, das Haus, garnicht.</p>`);
  const markBox = (await repetitionMarks(studio).last().boundingBox())!;
  // Cuts the window off 60 pixels below the top of the mark, which leaves hardly any room for a
  // popover beneath it.
  await studio.setViewportSize({ width: 1600, height: Math.round(markBox.y) + 60 });
  await repetitionMarks(studio).last().click();
  await expect(popover(studio)).toBeInViewport({ ratio: 1 });

  const head = popover(studio).locator('.rep-pop-head > span');
  await head.hover();
  await studio.mouse.down();
  await studio.mouse.move(400, 200);
  await studio.mouse.up();
  const { x, y } = (await popover(studio).boundingBox())!;
  await spellingMarks(studio).click();
  await expect(popover(studio)).toContainText('Prüfstelle: garnicht');
  // Compares the corner alone, since the size may differ with the content.
  expect(await popover(studio).boundingBox()).toMatchObject({ x, y });
  // A double click on the head gives up the dragged place, so the next popover opens near its mark
  // again, far to the right.
  await head.dblclick();
  await spellingMarks(studio).click();
  expect((await popover(studio).boundingBox())!.x).toBeGreaterThan(x + 100);
  // The event is sent straight to the strip, so it arrives even if something lies over it.
  await studio.locator('#docStatsStrip').dispatchEvent('click');
  await expect(popover(studio)).toBeHidden();
});

test('the drop-downs show the badges, lead to their words, and close one thing for each Escape', async ({ studio }) => {
  // Five words repeat, but four are shown. Boot leads with three passages, and Möwe is the one
  // left out until ignoring Wind makes room for it.
  await openChecked(studio, `<p>${'Wind Tang Deich Möwe Boot. '.repeat(2)}Boot.</p>`);
  const trigger = studio.locator('#ktProofRepetitionTrigger');
  const panel = studio.locator('#ktProofRepetitionPanel');
  await expect(trigger).toHaveAccessibleName('Wortwiederholungen: 4 Hinweise');
  await studio.locator('#ktProofSpellingTrigger').click();
  await trigger.click();
  await expect(studio.locator('#ktProofSpellingPanel')).toBeHidden();
  await expect(panel.locator('.rep-word-badge b')).toHaveText(['Boot', 'Wind', 'Tang', 'Deich']);
  await panel.locator('[data-word=Wind] .v53-ignore-rep').click();
  await expect(panel.locator('.rep-word-badge b')).toHaveText(['Boot', 'Tang', 'Deich', 'Möwe']);

  await panel.locator('[data-word=Boot] b').click();
  await popover(studio).locator('[data-occ="3"]').click();
  await expect(popover(studio).locator('.rep-occ-btn.active')).toHaveText('3');
  // The first Escape may close only the popover, the second the panel; after that the focus has to
  // be back in the text.
  await studio.keyboard.press('Escape');
  await expect(popover(studio)).toBeHidden();
  await expect(panel).toBeVisible();
  await studio.keyboard.press('Escape');
  await expect(panel).toBeHidden();
  await expect(studio.locator('.page-editor'), 'who has used the mouse is still in the text').toBeFocused();

  // With the marks gone, the badge has to find its word in the text itself, which the selection
  // proves.
  await studio.evaluate(() => window.EditorBridge!.setDiagnosticHighlights('repetition', []));
  await trigger.click();
  await panel.locator('[data-word=Möwe] b').click();
  await expect(popover(studio)).toContainText('Synonyme für „Möwe“:');
  expect(await studio.evaluate(() => String(getSelection()))).toBe('Möwe');
});

test('an ignored word stays ignored after a restart, in the works that it was meant for', async ({ studio }) => {
  const html = '<p>Haus und Licht, Haus und Licht: garnicht orginal.</p>';
  const marks = studio.locator('.rep-inline-mark, .spell-inline-mark');
  await openChecked(studio, html, 'erstes');
  // Two words are ignored for this work and two everywhere. In the second work only Haus and
  // garnicht may come back; Licht and orginal stay away.
  for (const [word, button] of [
    ['Haus', 'In diesem Werk ignorieren'],
    ['Licht', 'Überall ignorieren'],
    ['garnicht', 'Für dieses Werk ignorieren'],
    ['orginal', 'Zum persönlichen Wörterbuch hinzufügen'],
  ] as const) {
    await marks.filter({ hasText: word }).first().click();
    await choose(studio, button);
  }
  await expect(marks).toHaveCount(0);

  // Loading the studio again drops whatever was held in memory alone, so the ignored words must
  // come from storage.
  await openStudio(studio);
  await expect(studio.locator('#spellBadgesList')).toHaveText('Keine lokalen Hinweise · keine vollständige Prüfung');
  await expect(marks).toHaveCount(0);
  await openChecked(studio, html, 'zweites');
  await expect(marks).toHaveText(['Haus', 'Haus', 'garnicht']);
});

test('the dictionary takes a word, finds it, and gives words back to the checks', async ({ studio }) => {
  await openChecked(studio, '<p>Das Haus, das Haus ist orginal.</p>');
  await studio.evaluate(() => {
    // Ignored in both scopes, the word stays unmarked until both lists have given it back further
    // down.
    for (const scope of ['work', 'global'] as const) window.TintenkateIgnoredWords!.ignore('repetition', 'Haus', scope);
  });
  await studio.locator('#extrasMenuBtn').click();
  await studio.locator('#menuPersonalDictionaryV54').click();
  // A press without a word is answered, and doesn't block the next.
  await studio.keyboard.press('Enter');
  await expect(studio.locator('#v54New')).toHaveJSProperty('validationMessage', 'Bitte gib ein Wort ein.');
  // The first and third entry are the same word once case and spaces are removed, so two rows
  // remain. As nothing clears the field here, it must empty itself after each Enter.
  for (const word of ['Orginal', 'Ärmelkanal', ' orginal ']) {
    await studio.keyboard.type(word);
    await studio.keyboard.press('Enter');
  }
  await expect(studio.locator('#v54Dict .v54-word')).toHaveText(['ärmelkanal', 'orginal']);
  await expect(spellingMarks(studio)).toHaveCount(0);
  await studio.locator('#v54FindDict').fill('ORG');
  // The count covers the whole dictionary, not the rows that match the search.
  await expect(studio.locator('#v54Count')).toHaveText('(2)');
  // Works only while the search leaves a single row, since a locator that matches several buttons
  // refuses the click. Ärmelkanal stays in the dictionary but is hidden by the search, so the list
  // reads as empty.
  await studio.locator('#v54Dict button').click();
  await expect(studio.locator('#v54Dict')).toHaveText('Keine Wörter vorhanden.');
  await expect(spellingMarks(studio)).toHaveText(['orginal']);

  await studio.locator('.v54-tab[data-tab=ignored]').click();
  for (const list of ['v54Rep', 'v54RepEverywhere']) await studio.locator(`#${list} button`).click();
  await expect(repetitionMarks(studio)).toHaveCount(2);
  await studio.locator('.v54-close').click();
  await expect(studio.locator('#v54WordManager')).toBeHidden();
});

test('a word that a full store refuses is not taken for ignored', async ({ studio }) => {
  await openChecked(studio, '<p>Das ist orginal.</p>');
  await studio.evaluate(() => {
    const { setItem } = Storage.prototype;
    Storage.prototype.setItem = function (key, value) {
      // Refuses only the ignore lists; other keys pass through to the original setItem, so the
      // studio otherwise keeps its storage.
      if (key.startsWith('tintenkate.ignore.')) throw new DOMException('voll', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
  });
  await spellingMarks(studio).click();
  await choose(studio, 'Zum persönlichen Wörterbuch hinzufügen');
  await expect(studio.locator('#universalAlertModal')).toContainText('dein persönliches Wörterbuch');
  // The mark must still be there, because a word that couldn't be stored would return after a
  // restart.
  await expect(spellingMarks(studio)).toHaveText(['orginal']);
});
