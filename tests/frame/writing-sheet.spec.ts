import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { sheetHtml } from '../support/ribbon';
import { expect, letTimePass, openStudio, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const save = (page: Page) => page.evaluate(() => window.saveLocal!());

test('text from other rooms goes to the end as a step of its own, and never into a work that is being left', async ({ studio }) => {
  await sheet(studio).click();
  await studio.keyboard.press('Control+End');
  await studio.keyboard.type(' Getippt.');
  await letTimePass(studio, 1500);
  const insert = (text: string) => studio.evaluate(text => window.insertTextIntoManuscript!(text), text);
  expect([await insert(' \n '), await insert('Kapitel 2\n\nEin <b>Satz</b> & **mehr**')]).toEqual([false, true]);
  await expect(sheet(studio).locator('h2').last()).toHaveText('--- Kapitel 2 ---');
  await expect(sheet(studio).locator('p').last()).toHaveText('Ein <b>Satz</b> & mehr');
  await studio.keyboard.type('!');
  await expect(sheet(studio)).toContainText('mehr!');
  await studio.keyboard.press('Control+z');
  await expect(sheet(studio)).toContainText('& mehr');
  await expect(sheet(studio)).not.toContainText('mehr!');
  await studio.click('#undoBtn');
  await expect(sheet(studio)).not.toContainText('Kapitel 2');
  await expect(sheet(studio)).toContainText('Getippt.');

  await insert(`${'Ein Absatz.\n\n'.repeat(40)}Der letzte.`);
  const roomBelow = () => sheet(studio).evaluate(({ lastElementChild }) => innerHeight - lastElementChild!.getBoundingClientRect().bottom);
  await expect.poll(roomBelow, { message: 'it ends above banner and status line' }).toBeGreaterThan(110);

  const duringSwitch = await studio.evaluate(async () => {
    const text = () => window.EditorBridge!.getEditor()!.getText();
    const lock = await window.TintenkateSession!.acquire('switch');
    const before = text();
    const answers = [window.insertTextIntoManuscript!('Zu spät'), window.undo!()];
    lock.release();
    return [...answers, text() === before, window.insertTextIntoManuscript!('Wieder da')];
  });
  expect(duringSwitch).toEqual([false, false, true, true]);
});

test('who goes to the end of a text and types there never replaces the picture or page break that it ends with', async ({ studio }) => {
  await openWork(studio, 'a', '<h2>Eins</h2><p>Text.</p><div class="scene-divider">***</div>');
  await studio.evaluate(() => window.EditorBridge!.focus('end'));
  await studio.keyboard.type('!');
  await expect(sheet(studio).locator('p').first()).toHaveText('Text.!');
  await sheet(studio).locator('h2').click();
  await studio.keyboard.press('Control+End');
  await studio.keyboard.type('?');
  await expect(sheet(studio).locator('p').first()).toHaveText('Text.!?');
  await expect(sheet(studio).locator('.scene-divider')).toHaveCount(1);
});

test('a long sheet without editor is written in, undone, saved, and is the book after a restart', async ({ studio }) => {
  await openWork(studio, 'lang', '<p>Anfang</p>');
  const html = `<p onclick="alert(1)">Vorwort <img src="x" onerror="document.title='offen'"></p>${longBook()
    .slice(0, 400_000)
    .replace(/<[^>]*$/, '')}`;
  const built = await studio.evaluate(async html => {
    document.getElementById('pagesStack')!.replaceChildren();
    const editors = await window.buildContinuousEditorChunked!(html);
    window.reattachContinuousPageChrome?.();
    window.TintenkateSession!.rebuilt();
    window.captureHistorySnapshot!();
    return editors.length;
  }, html);
  expect(built).toBeGreaterThan(5);
  expect(await studio.evaluate(() => [document.title, document.querySelectorAll('#pagesStack [onclick], #pagesStack img').length])).toEqual(
    ['Die Tintenkate', 0],
  );

  // Backspace at the start of the second element joins it to the first.
  const second = sheet(studio).nth(1);
  const joined = await second.locator('h2').first().innerText();
  await second.locator('h2').first().click();
  await studio.keyboard.press('Home');
  await studio.keyboard.press('Backspace');
  await studio.keyboard.type('§');
  await expect(sheet(studio).first()).toContainText(`§ ${joined}`);
  await studio.keyboard.press('Control+z');
  await studio.keyboard.press('Control+z');
  await expect(sheet(studio).locator('h2', { hasText: new RegExp(`^${joined}$`) })).toHaveCount(1);
  await sheet(studio).last().locator('p').last().click();
  await studio.keyboard.press('Control+End');
  await studio.keyboard.type(' Ein letztes Wort.');
  expect(await save(studio)).toBe(true);
  const text = await studio.evaluate(() => window.ManuscriptCore!.getPlainText());
  expect([text.slice(0, 7), text.slice(-17), text.length > 350_000]).toEqual(['Vorwort', 'Ein letztes Wort.', true]);

  await openStudio(studio);
  await expect.poll(() => studio.evaluate(text => window.ManuscriptCore!.getPlainText() === text, text)).toBe(true);
});

/** Puts a long book into a sheet of several elements without editor, and selects all of it. */
async function selectPlainBook(studio: Page) {
  await studio.evaluate(
    async html => {
      document.getElementById('pagesStack')!.replaceChildren();
      await window.buildContinuousEditorChunked!(html);
      window.TintenkateSession!.rebuilt();
    },
    longBook()
      .slice(0, 200_000)
      .replace(/<[^>]*$/, ''),
  );
  await sheet(studio).first().click();
  await studio.keyboard.press('Control+a');
}

test('all that is cut from a sheet of several elements comes back when pasted, and an empty clipboard deletes nothing', async ({
  studio,
}) => {
  const stored = async () => {
    expect(await save(studio)).toBe(true);
    return studio.evaluate(() => [window.ManuscriptCore!.getPlainText().trim(), window.ManuscriptCore!.listChapters().length]);
  };
  await selectPlainBook(studio);
  const before = await stored();
  await sheet(studio)
    .first()
    .evaluate(editor =>
      editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true })),
    );
  expect(await stored()).toEqual(before);
  await studio.keyboard.press('Control+x');
  await expect(sheet(studio)).toHaveText('');
  await studio.keyboard.press('Control+v');
  expect(await stored()).toEqual(before);
});

test('Backspace between two elements loses neither the heading nor the picture before it', async ({ studio }) => {
  const chapter = (title: string, end = '') => `<h2>${title}</h2><p>${'Wort '.repeat(900)}</p>${end}`;
  const picture = '<img src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=">';
  await studio.evaluate(
    async html => {
      document.getElementById('pagesStack')!.replaceChildren();
      await window.buildContinuousEditorChunked!(html);
      window.TintenkateSession!.rebuilt();
    },
    chapter('Eins', picture) + chapter('Zwei', '<div data-intentional-blank="1"></div>') + chapter('Drei'),
  );
  for (const index of [1, 2]) {
    await sheet(studio).nth(index).locator('h2').click();
    await studio.keyboard.press('Home');
    await studio.keyboard.press('Backspace');
  }
  expect(await save(studio)).toBe(true);
  const types = await studio.evaluate(() => window.ManuscriptCore!.getState()!.blocks.map(block => block.type));
  expect(types.join(' ')).toBe('h2 paragraph image h2 paragraph h2 paragraph');
});

test('everything selected in a sheet of several elements can be written over', async ({ studio }) => {
  await selectPlainBook(studio);
  // The way AltGr+Q is reported under Windows.
  const at = { key: '@', ctrlKey: true, altKey: true, modifierAltGraph: true };
  await sheet(studio).first().dispatchEvent('keydown', at);
  await studio.keyboard.type('Neu');
  await expect(sheet(studio)).toHaveCount(1);
  await expect(sheet(studio)).toHaveText('@Neu');
  expect(await save(studio)).toBe(true);
  expect(await studio.evaluate(() => window.ManuscriptCore!.getPlainText())).toBe('@Neu');
});

test('an opened work has its caret where the author stopped', async ({ studio }) => {
  const text = Array.from({ length: 120 }, (_, index) => `<p>Absatz ${index} mit einigen Worten.</p>`).join('');
  await openWork(studio, 'a', `<h2>Der Sturm<br>bricht los</h2>${text}`);
  await sheet(studio).getByText('Absatz 80 ').click();
  await studio.keyboard.press('End');
  await letTimePass(studio, 500);
  await openStudio(studio);
  await expect(studio.locator('#welcomeBackOverlay')).toContainText('Der Sturm bricht los');
  await expect(studio.locator('#lastWritingPositionMarker')).toBeVisible();
  await studio.keyboard.type(' Weiter.');
  await expect(sheet(studio)).toContainText('Absatz 80 mit einigen Worten. Weiter.');
  await expect(studio.locator('#lastWritingPositionMarker')).toHaveCount(0);
  await expect(sheet(studio).getByText('Absatz 80 ')).toBeInViewport();
});

test('who writes at once after the start keeps the caret where it is', async ({ studio }) => {
  await openWork(studio, 'a', '<h2>Der Sturm</h2><p>Anfang.</p><p>Mitte.</p><p>Ende.</p>');
  await sheet(studio).getByText('Ende.').click();
  await letTimePass(studio, 500);
  await studio.reload();
  await sheet(studio).getByText('Anfang.').click();
  await studio.keyboard.press('End');
  await studio.keyboard.type(' Ein ganzer Satz, ohne dass jemand den Platz verrückt.', { delay: 15 });
  await expect(sheet(studio)).toContainText('Anfang. Ein ganzer Satz, ohne dass jemand den Platz verrückt.');
});

test('what an assistant writes at a chapter’s end stands before the page break there, in the look and the quotation marks of the book', async ({
  studio,
}) => {
  const set = (text: string) =>
    `<p style="text-align: justify"><span style="font-family: Georgia"><span style="font-size: 11pt">${text}</span></span></p>`;
  const pageBreak = '<div data-manual-page-break="1"><br></div>';
  const chapters = ['Eins', 'Zwei'].map(title => `<h2>${title}</h2>${set('»Ja«, sagte sie.')}${pageBreak}<p></p>`);
  await openWork(studio, 'a', `${chapters.join('')}<h2>Drei</h2>${set('Ende.')}`);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  await studio.evaluate(() => window.insertTextIntoManuscript!('"Nein", sagte er.'));
  expect(await sheetHtml(studio)).toBe(`<h2>Eins</h2>${set('»Ja«, sagte sie.')}${set('»Nein«, sagte er.')}┼¶`);
});
