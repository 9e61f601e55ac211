import type { Page } from '@playwright/test';
import { expect, test } from '../support/studio';

const titles = (studio: Page) => studio.locator('.chapter-nav-title').allTextContents();
const press = (studio: Page, row: number, title: string) => studio.locator('.chapter-nav-item').nth(row).getByTitle(title).click();

test.beforeEach(async ({ studio }) => {
  await studio.evaluate(() => {
    const html = ['Eins', 'Zwei &lt;b&gt;', 'Drei'].map(title => `<h2>${title}</h2>${`<p>Text von ${title}</p>`.repeat(30)}`).join('');
    window.EditorBridge!.getEditor()!.commands.setContent(html);
  });
  await studio.click('#gotoMenuBtn');
  await studio.click('#menuGotoChapters');
});

test('chapters are moved, copied once by a double click and deleted after a question; each is one step back', async ({ studio }) => {
  expect(await titles(studio)).toEqual(['§ Eins', '§ Zwei <b>', '§ Drei']);
  await press(studio, 2, 'Kapitel nach oben verschieben');
  expect(await titles(studio)).toEqual(['§ Eins', '§ Drei', '§ Zwei <b>']);
  await studio.locator('.chapter-nav-item').nth(0).getByTitle('Kapitel duplizieren').dblclick();
  expect(await titles(studio)).toEqual(['§ Eins', '§ Eins (Kopie)', '§ Drei', '§ Zwei <b>']);
  await press(studio, 3, 'Kapitel löschen');
  await expect(studio.locator('#uConfirmMessage')).toContainText('„Zwei <b>“');
  await studio.click('#uConfirmBtn');
  await expect.poll(() => titles(studio)).toEqual(['§ Eins', '§ Eins (Kopie)', '§ Drei']);
  await studio.keyboard.press('Escape');
  await expect(studio.locator('body')).not.toHaveClass(/chapter-nav-open/);
  await studio.evaluate(() => {
    window.EditorBridge!.getEditor()!.commands.undo();
    window.scanAllChaptersForNav!();
  });
  expect(await titles(studio)).toHaveLength(4);
});

test('a chapter goes on moving while the same place is clicked, and stays below the title pages', async ({ studio }) => {
  const front = '<p data-tk-frontmatter-gap-mm="40">Ebbe</p><div data-manual-page-break="1"><br></div>';
  await studio.evaluate(front => {
    const { commands } = window.EditorBridge!.getEditor()!;
    commands.setContent(front + window.EditorBridge!.getHTML());
    window.scanAllChaptersForNav!();
  }, front);
  await studio.locator('.chapter-nav-item').nth(3).getByTitle('nach oben').hover();
  for (let click = 0; click < 4; click++) {
    await studio.mouse.down();
    await studio.mouse.up();
  }
  expect((await titles(studio)).slice(1)).toEqual(['§ Drei', '§ Eins', '§ Zwei <b>']);
});

test('the next search for a chapter begins anew', async ({ studio }) => {
  await studio.keyboard.type('Zwei');
  await studio.keyboard.press('Escape');
  await studio.evaluate(() => window.openChapterDrawer!());
  await studio.keyboard.type('Drei');
  await expect(studio.locator('.chapter-nav-item:visible')).toHaveText(/§ Drei/);
});

test('moving the chapter that the author writes in moves neither her caret nor her view', async ({ studio }) => {
  const sentence = studio.locator('#pagesStack p', { hasText: 'Text von Drei' }).first();
  const height = async () => (await sentence.boundingBox())!.y;
  await sentence.click();
  const before = await height();
  for (const [row, way] of [
    [2, 'oben'],
    [1, 'unten'],
  ] as const) {
    await press(studio, row, `Kapitel nach ${way} verschieben`);
    await studio.keyboard.type('x');
    expect(Math.abs((await height()) - before)).toBeLessThan(2);
  }
  await expect(sentence).toContainText('xx');
});

test('a new chapter gets the typed title; the list leads to a chapter and can be narrowed', async ({ studio }) => {
  await studio.click('#navAddNewChapterBtn');
  await expect(studio.locator('#uPromptInput')).toHaveValue('Kapitel 4');
  await studio.fill('#uPromptInput', 'Vier & <i>mehr</i>');
  await studio.keyboard.press('Enter');
  await expect.poll(() => titles(studio)).toContain('§ Vier & <i>mehr</i>');
  await studio.fill('#chapterNavSearch', 'drei');
  await expect(studio.locator('.chapter-nav-item:visible')).toHaveCount(1);
  await studio.click('.chapter-nav-left:visible');
  await studio.keyboard.type('Neuer ');
  await expect(studio.locator('#pagesStack h2', { hasText: 'Drei' })).toBeInViewport({ ratio: 1 });
  await expect(studio.locator('#pagesStack h2:has-text("Drei") + p')).toHaveText('Neuer Text von Drei');
});

test('a list that scrolls gives long titles their height', async ({ studio }) => {
  await studio.evaluate(() => {
    const title = 'Achtunddreißigstes Kapitel, in dem Woldemar nach Stechlin reist';
    window.EditorBridge!.getEditor()!.commands.setContent(`<h2>${title}</h2><p>Text</p>`.repeat(40));
    window.scanAllChaptersForNav!();
  });
  const isCovered = (rows: Element[]) => rows.some(row => row.scrollHeight > row.clientHeight);
  expect(await studio.locator('.chapter-nav-item').evaluateAll(isCovered)).toBe(false);
});

test('a row acts on its own chapter while the author writes another one above it', async ({ studio }) => {
  const openRows = () => studio.locator('.chapter-nav-item');
  const headings = () => studio.locator('#pagesStack h2').allTextContents();
  await studio.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    const { heading, paragraph } = state.schema.nodes;
    view.dispatch(state.tr.insert(0, [heading!.create({ level: 2 }, state.schema.text('Null')), paragraph!.create()]));
    // Before the list is drawn anew.
    document.querySelectorAll<HTMLElement>('.chapter-nav-item')[2]!.querySelector<HTMLElement>('[title*="nach oben"]')!.click();
  });
  expect(await headings()).toEqual(['Null', 'Eins', 'Drei', 'Zwei <b>']);
  await studio.locator('#pagesStack h2').first().click();
  await studio.keyboard.press('End');
  await studio.keyboard.type(' und nichtig');
  await expect(openRows().first()).toContainText('Null und nichtig');
  expect(await titles(studio)).toEqual(['§ Null und nichtig', '§ Eins', '§ Drei', '§ Zwei <b>']);
});
