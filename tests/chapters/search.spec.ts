import type { Page } from '@playwright/test';
import { openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, test } from '../support/studio';

const write = (studio: Page, html: string) => studio.evaluate(text => window.EditorBridge!.getEditor()!.commands.setContent(text), html);
const text = (studio: Page) => studio.evaluate(() => window.EditorBridge!.getEditor()!.getText());
const count = '#findCountLabel';

async function search(studio: Page, term: string) {
  await studio.keyboard.press('Control+f');
  await studio.fill('#findInput', term);
}

test('a half-bold word is found, and Enter shows hit after hit without touching the text', async ({ studio }) => {
  await write(studio, '<h2>Eins</h2><p>Die <b>Mar</b>sch, Marschen.</p><h2>Eins</h2><p>Mar</p><p>sch<br>marsch</p>');
  const before = await text(studio);
  await search(studio, 'marsch');
  await expect(studio.locator(count)).toHaveText('3 Treffer in 2 Kapiteln');
  await studio.keyboard.press('Enter');
  await studio.keyboard.press('Enter');
  await expect(studio.locator('.is-current')).toContainText('Treffer 2');
  await studio.keyboard.press('Shift+Enter');
  await expect(studio.locator('.is-current')).toContainText('Treffer 1');
  expect(await text(studio)).toBe(before);
  await studio.check('#searchWholeWord');
  await expect(studio.locator(count)).toHaveText('2 Treffer in 2 Kapiteln');
  await studio.check('#searchCaseSensitive');
  await expect(studio.locator(count)).toHaveText('1 Treffer in 1 Kapitel');
  await studio.fill('#findInput', 'Marsch');
  await expect(studio.locator('.search-highlight')).toHaveText('Marsch');
  await studio.click('.search-result-item');
  await expect(studio.locator('#findReplaceModal')).toBeHidden();
  const selection = () => studio.evaluate(() => getSelection()!.toString());
  expect(await selection()).toBe('Marsch');

  // Another drawer takes the place of the search: a hit is let go, what the author has selected herself is not.
  await studio.keyboard.press('Control+f');
  await studio.keyboard.press('Enter');
  await studio.locator('#pagesStack p').first().click();
  await studio.keyboard.press('Home');
  await studio.keyboard.press('Shift+End');
  await studio.click('#kofferraumToggleBtn');
  await expect(studio.locator('#findReplaceModal')).toBeHidden();
  expect(await selection()).toBe('Die Marsch, Marschen.');
});

test('two blanks in a row are found and made one, a single one is no term', async ({ studio }) => {
  await write(studio, '<p>Der  Nebel kam.  Er blieb.</p>');
  await search(studio, ' ');
  await expect(studio.locator(count)).toHaveText('0 Treffer');
  await search(studio, '  ');
  await studio.check('#searchWholeWord');
  await expect(studio.locator(count)).toHaveText('2 Treffer in 1 Kapitel');
  await studio.fill('#replaceInput', ' ');
  await studio.click('#btnReplaceAll');
  await expect(studio.locator('#universalConfirmModal')).toContainText('2 Fundstellen von 2 Leerzeichen durch 1 Leerzeichen ersetzen?');
  await studio.click('#uConfirmBtn');
  await expect.poll(() => text(studio)).toBe('Der Nebel kam. Er blieb.');
});

test('a click from a notice of the search into its field leads there, and the next name replaces no book', async ({ studio }) => {
  await write(studio, '<p>Ilse ging. Ilse kam.</p>');
  await search(studio, 'Ilse');
  await studio.fill('#replaceInput', 'Imke');
  await studio.click('#btnReplaceAll');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#uAlertMessage')).toContainText('2 Fundstellen wurden');
  const { x, y } = (await studio.locator('#findInput').boundingBox())!;
  await studio.mouse.click(x + 20, y + 10);
  await studio.keyboard.press('Control+a');
  await studio.keyboard.type('Uwe');
  await expect(studio.locator('#findInput')).toHaveValue('Uwe');
  expect(await text(studio)).toBe('Imke ging. Imke kam.');
});

test('the planning is searched too, a hit opens its entry, and replacing leaves it alone', async ({ studio }) => {
  await openWork(studio, 'siel', '<p>Am Siel.</p>');
  await studio.evaluate(async () => {
    const store = (name: string, plan: unknown) => localStorage.setItem(`tintenkate.${name}.siel`, JSON.stringify(plan));
    const chars = [{ id: 'c', name: 'Ilse', psychology: { fears: 'Das Siel bei Nacht' } }];
    store('codex', { chars, worldEntities: [{ id: 'w', name: 'Sielhafen' }] });
    store('storycards', [{ id: 's', title: 'Die Flut', text: 'Das Siel bricht.' }]);
    store('timeline', [{ id: 't', title: 'Nachtwache', chars: 'Ilse, Wirt vom Siel' }]);
    await window.addResearchNote!({ type: 'note', title: 'Deichbau', text: 'Ein Siel entwässert.' });
  });
  const places = studio.locator('.search-result-item b');
  await search(studio, 'siel');
  await expect(places).toHaveText(['📖 Auftakt / Prolog', '👤 Ilse', '🏰 Sielhafen', '📝 Deichbau', '📌 Die Flut', '🕐 Nachtwache']);
  await studio.check('#searchWholeWord');
  await studio.fill('#replaceInput', 'Tor');
  await studio.click('#btnReplaceAll');
  await expect(studio.locator('#uConfirmMessage')).toContainText('Wirklich 1 Fundstelle von');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#uAlertMessage')).toContainText('1 Fundstelle wurde');
  await studio.keyboard.press('Enter');
  await expect(places).toHaveText(['👤 Ilse', '📝 Deichbau', '📌 Die Flut', '🕐 Nachtwache']);

  await studio.uncheck('#searchWholeWord');
  for (const [scope, name, shown] of [
    ['chars', '👤 Ilse', '#editCharFears'],
    ['world', '🏰 Sielhafen', '#modalWorldTitle:text("Sielhafen")'],
    ['cards', '📌 Die Flut', '#scModalTitle:text("bearbeiten")'],
    ['research', '📝 Deichbau', '.recherche-item:focus :text("Ein Siel")'],
    ['events', '🕐 Nachtwache', '#tlEventCharsInput'],
  ] as const) {
    await search(studio, 'siel');
    await studio.click(`[data-scope=${scope}]`);
    await expect(places).toHaveText([name]);
    await expect(studio.locator(count)).toHaveText('1 Treffer');
    await expect(studio.locator('#btnReplaceAll')).toBeHidden();
    await places.click();
    await expect(studio.locator(shown)).toBeVisible();
    await studio.keyboard.press('Escape');
  }
  await expect(studio.locator('#tlEventCharsInput')).toHaveValue('Ilse, Wirt vom Siel');
});

test('hits are replaced one by one from the shown one on, exactly as typed', async ({ studio }) => {
  await write(studio, '<p>a1 a2 a3 a4</p>');
  await search(studio, 'a');
  await expect(studio.locator(count)).toHaveText('4 Treffer in 1 Kapitel');
  await studio.keyboard.press('Enter');
  await studio.keyboard.press('Enter');
  await studio.fill('#replaceInput', '$&a');
  await studio.click('#btnReplaceManuscript');
  await expect(studio.locator('.is-current')).toContainText('a3 a4');
  await studio.click('#btnReplaceManuscript');
  await expect.poll(() => text(studio)).toBe('a1 $&a2 $&a3 a4');
});

test('what replaces words has the apostrophes of the book, and what replaces signs is exactly that', async ({ studio }) => {
  await write(studio, '<p>„Dat heff ’k seggt“, see ’n Mann. Weer dat laat?</p>');
  for (const [term, replacement, written] of [
    ["'n Mann", "'n Fro", '„Dat heff ’k seggt“, see ’n Fro. Weer dat laat?'],
    ['Weer dat', "Weer't", '„Dat heff ’k seggt“, see ’n Fro. Weer’t laat?'],
    ['laat', "'laat'", "„Dat heff ’k seggt“, see ’n Fro. Weer’t 'laat'?"],
    ["'laat'", "say('nu')", "„Dat heff ’k seggt“, see ’n Fro. Weer’t say('nu')?"],
    ['heff ’k', "heff 'k", "„Dat heff 'k seggt“, see ’n Fro. Weer’t say('nu')?"],
    ['’', "'", "„Dat heff 'k seggt“, see 'n Fro. Weer't say('nu')?"],
    ['see', "sä't", "„Dat heff 'k seggt“, sä't 'n Fro. Weer't say('nu')?"],
  ] as const) {
    await search(studio, term);
    await studio.fill('#replaceInput', replacement);
    await studio.click('#btnReplaceAll');
    await studio.click('#uConfirmBtn');
    await expect.poll(() => text(studio)).toBe(written);
    await studio.click('#uAlertOkBtn');
  }
});

test('a pause that searches anew in the middle of a replacement brings no replacement into the replaced words', async ({ studio }) => {
  await write(studio, '<p>Anna ging. Anna kam.</p>');
  await search(studio, 'Anna');
  await expect(studio.locator(count)).toHaveText('2 Treffer in 1 Kapitel');
  await studio.fill('#replaceInput', 'Anna-Lena');
  // The search behind the first replacement lasts until the one of the pause takes over.
  await studio.evaluate(() => {
    let searchAgain = () => {};
    const again = new Promise<void>(resolve => {
      searchAgain = resolve;
    });
    let searches = 0;
    window.searchPlans = async () => {
      if (++searches > 1) searchAgain();
      await again;
      return [];
    };
  });
  await studio.click('#btnReplaceManuscript');
  await studio.click('#btnReplaceManuscript');
  await expect.poll(() => text(studio)).toBe('Anna-Lena ging. Anna-Lena kam.');
});

test('the shown hit moves with the text; when it is gone, the next one is only shown', async ({ studio }) => {
  await write(studio, '<p>Deich eins.</p><p>Deich zwei.</p><p>Deich drei.</p><p>Deich vier.</p>');
  await search(studio, 'Deich');
  await expect(studio.locator(count)).toHaveText('4 Treffer in 1 Kapitel');
  for (let hit = 0; hit < 3; hit++) await studio.keyboard.press('Enter');
  await studio.fill('#replaceInput', 'Siel');
  const typeInto = async (paragraph: string) => {
    await studio.locator('#pagesStack p', { hasText: paragraph }).click();
    await studio.keyboard.press('End');
    await studio.keyboard.type(' Ja.');
  };
  await typeInto('eins');
  await typeInto('vier');
  await studio.click('#btnReplaceManuscript');
  await expect.poll(() => text(studio)).toBe('Deich eins. Ja.\n\nDeich zwei.\n\nSiel drei.\n\nDeich vier. Ja.');

  // The fourth is shown by now. It changes into another word, and only its neighbour is left to go on with.
  await expect(studio.locator('.is-current')).toContainText('Deich vier');
  await studio.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    const at = state.doc.content.size - state.doc.lastChild!.nodeSize + 1;
    view.dispatch(state.tr.insertText('T', at, at + 1));
  });
  await expect(studio.locator(count)).toHaveText('2 Treffer in 1 Kapitel');
  await studio.click('#btnReplaceManuscript');
  await expect(studio.locator('.is-current')).toContainText('Deich eins');
  expect(await text(studio)).toBe('Deich eins. Ja.\n\nDeich zwei.\n\nSiel drei.\n\nTeich vier. Ja.');
});

test('a book of 300,000 words: searching lets the author type, replacing is one step back', async ({ studio }) => {
  const paragraph = `<p>${'Der Nebel kam früher als sonst über die <i>Mar</i>sch und legte sich auf Deiche. '.repeat(4)}</p>`;
  await write(studio, Array.from({ length: 50 }, (_, chapter) => `<h2>Kapitel ${chapter}</h2>${paragraph.repeat(107)}`).join(''));
  const before = await text(studio);
  expect(before.split(/\s+/).length).toBeGreaterThan(290_000);
  await search(studio, 'Dei');
  await studio.locator('#findInput').pressSequentially('che', { delay: 40 });
  await expect(studio.locator(count)).toHaveText('Mindestens 10.000 Treffer – bitte Suchbegriff eingrenzen');
  await studio.click('#btnReplaceAll');
  await expect(studio.locator('#uAlertMessage')).toContainText('mehr als 10.000 Treffer');
  await studio.keyboard.press('Enter');

  await write(studio, Array.from({ length: 50 }, (_, chapter) => `<h2>Kapitel ${chapter}</h2>${paragraph.repeat(40)}`).join(''));
  const smaller = await text(studio);
  await studio.fill('#findInput', 'Marsch');
  await studio.fill('#replaceInput', 'Heide');
  await studio.click('#btnReplaceAll');
  await expect(studio.locator('#uConfirmMessage')).toHaveText('Wirklich 8.000 Fundstellen von „Marsch“ durch „Heide“ ersetzen?');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#uAlertMessage')).toHaveText('✓ 8.000 Fundstellen wurden im gesamten Werk ersetzt.');
  await studio.keyboard.press('Enter');
  expect(await text(studio)).toBe(smaller.replaceAll('Marsch', 'Heide'));
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.commands.undo());
  expect(await text(studio)).toBe(smaller);
});

test('a text that changes while the question is open is not replaced by old places', async ({ studio }) => {
  await write(studio, '<p>eins zwei eins</p>');
  await search(studio, 'eins');
  await studio.click('#btnReplaceAll');
  await expect(studio.locator('#uConfirmBtn')).toBeVisible();
  await studio.evaluate(() => window.EditorBridge!.insertTextAtSelection('neu ', { position: 1, focus: false }));
  await studio.click('#uConfirmBtn');
  await expect(studio.locator('#uAlertMessage')).toContainText('inzwischen geändert');
  expect(await text(studio)).toBe('neu eins zwei eins');
  // The key that ends the message neither asks again nor lands in the text.
  await studio.keyboard.press('Enter');
  await expect(studio.locator('#pagesStack .page-editor')).toBeFocused();
  expect(await text(studio)).toBe('neu eins zwei eins');
});

test('one section is never searched as if it were the work, and the navigator follows the sheet', async ({ studio }) => {
  await write(studio, '<h2>Eins</h2><p>Nebel</p><h2>Zwei</h2><p>Nebel</p>');
  await search(studio, 'Nebel');
  await expect(studio.locator(count)).toHaveText('2 Treffer in 2 Kapiteln');
  await openWork(studio, 'kurz', '<h2>Drei</h2><p>Nebel</p><h2>Vier</h2><p>Sonne</p>');
  await expect(studio.locator(count)).toHaveText('1 Treffer in 1 Kapitel');
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await expect(studio.locator('body')).not.toHaveClass(/search-open/);

  await studio.evaluate(() => window.openChapterDrawer!());
  const remove = studio.locator('.btn-chap-action').last();
  await expect(remove).toBeDisabled();
  await studio.evaluate(() => window.TintenkateChapterMode!.leave());
  await expect(remove).toBeEnabled();
});

test('what is typed right after Strg+F in a long book is looked for, and never written into the chapter', async ({ studio }) => {
  await openWork(studio, 'lang', longBook());
  await typeAtEnd(studio, ' Sie schwieg.');
  const before = await text(studio);
  await studio.keyboard.press('Control+f');
  await studio.keyboard.type('2.7');
  await studio.click('#uConfirmCancelBtn');
  await expect(studio.locator('#findReplaceModal')).toBeHidden();
  expect(await text(studio)).toBe(before);

  await studio.keyboard.press('Control+f');
  await studio.keyboard.type('12.7 ');
  await studio.click('#uConfirmBtn');
  await expect(studio.locator(count)).toHaveText('1 Treffer in 1 Kapitel');
  await expect(studio.locator('#findInput')).toBeFocused();
  expect(await text(studio)).toContain(before);
});

test('a passage of another chapter is opened and selected, also among equal paragraphs and inside a list', async ({ studio }) => {
  await openWork(studio, 'lang', `${longBook()}<h2>Schluss</h2><p>Ja, <b>so</b> war es.</p><hr><ul><li><p>Ja, so war es.</p></li></ul>`);
  const shown = await studio.evaluate(async () => {
    const place = await window.showPassage!({ blockId: window.ManuscriptCore!.syncFromEditor()!.blocks.at(-1)!.id, from: 4, to: 10 });
    const { doc, selection } = window.EditorBridge!.getEditor()!.state;
    return [doc.textBetween(selection.from, selection.to), selection.$from.depth, place?.from === selection.from];
  });
  expect(shown).toEqual(['so war', 3, true]);
});
