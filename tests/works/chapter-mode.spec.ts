/*
 * Drives the studio through a long book that is shown section by section, and checks that text,
 * caret, undo history and saves survive a change of section. The hook before each test opens the
 * book as the work 'lang', and some tests then open a smaller work of their own. Tests act partly
 * through the page's controls and partly through objects on window, where enter and leave change
 * what the sheet shows, while getPlainText gives the text of the whole book. Dialogs are gathered
 * in one shared list that must be empty when a test ends.
 */
import type { Page } from '@playwright/test';
import { openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, letTimePass, openStudio, test } from '../support/studio';

/**
 * A locator looks its element up anew at each use, so it still works after a reload or when the
 * editor is replaced.
 */
const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const bookText = (page: Page) => page.evaluate(() => window.ManuscriptCore!.getPlainText());
/**
 * Gives the text of the block that holds the caret, read from the editor's state; with a selection
 * it is the block of the moving end.
 */
const caretText = (page: Page) => page.evaluate(() => window.EditorBridge!.getEditor()!.state.selection.$head.parent.textContent);
const dialogs: string[] = [];

test.beforeEach(async ({ studio }) => {
  // The list outlives a single test, so it is emptied in place before the next one.
  dialogs.length = 0;
  studio.on('dialog', dialog => {
    dialogs.push(dialog.message());
    // Once a listener is attached, Playwright no longer closes dialogs by itself, and one left
    // open would block the page.
    void dialog.accept();
  });
  await openWork(studio, 'lang', longBook());
});
test.afterEach(() => expect(dialogs).toEqual([]));

test('a long book opens in its first chapter; the author goes to another one, and to the whole book after a question', async ({
  studio,
}) => {
  const menu = studio.locator('#tintenkateChapterMenu');
  const banner = studio.locator('#tintenkateChapterBanner');
  await expect(sheet(studio).locator('h2')).toHaveText('Kapitel 1');
  await expect(banner).toContainText('Kapitel 1 von 80 geladen');
  await studio.click('#tintenkateChapterRibbonButton');
  // The menu counts sections, not headings: 40 chapters make 80 sections, two each, so 0 and 1 are
  // Kapitel 1, 2 and 3 are Kapitel 2, and 4 opens Kapitel 3.
  await menu.locator('select').selectOption({ index: 4 });
  await expect(sheet(studio).locator('h2')).toHaveText('Kapitel 3');
  await expect(menu).toBeHidden();
  await expect(sheet(studio).locator('h2')).toBeInViewport({ ratio: 1 });
  await expect.poll(() => caretText(studio)).toMatch(/^3\.0 /);
  await typeAtEnd(studio, ' Zu viel.');
  // Entering the section that is already open must keep its editor, since the undo below can take
  // ' Zu viel.' away only if the history is still there.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(window.TintenkateChapterMode!.activeKey()!));
  expect(await caretText(studio)).toMatch(/^3\.0 /);
  await studio.keyboard.press('Control+z');
  await expect(sheet(studio), 'choosing the open chapter ends no undo history').not.toContainText('Zu viel.');

  await openStudio(studio);
  await expect(sheet(studio).locator('h2')).toHaveText('Kapitel 3');
  await banner.getByText('Gesamtbuch öffnen').click();
  await studio.click('#uConfirmCancelBtn');
  await expect(sheet(studio).locator('h2')).toHaveCount(1);
  // This click sets the caret in paragraph 3.20, and the whole book has to open scrolled to that
  // paragraph.
  await sheet(studio).getByText('3.20 ').click();
  await banner.getByText('Gesamtbuch öffnen').click();
  await studio.click('#uConfirmBtn');
  await expect(sheet(studio).locator('h2')).toHaveCount(40);
  await expect(banner).toBeHidden();
  await expect(sheet(studio).getByText(/^3\.20 /)).toBeInViewport();
});

test('what is typed right after another chapter was chosen stands there, and what was typed before in the old one', async ({ studio }) => {
  /** Has the next change of chapter wait for its save until the result is called. */
  const holdSave = async () => {
    // The function returned here lives in the page, so a handle is kept to call it later from the
    // test.
    const release = await studio.evaluateHandle(() => {
      const save = window.saveLocal!;
      let release = () => {};
      const isReleased = new Promise<void>(resolve => (release = resolve));
      // The real save runs at once and only its answer is held back; a failed save answers false
      // without waiting.
      window.saveLocal = async options => (await save(options)) && isReleased.then(() => true);
      return () => {
        // The original save is put back before the waiting one is let go, so later saves are not
        // held.
        window.saveLocal = save;
        release();
      };
    });
    return () => release.evaluate(release => release());
  };
  const ways: [name: string, choose: () => Promise<void>][] = [
    ['list', () => studio.locator('.chapter-nav-left').nth(2).click()],
    ['list, by keys', () => studio.locator('.chapter-nav-left').nth(3).press('Enter')],
    ['menu', () => studio.click('#gotoMenuBtn').then(() => studio.click('#menuGotoEnd'))],
  ];
  await studio.click('#gotoMenuBtn');
  await studio.click('#menuGotoChapters');
  for (const [name, choose] of ways) {
    const before = await sheet(studio).locator('p').last().innerText();
    // ' Noch' and ' hier.' are typed before the choice and belong to the old chapter. 'Schon ' is
    // typed while the change still waits for its save and 'dort. ' after the release, and both
    // must meet in the new chapter.
    await typeAtEnd(studio, ' Noch');
    const release = await holdSave();
    await studio.keyboard.type(' hier.');
    await choose();
    await studio.keyboard.type('Schon ');
    await release();
    await studio.keyboard.type('dort. ');
    await expect.poll(() => caretText(studio), name).toContain('Schon dort. ');
    // The old chapter has left the sheet by now, so its end is looked for in the text of the whole
    // book.
    expect((await bookText(studio)).includes(`${before} Noch hier.`), name).toBe(true);
  }

  const banner = studio.locator('#tintenkateChapterBanner');
  const release = await holdSave();
  await banner.getByText('Gesamtbuch öffnen').click();
  // These words must reach the sheet although the question is on its way, and they must still be
  // there after it is cancelled.
  await studio.keyboard.type('Eine Frage ');
  await release();
  await studio.keyboard.type('wartet. ');
  await studio.click('#uConfirmCancelBtn');
  // Hiding the notice must leave the focus in the sheet, because the next words are typed without
  // a click.
  await banner.getByTitle('Hinweis ausblenden').click();
  await studio.keyboard.type('Kein Hinweis stört.');
  await expect.poll(() => caretText(studio)).toContain('Eine Frage wartet. Kein Hinweis stört.');
});

test('the end of a part of a long chapter does not pass for the end of the chapter: a line below it leads on', async ({ studio }) => {
  const on = studio.getByRole('button', { name: 'Das Kapitel geht weiter: „Kapitel 1 · Teil 2“' });
  const back = studio.getByRole('button', { name: 'Fortsetzung von „Kapitel 1“' });
  await expect(back).toBeHidden();
  await expect(sheet(studio)).toHaveAccessibleDescription(/^Das Kapitel geht weiter/);
  await letTimePass(studio, 180); // a work that has just been opened takes the caret
  await on.press('Enter');
  await expect(back).toBeVisible();
  // Keeps the number of the paragraph that opens the second part, since the test does not fix
  // where the chapter is divided.
  const first = /^1\.\d+ /.exec(await caretText(studio))![0];
  await studio.keyboard.type('Danach: ');
  await expect(sheet(studio).locator('p').first()).toHaveText(new RegExp(`^Danach: ${first}`));
  await expect(on).toBeHidden();
  // Going back sets the caret at the end of the first part, so what is typed next lands directly
  // above the paragraph with 'Danach: '.
  await back.click();
  await expect(sheet(studio).locator('h2')).toHaveText('Kapitel 1');
  // So much that the chapter's parts are divided anew.
  await studio.keyboard.insertText(` ${'Mehr. '.repeat(500)}`);
  await studio.keyboard.type('\nZuletzt.');
  await studio.evaluate(() => window.saveLocal!());
  await studio.evaluate(() => window.TintenkateChapterMode!.refresh());
  await on.click();
  // However the parts are divided now, the line must lead to the same paragraph as before, with
  // nothing but white space between it and 'Zuletzt.' in the book.
  await expect.poll(() => caretText(studio)).toMatch(new RegExp(`^Danach: ${first}`));
  expect(await bookText(studio)).toMatch(new RegExp(`Zuletzt\\.\\s+Danach: ${first}`));
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(2));
  await expect(back).toBeHidden();
});

test('a list of notes that is longer than a part of its chapter counts on in the next part', async ({ studio }) => {
  // Each note has about 90 characters, so the 400 notes come to some 36,000, too many for one
  // part.
  const notes = Array.from({ length: 400 }, (_, index) => `<li>Quelle ${index + 1}${', ebenda'.repeat(10)}</li>`);
  await openWork(studio, 'noten', `<h2>Eins</h2><p>Kurz.</p><h2>Anmerkungen</h2><ol>${notes.join('')}</ol>`);
  // Section 0 is 'Eins', 1 is the first part of 'Anmerkungen' and 2 is the part that goes on in
  // the middle of the list.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(2));
  const item = sheet(studio).locator('li').first();
  const [, number] = /^Quelle (\d+)/.exec(await item.innerText())!;
  expect(Number(number)).toBeGreaterThan(200);
  // Each note carries its own number in its text, so a part that begins with 'Quelle 250' would
  // have to set the counter to 250; the first part needs no such setting.
  await expect(item).toHaveCSS('counter-set', `list-item ${number}`);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await expect(item).toHaveCSS('counter-set', 'none');
});

test('the author goes on where the caret stands when the whole book opens, also below verses', async ({ studio }) => {
  // The 59 line breaks take up positions in the document but are not letters, so a caret place
  // worked out from letters alone would miss its paragraph.
  const verses = Array.from({ length: 60 }, (_, line) => `Vers ${line}`).join('<br>');
  await openWork(studio, 'verse', `<h2>Eins</h2><p>Kurz.</p><h2>Zwei</h2><p>${verses}</p><p>Hier </p><p>${'Danach. '.repeat(20)}</p>`);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await letTimePass(studio, 180); // then the opened work has put its caret
  await sheet(studio).getByText('Hier').click();
  await studio.keyboard.press('End');
  await letTimePass(studio, 0); // the sheet learns of a moved caret by an event
  await studio.evaluate(() => window.TintenkateChapterMode!.leave());
  // Focus is given without a click, which would move the caret and hide a wrong place.
  await sheet(studio).focus();
  await studio.keyboard.type('weiter.');
  await studio.evaluate(() => window.saveLocal!());
  expect(await bookText(studio)).toContain('Hier weiter.');
});

test('the chapter that was begun last evening stands on the sheet next morning, with the caret where it was', async ({ studio }) => {
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(5));
  // The new line becomes a level 2 heading in the next step, which makes it the start of a chapter
  // of its own inside the section that was entered.
  await typeAtEnd(studio, '\nNeues Kapitel');
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.commands.setHeading({ level: 2 }));
  await studio.keyboard.type('\nEs begann am Siel.\n');
  await letTimePass(studio, 360);
  // Two mornings in a row: the first words fill the empty paragraph left the evening before, and
  // the second must join them in it, which shows that the caret came back to the end of the text.
  for (const words of ['Die Flut kam.', ' Und ging.']) {
    await studio.evaluate(() => window.saveLocal!());
    await openStudio(studio);
    await expect(sheet(studio).locator('h2')).toHaveText('Neues Kapitel');
    await expect(sheet(studio)).toBeFocused();
    await expect(studio.locator('#lastWritingPositionMarker')).toBeVisible();
    await studio.keyboard.type(words);
    await letTimePass(studio, 360);
  }
  await expect(sheet(studio).locator('p')).toHaveText(['Es begann am Siel.', 'Die Flut kam. Und ging.']);
  await studio.click('#tintenkateChapterBanner >> text=Gesamtbuch öffnen');
  await studio.click('#uConfirmBtn');
  await expect(sheet(studio).locator('h2')).toHaveCount(41);
  // Typed without a click after the whole book has opened, so it lands in the right paragraph only
  // if the caret was carried over; the way back to chapter mode is checked likewise with ' Ende.'.
  await studio.keyboard.type(' Dann kam der Abend.');
  await studio.click('#tintenkateChapterRibbonButton');
  await studio.click('#tintenkateChapterModeButton');
  await expect(sheet(studio).locator('p')).toHaveText(['Es begann am Siel.', 'Die Flut kam. Und ging. Dann kam der Abend.']);
  await studio.keyboard.type(' Ende.');
  await expect(sheet(studio).locator('p').last()).toHaveText(/ Abend\. Ende\.$/);
});

test('a deleted chapter heading is back in the sheet with the next save, which says why, and the caret stays', async ({ studio }) => {
  const texts = () => sheet(studio).locator('> *').allInnerTexts();
  const before = await texts();
  await letTimePass(studio, 180); // then the opened work has put its caret
  // Deletes the first block, the heading, by a transaction, so the caret need not be moved there.
  await studio.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    view.dispatch(view.state.tr.delete(0, view.state.doc.firstChild!.nodeSize));
  });
  await typeAtEnd(studio, ' Da');
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  await expect(studio.locator('#tintenkateChapterBanner')).toContainText('„Kapitel 1“ steht wieder da');
  // The save falls between ' Da' and 'nach.', so the two make one word only if putting the heading
  // back has not moved the caret.
  await studio.keyboard.type('nach.');
  await studio.keyboard.press('Control+z');
  await studio.keyboard.press('Control+y');
  expect(await texts()).toEqual([...before.slice(0, -1), `${before.at(-1)} Danach.`]);

  // Everything deleted and saved is back with one undo, and the heading stands there once.
  const whole = await texts();
  // The save puts the heading into the emptied sheet, yet a single undo must reach past that step
  // to the full text without leaving a second heading.
  await studio.keyboard.press('Control+a');
  await studio.keyboard.press('Delete');
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  expect(await texts()).toHaveLength(2);
  await studio.keyboard.press('Control+z');
  expect(await texts()).toEqual(whole);

  // What is written above it stands below it, there as in the book.
  await studio.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    const { schema, tr } = view.state;
    view.dispatch(tr.insert(0, schema.nodes.paragraph!.create(null, schema.text('Davor.'))));
  });
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  await expect.poll(async () => (await texts()).slice(0, 2)).toEqual(['Kapitel 1', 'Davor.']);
});

test('what was cut from a chapter is back with one undo, also after a look into other chapters and works', async ({ studio }) => {
  // The index is handed over as an argument because a function run in the page cannot see the
  // test's variables.
  const enter = (index: number) => studio.evaluate(index => window.TintenkateChapterMode!.enter(index), index);
  const undo = async () => {
    await sheet(studio).focus();
    await studio.keyboard.press('Control+z');
    await studio.evaluate(() => window.saveLocal!());
  };
  const whole = await bookText(studio);
  await sheet(studio)
    .getByText(/^1\.20 /)
    .click();
  await studio.keyboard.press('Home');
  await studio.keyboard.press('Control+Shift+End');
  await studio.keyboard.press('Delete');
  await studio.evaluate(() => window.saveLocal!());
  const cut = await bookText(studio);
  expect(cut.length).toBeLessThan(whole.length - 10_000);
  // A copy of the work has the same text, but nothing has ever been cut there.
  await openWork(studio, 'kopie', await studio.evaluate(() => window.ManuscriptCore!.toContinuousHtml()));
  await enter(0);
  // Undo must change nothing in the copy: the history belongs to the work in which the cut was
  // made, not to equal text.
  await undo();
  expect(await bookText(studio)).toBe(cut);
  expect(await studio.evaluate(() => window.openWorkById!('lang'))).toBe(true);
  await enter(9);
  await enter(0);
  await undo();
  expect(await bookText(studio)).toBe(whole);

  // Everything, and its heading with it.
  await studio.keyboard.press('Control+a');
  await studio.keyboard.press('Delete');
  // No save is asked for here, so the change of section itself has to keep the emptied state and
  // its history.
  await enter(6);
  await enter(0);
  await undo();
  expect(await bookText(studio)).toBe(whole);
});

test('a chapter that is begun in the open section is counted once', async ({ studio }) => {
  const words = await studio.evaluate(async () => {
    const { words } = window.ManuscriptCore!.getMetrics();
    window.insertTextIntoManuscript!('# Am Siel\n\nDie Flut kam.');
    await window.saveLocal!();
    window.stats!();
    return words;
  });
  // The inserted text adds five words, Am, Siel, Die, Flut and kam; the mark of the heading is not
  // one, and counting the new chapter twice would give ten.
  await expect(studio.locator('#docWords')).toHaveText(`Wörter: ${(words + 5).toLocaleString('de-DE')}`);
});

test('sections that are cut, split and retitled for an hour are saved every time, and nothing around them changes', async ({ studio }) => {
  // Twelve rounds of 25 edits make 300 saves besides the changes of section, hence the longer
  // limit.
  test.setTimeout(180_000);
  const result = await studio.evaluate(async () => {
    const core = window.ManuscriptCore!;
    const mode = window.TintenkateChapterMode!;
    const text = 'Und dann kam alles anders, als es im ersten Entwurf gestanden hatte. ';
    let seed = 11;
    // A seeded generator gives the same numbers in every run, so a failure can be repeated. The
    // first step is 11 × 48,271 = 530,981, which for 80 sections gives index 21.
    const random = (size: number) => (seed = (seed * 48_271) % 2_147_483_647) % size;
    let refused = 0;
    let lost = 0;
    for (let round = 0; round < 12; round++) {
      const sections = mode.chapters();
      const index = random(sections.length);
      if (!(await mode.enter(index))) refused++;
      const { start, end } = sections[index]!;
      // Read only after the section has been entered; end is exclusive, so the two slices hold
      // exactly the blocks around the section.
      const { blocks } = core.getState()!;
      const [before, after] = [blocks.slice(0, start), blocks.slice(end)];
      for (let edit = 0; edit < 25; edit++) {
        // Fetched anew for every edit, because positions and a transaction fit only the state they
        // were made from.
        const { view, state, _schema: schema } = window.EditorBridge!.getEditor()!;
        const { doc, tr } = state;
        // The first blocks matter most: after them a part may count as the end of the part before it.
        const at = random(2) ? 0 : random(doc.childCount);
        // Adds up the sizes of the blocks before the chosen one; position stands in front of that
        // block and position + 1 at the start of its content.
        let position = 0;
        for (let child = 0; child < at; child++) position += doc.child(child).nodeSize;
        const block = doc.child(at);
        const size = block.content.size;
        // The changes are functions because they all write to the same transaction, and only the
        // one that is drawn may run. Random offsets go from 0 to size, so cuts and splits stay
        // inside the block.
        const changes = [
          () => tr.delete(position, position + block.nodeSize),
          () => tr.delete(position + 1, position + 1 + random(size + 1)),
          () => tr.split(position + 1 + random(size + 1)),
          () => tr.insertText(text.repeat(random(40)), position + 1),
          () => tr.setNodeMarkup(position, schema.nodes.heading, { level: 1 + random(3) }),
        ];
        view.dispatch(changes[random(changes.length)]!());
        if (!(await window.saveLocal!())) refused++;
      }
      const now = core.getState()!.blocks;
      if (before.some((block, place) => now[place] !== block)) lost++;
      // Counted from the end, since the edited section may have grown or shrunk: with 103 blocks
      // now and 10 after the section, the first of those is compared with block 93.
      if (after.some((block, place) => now[now.length - after.length + place] !== block)) lost++;
    }
    return { refused, lost };
  });
  expect(result).toEqual({ refused: 0, lost: 0 });
  const text = await bookText(studio);
  await openStudio(studio);
  await expect.poll(async () => (await bookText(studio)) === text).toBe(true);
});

test('every letter typed while sections change is in the book', async ({ studio }) => {
  const before = (await bookText(studio)).length;
  await sheet(studio).locator('p').first().click();
  // Not awaited, so that the letters keep coming for at least a second while the sections change;
  // it is awaited before the save so that the last ones are counted.
  const typing = studio.keyboard.type('ß'.repeat(200), { delay: 5 });
  const changes = await studio.evaluate(async () => {
    const answers = [];
    for (const index of [3, 9, 4, 1]) answers.push(await window.TintenkateChapterMode!.enter(index));
    return answers;
  });
  await typing;
  expect(changes).toEqual([true, true, true, true]);
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  const text = await bookText(studio);
  // 200 letters split the text into 201 pieces, and the length below shows that nothing else was
  // lost or doubled.
  expect(text.split('ß')).toHaveLength(201);
  expect(text.length).toBe(before + 200);
});

test('a chapter that can’t be shown leaves the present one in the sheet, and it goes on being saved', async ({ studio }) => {
  const entered = await studio.evaluate(async () => {
    const kit = window.EditorKit!;
    const { createPmEditor } = kit;
    kit.createPmEditor = () => {
      // Puts the real function back before throwing, so only this one attempt to build an editor
      // fails.
      kit.createPmEditor = createPmEditor;
      throw new Error('kaputt');
    };
    return window.TintenkateChapterMode!.enter(9);
  });
  expect(entered).toBe(false);
  // Takes the expected message out of the shared list, which the check after each test wants
  // empty.
  expect(dialogs.splice(0)).toEqual([expect.stringContaining('Kapitelmodus: Der Editor des Schreibblatts konnte nicht geladen werden')]);
  await sheet(studio).locator('h2').click();
  await studio.keyboard.press('End');
  await studio.keyboard.type(' und weiter');
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  // The heading with the added words has 20 characters, and the line break after it makes 21.
  expect((await bookText(studio)).slice(0, 21)).toBe('Kapitel 1 und weiter\n');
});
