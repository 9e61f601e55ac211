// Whoever chooses a chapter and writes on writes below its title: never into it, and never into the next chapter.
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { select } from '../support/ribbon';
import { openShortNovel, savedBlocks } from '../support/short-novel';
import { expect, letTimePass, openStudio, test } from '../support/studio';

const picture = '<img src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=" alt="">';
const pageBreak = '<div data-manual-page-break="1"></div>';
const divider = '<div class="scene-divider">§</div>';

/** What stands below a chapter's title, and what stands there once "Neu." was typed; a dot is a block without text. */
const chapters: [below: string, after: string[]][] = [
  ['<p></p>', ['Neu.']],
  ['<p>Es regnete.</p><p>Viel.</p>', ['Neu.Es regnete.', 'Viel.']],
  ['', ['Neu.']],
  [`${picture}<h4>Im Mai</h4><p>Es regnete.</p>`, ['·', 'Im Mai', 'Neu.Es regnete.']],
  [picture, ['·', 'Neu.']],
  [`<blockquote>Ein Motto.</blockquote>${divider}<p></p>`, ['Ein Motto.', '·', 'Neu.']],
  ['<blockquote>Ein Motto.</blockquote>', ['Ein Motto.', 'Neu.']],
  [`<ul><li>Eins</li><li>Zwei</li></ul>${pageBreak}`, ['Eins', 'Zwei', 'Neu.', '·']],
  [pageBreak, ['Neu.', '·']],
  [divider, ['·', 'Neu.']],
  ['', ['Neu.']],
];
const book = chapters.map(([below], index) => `<h${index % 3 ? 2 : 1}>Kapitel ${index}</h${index % 3 ? 2 : 1}>${below}`).join('');

/** The text of the book, block by block, as the manuscript has it. */
const blocks = (page: Page) =>
  page.evaluate(() => window.ManuscriptCore!.syncFromEditor()!.blocks.map(({ runs }) => runs?.map(({ text }) => text).join('') || '·'));

test('what is typed after choosing a chapter stands below its title, whatever comes there', async ({ studio }) => {
  await openWork(studio, 'buch', book);
  await studio.evaluate(() => window.openChapterDrawer!());
  for (const way of ['whole book', 'by chapters']) {
    if (way === 'by chapters') await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
    const before = await blocks(studio);
    for (const [index, [, after]] of chapters.entries()) {
      const title = `Kapitel ${index}`;
      await studio.locator('.chapter-nav-left').nth(index).click();
      await expect(studio.locator('#pagesStack').getByText(title, { exact: true })).toBeInViewport();
      // A change of mind is no way into the title either.
      await studio.keyboard.type('Alt.');
      await studio.keyboard.press('Control+z');
      await studio.keyboard.type('Neu.');
      const start = before.indexOf(title);
      const end = index + 1 < chapters.length ? before.indexOf(`Kapitel ${index + 1}`) : before.length;
      await expect.poll(() => blocks(studio), `${way}, ${title}`).toEqual([...before.slice(0, start + 1), ...after, ...before.slice(end)]);
      await studio.keyboard.press('Control+z');
      await expect.poll(() => blocks(studio)).toEqual(before);
    }
  }
});

test('every way to a chapter leads below its title, also through another view of the book and over night', async ({ studio }) => {
  const titles = ['Eins', 'Zwei', 'Drei', 'Vier', 'Fünf'];
  await openWork(studio, 'buch', titles.map(title => `<h2>${title}</h2>`).join(''));
  const menu = studio.locator('#tintenkateChapterMenu');
  const changeMode = async () => {
    if (await menu.isHidden()) await studio.click('#tintenkateChapterRibbonButton');
    await studio.click('#tintenkateChapterModeButton');
    await expect(menu).toBeHidden();
  };
  const choose = async (index: number) => {
    await studio.click('#tintenkateChapterRibbonButton');
    await menu.locator('select').selectOption({ index });
    await expect(menu).toBeHidden();
  };
  const ways: Record<string, () => Promise<unknown>> = {
    'the first opening': () => Promise.resolve(),
    'the status list, then by chapters': async () => {
      await studio.click('#novelNavBtn');
      await studio.click('#novelTabBtnStatus');
      await studio.locator('.chapter-title-text').nth(1).click();
      await changeMode();
    },
    'the menu': () => choose(2),
    'the menu, then the whole book': () => choose(3).then(changeMode),
    'the menu, and a night': async () => {
      await changeMode();
      await choose(4);
      await letTimePass(studio, 360);
      await openStudio(studio);
      await expect(studio.locator('#lastWritingPositionMarker')).toBeVisible();
    },
    'the new chapter': async () => {
      await changeMode();
      await studio.evaluate(() => window.addNewChapter!('Sechs'));
    },
  };
  const written: string[] = [];
  for (const [index, [name, go]] of Object.entries(ways).entries()) {
    await go();
    await studio.keyboard.type(name);
    written.push(titles[index] ?? 'Sechs', name);
    await expect.poll(() => blocks(studio), name).toEqual([...written, ...titles.slice(index + 1)]);
  }
});

test('who takes the caret to the end of a title herself writes on in the title', async ({ studio }) => {
  await openWork(studio, 'buch', '<h2>Eins</h2><h2>Zwei</h2>');
  const titles = studio.locator('#pagesStack h2');
  const { width } = (await titles.first().boundingBox())!;
  await titles.first().click({ position: { x: width - 2, y: 8 } });
  await studio.keyboard.type('!');
  await studio.evaluate(() => window.openChapterDrawer!());
  await studio.locator('.chapter-nav-left').last().click();
  await studio.keyboard.press('End');
  await studio.keyboard.type('!');
  await expect(titles).toHaveText(['Eins!', 'Zwei!']);
  await studio.locator('.chapter-nav-left').last().click();
  await studio.keyboard.type('x');
  for (const key of ['Backspace', 'Backspace', '?']) await studio.keyboard.press(key);
  await expect(titles).toHaveText(['Eins!', 'Zwei!?']);
  await studio.locator('.chapter-nav-left').last().click();
  await studio.click('[data-ribbon-tab=start]');
  await studio.selectOption('#blockStyle', 'p');
  await studio.keyboard.type('!');
  await expect(studio.locator('#pagesStack .page-editor > *'), 'made ordinary text').toHaveText(['Eins!', 'Zwei!?!']);
});

test('what comes into a chosen chapter without a key stands below its title too, and a break or contents table before it', async ({
  studio,
}) => {
  await openWork(studio, 'buch', '<h2>Eins</h2><p>Es war. Geparkt</p><h2>Zwei</h2><h2>Drei</h2><p>Da.</p>');
  await select(studio, 'Geparkt', 'Geparkt');
  await studio.dispatchEvent('#btnFloatingParkText', 'click');
  await studio.click('[data-ribbon-tab=insert]');
  const insertContents = async () => {
    await studio.click('#tkTocRibbonBtn');
    await studio.selectOption('#tkTocPlacement', 'cursor');
    await studio.click('#tkTocInsert');
  };
  const ways: [chapter: number, insert: () => Promise<unknown>, after: string[]][] = [
    // Like a panel of signs or the dictation of the system.
    [1, () => studio.keyboard.insertText('Neu.'), ['Eins', 'Es war. ', 'Zwei', 'Neu.', 'Drei', 'Da.']],
    [1, () => studio.dispatchEvent('text=↩ An Cursor', 'click'), ['Eins', 'Es war. ', 'Zwei', 'Geparkt', 'Drei', 'Da.']],
    [2, () => studio.click('#insertPageBreak'), ['Eins', 'Es war. ', 'Zwei', '·', '·', 'Drei', 'Da.']],
    [2, insertContents, ['Eins', 'Es war. ', 'Zwei', 'Inhaltsverzeichnis', 'Eins', 'Zwei', 'Drei', 'Drei', 'Da.']],
  ];
  const before = await blocks(studio);
  for (const [chapter, insert, after] of ways) {
    await studio.evaluate(() => window.openChapterDrawer!());
    await studio.locator('.chapter-nav-left').nth(chapter).click();
    await studio.evaluate(() => window.closeChapterDrawer!());
    await insert();
    await expect.poll(() => blocks(studio)).toEqual(after);
    await studio.locator('#pagesStack .page-editor').focus();
    await studio.keyboard.press('Control+z');
    await expect.poll(() => blocks(studio)).toEqual(before);
  }
});

test('a book goes by chapters from the one in which the caret stands, also behind breaks and pictures', async ({ studio }) => {
  await openWork(studio, 'buch', `<h2>Eins</h2><p>Es war.</p>${picture}${divider}${pageBreak}<h2>Zwei</h2><p>Da.</p>`);
  await studio.locator('#pagesStack h2').last().click();
  await studio.keyboard.press('Home');
  await studio.click('#tintenkateChapterRibbonButton');
  await studio.click('#tintenkateChapterModeButton');
  await expect(studio.locator('#pagesStack h2')).toHaveText(['Zwei']);
  await studio.keyboard.type('Neu. ');
  await expect(studio.locator('#pagesStack .page-editor > *')).toHaveText(['Zwei', 'Neu. Da.']);
});

test('who writes on in a chapter title under which she has moved lines finds every letter there', async ({ studio }) => {
  await openShortNovel(studio);
  const lines = () => studio.locator('#pagesStack .page-editor > *').allTextContents();
  const save = () => studio.evaluate(() => window.saveLocal!());
  await studio.keyboard.press('Control+Home');
  await studio.keyboard.press('Enter');
  await studio.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    view.dispatch(state.tr.insert(0, state.schema.nodes.paragraph!.create(null, state.schema.text('Motto'))));
  });
  await studio.keyboard.type('Die ');
  const saved = save();
  await studio.keyboard.type('lange ');
  await saved;
  await studio.keyboard.type('Nacht ');
  await save();
  await studio.keyboard.type('im ');
  const text = 'Ilse stellte die Lampe ins Fenster.';
  await expect.poll(lines).toEqual(['Die lange Nacht im --- Kapitel 1 ---', 'Motto', '', text]);
  expect((await savedBlocks(studio)).slice(0, 4)).toEqual(await lines());
});
