import type { Page } from '@playwright/test';
import { breakStore } from '../support/broken-store';
import { addWork, openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { select, sheetHtml } from '../support/ribbon';
import { expect, letTimePass, test } from '../support/studio';

const text = '<p>Anfang eins</p><p>zwei &lt;b&gt; –</p><p>drei Ende</p>';
const cards = '#kofferraumListContainer [data-park-id]';

async function park(page: Page, from: string, to: string) {
  await select(page, from, to);
  await page.dispatchEvent('#btnFloatingParkText', 'click');
}

const storedText = (page: Page) =>
  page.evaluate(async () => JSON.stringify(await window.dbGet!(`tintenkate.manuscriptModel.${window.getActiveWorkId!()}`)));

test('parked dialogue comes back as paragraphs and verses as lines, and in the test mode at their old place', async ({ studio }) => {
  await openWork(studio, 'a', text);
  await park(studio, 'eins', 'drei');
  await expect(studio.locator(`${cards} .tk-quote`)).toHaveJSProperty('textContent', 'eins\nzwei <b> –\ndrei');
  await expect(studio.locator('#kofferraumStatsSummary')).toHaveText('1 Szene · 5 Wörter');
  expect(await sheetHtml(studio)).toBe('<p>Anfang  Ende</p>');
  await studio.click('text=↩ An Cursor');
  await expect(studio.locator('#kofferraumDrawer')).not.toHaveClass(/active/);
  expect(await sheetHtml(studio)).toBe(text);
  const verses = '<p>Das Meer,<br>das weite Meer,</p><p>und niemand geht.</p>';
  await openWork(studio, 'c', verses);
  await park(studio, 'Das', 'geht.');
  await expect.poll(() => sheetHtml(studio)).toBe('¶');
  await studio.click('text=↩ An Cursor');
  await expect.poll(() => sheetHtml(studio)).toBe(verses);
  const code = '<pre>eins</pre>';
  await openWork(studio, 'd', `${code}<p>Er ging.</p><p>Sie blieb.</p>`);
  await park(studio, 'Er', 'blieb.');
  await expect.poll(() => sheetHtml(studio)).toBe(`${code}¶`);
  await studio.locator('#pagesStack pre').click();
  await studio.click('text=↩ An Cursor');
  await expect.poll(() => sheetHtml(studio)).toContain('<pre>einsEr ging.<br>Sie blieb.</pre>');

  await studio.click('#viewMenuBtn');
  await studio.click('#menuSchreibblatt2Pilot');
  await openWork(studio, 'b', text);
  await park(studio, 'eins', 'drei');
  await select(studio, 'Anfang');
  await studio.click('text=↩ An Cursor');
  await expect(studio.locator('#kofferraumBadgeCount')).toHaveText('0');
  expect(await sheetHtml(studio)).toBe(text);

  await park(studio, 'eins', 'eins');
  await expect.poll(() => sheetHtml(studio)).not.toContain('eins');
  await select(studio, 'Ende');
  await studio.keyboard.type('x');
  await studio.click('text=↩ An Cursor');
  expect(await sheetHtml(studio)).toContain('drei xeinsEnde');
});

test('a text is never in neither place, and a picture stays in the book', async ({ studio }) => {
  await openWork(studio, 'a', '<p>vor dem Bild</p><img src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA="><p>danach Ende</p>');
  await letTimePass(studio, 180); // then the opened work has put its caret
  const before = await sheetHtml(studio);
  const refusing = await studio.evaluateHandle(() => {
    const { setItem } = Storage.prototype;
    const state = { on: true };
    Storage.prototype.setItem = function (key, value) {
      if (state.on && key.includes('kofferraum')) throw new DOMException('voll', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
    return state;
  });
  const messages: string[] = [];
  studio.on('dialog', dialog => dialog.accept(void messages.push(dialog.message())));
  await park(studio, 'dem', 'danach');
  await expect.poll(() => messages.join()).toContain('Der Manuskripttext bleibt erhalten.');
  expect(await sheetHtml(studio)).toBe(before);

  await refusing.evaluate(state => (state.on = false));
  await park(studio, 'dem', 'danach');
  await expect.poll(() => sheetHtml(studio)).toBe('<p>vor </p>▣<p> Ende</p>');
  await expect.poll(() => storedText(studio)).not.toContain('danach');

  await studio.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    view.dispatch(state.tr.setSelection(window.EditorKit!.NodeSelection.create(state.doc, 6)));
  });
  await breakStore(studio, { writes: ['tintenkate.manuscriptModel.'] });
  await studio.click('text=↩ An Cursor');
  await studio.waitForFunction(() => window.TintenkateStabilitaet!.status().failures > 0 && !window.saveJobsOutstanding!());
  await expect(studio.locator(cards)).toHaveCount(1);
  expect(await sheetHtml(studio)).toContain('▣<p>dem Bild</p><p>danach Ende</p>');
});

test('undoing a return parks the text again, also while its save is under way', async ({ studio }) => {
  const stored = () => studio.evaluate(() => localStorage.getItem('tintenkate.kofferraum.a'));
  await openWork(studio, 'a', text);
  await park(studio, 'eins', 'drei');
  await studio.click('text=↩ An Cursor');
  await expect(studio.locator('#kofferraumBadgeCount')).toHaveText('0');
  await studio.keyboard.press('Control+z');
  await studio.keyboard.type('x');
  expect(await sheetHtml(studio)).toBe('<p>Anfang x Ende</p>');
  expect(await stored()).toContain('zwei <b>');

  await studio.click('#kofferraumToggleBtn');
  await studio.getByText('↩ An Cursor').evaluate(async (button: HTMLElement) => {
    button.click();
    window.EditorBridge!.getEditor()!.commands.undo();
    await window.saveLocal!();
  });
  await studio.waitForFunction(() => !window.saveJobsOutstanding!());
  expect(await storedText(studio)).not.toContain('zwei');
  expect(await stored()).toContain('zwei <b>');
});

test('parked text is in the book or in the drawer, whatever is taken back or done again after a look elsewhere', async ({ studio }) => {
  await openWork(studio, 'anderes', text);
  await openWork(studio, 'lang', longBook().replace('1.3 ', '1.3 Möwe '));
  const lookElsewhere = {
    chapter: async () => {
      for (const index of [1, 0]) expect(await studio.evaluate(index => window.TintenkateChapterMode!.enter(index), index)).toBe(true);
    },
    work: async () => {
      for (const id of ['anderes', 'lang']) expect(await studio.evaluate(id => window.openWorkById!(id), id)).toBe(true);
    },
  };
  const isParked = async (count: 0 | 1, inBook = 1 - count) => {
    await studio.waitForFunction(() => !window.saveJobsOutstanding!());
    await expect(studio.locator('#kofferraumBadgeCount')).toHaveText(String(count));
    expect((await sheetHtml(studio)).split('Möwe').length - 1).toBe(inBook);
  };
  await park(studio, 'Möwe', 'Möwe');
  await isParked(1);
  await studio.click('text=↩ An Cursor');
  await isParked(0);
  for (const [look, key, count, inBook] of [
    ['chapter', 'z', 1],
    ['work', 'y', 0],
    ['chapter', 'z', 1],
    // Whoever takes back too much and strikes the scene out again has it in the drawer.
    ['chapter', 'z', 1, 1],
    ['work', 'y', 1],
  ] as const) {
    await lookElsewhere[look]();
    await studio.locator('#pagesStack .page-editor').focus();
    await studio.keyboard.press(`Control+${key}`);
    await isParked(count, inBook);
  }
});

test('the drawer belongs to its work, also in chapter mode, and overwrites no list that it can’t read', async ({ studio }) => {
  await openWork(studio, 'lang', longBook());
  await studio.evaluate(() => localStorage.setItem('tintenkate.kofferraum.lang', '[{"text":"abgeris'));
  await park(studio, '1.3 ', '1.4 ');
  await expect.poll(() => storedText(studio)).not.toContain('"1.3 ');
  expect(await studio.evaluate(() => Object.entries(localStorage).find(([key]) => key.includes('lang.unlesbar'))?.[1])).toContain(
    'abgeris',
  );

  await studio.clock.setFixedTime(new Date('2026-12-21T19:28:00+01:00'));
  for (const draft of ['Möwe', 'Anker']) {
    await studio.fill('#kofferraumManualInput', draft);
    await studio.click('#kofferraumManualAddBtn');
  }
  await studio.fill('#kofferraumSearchInput', 'MÖWE');
  await expect(studio.locator(cards)).toHaveText([/21\.12\., 19:28.*1 WortMöwe/]);
  await studio.click(`${cards} [title=Löschen]`);
  await expect(studio.locator('#kofferraumListContainer')).toContainText('Keine Treffer für diese Suche.');
  await expect(studio.locator('#kofferraumBadgeCount')).toHaveText('2');
  expect(await studio.evaluate(async () => (await window.buildFullBackupBundle!()).data.parkedText)).toHaveLength(2);

  await studio.fill('#kofferraumManualInput', 'Lotse');
  await studio.click('#kofferraumManualAddBtn');
  await expect(studio.locator(cards).first()).toContainText('Lotse');
  await addWork(studio, { id: 'leer', title: 'Leer' });
  await studio.evaluate(() => window.openWorkById!('leer'));
  await expect(studio.locator('#kofferraumListContainer')).toContainText('Noch keine Szenen geparkt.');
  await studio.evaluate(() => window.openWorkById!('lang'));
  await studio.click('#kofferraumClearAllBtn');
  await studio.getByRole('button', { name: 'Alles löschen' }).click();
  await expect(studio.locator('#kofferraumBadgeCount')).toHaveText('0');
});

test('a slip on 🗑 is undone at the old place until the drawer closes, in its own work, and a key goes on where it was', async ({
  studio,
}) => {
  await openWork(studio, 'b', text);
  await openWork(studio, 'a', text);
  const texts = () =>
    studio.evaluate(() => JSON.parse(localStorage.getItem('tintenkate.kofferraum.a')!).map((item: { text: string }) => item.text));
  await studio.click('#kofferraumToggleBtn');
  for (const draft of ['vier', 'drei', 'zwei', 'eins']) {
    await studio.fill('#kofferraumManualInput', draft);
    await studio.click('#kofferraumManualAddBtn');
  }
  const card = (draft: string) => studio.locator(cards).filter({ hasText: draft });
  const line = (draft: string) => studio.locator('#kofferraumListContainer .tk-row').filter({ hasText: `„${draft}“ gelöscht.` });
  await card('zwei').getByTitle('Löschen').press('Enter');
  await expect(line('zwei').getByRole('button')).toBeFocused();
  await studio.keyboard.press('Enter');
  await expect(card('zwei').getByTitle('Löschen')).toBeFocused();

  for (const draft of ['zwei', 'drei', 'eins']) await card(draft).getByTitle('Löschen').click();
  expect(await texts()).toEqual(['vier']);
  await studio.evaluate(() => window.openWorkById!('b'));
  await expect(studio.locator('#kofferraumListContainer')).not.toContainText('gelöscht');
  await studio.evaluate(() => window.openWorkById!('a'));
  for (const draft of ['drei', 'eins', 'zwei']) await line(draft).getByRole('button', { name: 'Rückgängig' }).click();
  expect(await texts()).toEqual(['eins', 'zwei', 'drei', 'vier']);
  await card('zwei').getByTitle('Löschen').click();
  await studio.click('#kofferraumToggleBtn');
  await studio.click('#kofferraumToggleBtn');
  await expect(studio.locator(cards)).toHaveCount(3);
  await expect(line('zwei')).toHaveCount(0);
});

test('a double click parks a scene once', async ({ studio }) => {
  await openWork(studio, 'a', text);
  await studio.getByText('drei Ende').click();
  await studio.keyboard.press('End');
  await studio.keyboard.press('Shift+Home');
  await studio.dblclick('#btnFloatingParkText');
  await expect.poll(() => sheetHtml(studio)).not.toContain('drei');
  await expect(studio.locator(cards)).toHaveCount(1);
});

test('a sheet without its editor parks and takes back text, too', async ({ studio }) => {
  await studio.evaluate(html => {
    document.getElementById('pagesStack')!.replaceChildren();
    const [first, , last] = window.pageTemplate!(html)!.children;
    window.TintenkateSession!.rebuilt();
    getSelection()!.setBaseAndExtent(first!.firstChild!, 7, last!.firstChild!, 4);
  }, text);
  await studio.dispatchEvent('#btnFloatingParkText', 'click');
  await expect(studio.locator(`${cards} .tk-quote`)).toHaveJSProperty('textContent', 'eins\nzwei <b> –\ndrei');
  await expect.poll(() => storedText(studio)).toMatch(/Anfang(?!.*zwei)/);
  await studio.click('text=↩ An Cursor');
  await expect(studio.locator('#kofferraumBadgeCount')).toHaveText('0');
  expect(await storedText(studio)).toContain('eins\\nzwei <b> –\\ndrei');
});
