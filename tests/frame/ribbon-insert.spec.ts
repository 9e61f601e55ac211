import { openTab, select, sheetHtml } from '../support/ribbon';
import { expect, test } from '../support/studio';

const text = '<p>Der Nebel kam.</p><p>Ende.</p>';

test('every insertion stands at the caret and is one undo step', async ({ studio: page }) => {
  await openTab(page, 'insert', text);
  const parts = (sign: string) => `<p>Der Nebel</p>${sign}<p> kam.</p><p>Ende.</p>`;
  const inserted: Record<string, string> = {
    '#insertPageBreak': parts('┼¶'),
    '#insertBlankPage': parts('▱¶'),
    '#insertSectionBreak': parts('§'),
    '#insertTextBox': parts('<p data-tk-textbox="1" class="editor-textbox">Textfeld</p>¶'),
    '[data-divider="* * *"]': parts('(* * *)¶'),
    '[data-divider="— ✦ —"]': parts('(— ✦ —)¶'),
    '[data-symbol="—"]': '<p>Der Nebel— kam.</p><p>Ende.</p>',
    '#chapterHeadingBtn': '<h1>Der Nebel kam.</h1><p>Ende.</p>',
  };
  for (const [button, result] of Object.entries(inserted)) {
    await select(page, ' kam');
    await page.click(button);
    expect(await sheetHtml(page), button).toBe(result);
    await page.keyboard.press('Control+z');
    expect(await sheetHtml(page), button).toBe(text);
  }
});

test('a text box frames the selected paragraph, stands behind a selected title, and loses the words of neither', async ({
  studio: page,
}) => {
  const book = `<h1>Eins</h1>${text}`;
  const box = (words: string) => `<p data-tk-textbox="1" class="editor-textbox">${words}</p>`;
  await openTab(page, 'insert', book);
  await select(page, 'Der');
  await page.keyboard.press('Shift+ArrowDown');
  await page.click('#insertTextBox');
  await page.keyboard.type(' Ja.');
  expect(await sheetHtml(page)).toBe(`<h1>Eins</h1>${box('Der Nebel kam. Ja.')}<p>Ende.</p>`);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  expect(await sheetHtml(page)).toBe(book);
  await select(page, 'Ei', 'Ei');
  await page.click('#insertTextBox');
  await page.keyboard.type('Merke!');
  expect(await sheetHtml(page)).toBe(`<h1>Eins</h1>${box('Merke!')}¶${text}`);

  // On a sheet without its editor it stands behind the selection, too.
  await page.evaluate(() => {
    window.EditorBridge!.destroy();
    document.getElementById('pagesStack')!.innerHTML = '<div class="page-editor" contenteditable="true"><p>Der Nebel kam.</p></div>';
  });
  await page.locator('#pagesStack p').click({ clickCount: 3 });
  await page.click('#insertTextBox');
  await expect(page.locator('#pagesStack p').filter({ hasText: /./ })).toHaveText(['Der Nebel kam.', 'Textfeld']);
});

test('Backspace behind a section break joins the two paragraphs again', async ({ studio: page }) => {
  await openTab(page, 'insert', text);
  await select(page, ' kam');
  await page.click('#insertSectionBreak');
  await page.keyboard.press('Backspace');
  expect(await sheetHtml(page)).toBe(text);
  await page.keyboard.type(', dicht,');
  expect(await sheetHtml(page)).toContain('Der Nebel, dicht, kam.');

  await page.click('#insertSectionBreak');
  await page.keyboard.type('und');
  await page.keyboard.press('Home');
  await page.keyboard.press('Backspace');
  expect(await sheetHtml(page)).toContain('Der Nebel, dicht,und kam.');
});

test('a link gets its address from the author, never one that runs code', async ({ studio: page }) => {
  await openTab(page, 'insert', text);
  const answer = async (address: string) => {
    await select(page, 'Nebel', 'Nebel');
    await page.click('#insertLinkBtn');
    await expect(page.locator('#uPromptInput')).toBeFocused();
    await page.keyboard.type(address);
    await page.keyboard.press('Enter');
  };
  await answer('javascript:alert(1)');
  await page.click('#uAlertOkBtn');
  expect(await sheetHtml(page)).toBe(text);
  await answer('www.tintenkate.de');
  await expect.poll(() => sheetHtml(page)).toContain('<a href="https://www.tintenkate.de">Nebel</a>');
  await page.click('#removeLinkBtn');
  expect(await sheetHtml(page)).toBe(text);
});

/** A picture of 300 by 160 pixels. */
const picture = (page: import('@playwright/test').Page) =>
  page.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.width = 300;
    canvas.height = 160;
    canvas.getContext('2d')!.fillRect(0, 0, 300, 160);
    return canvas.toDataURL('image/png').split(',')[1]!;
  });

test('a picture is inserted, dragged larger in one undo step, and still there after a restart', async ({ studio: page }) => {
  await openTab(page, 'insert', text);
  const buffer = Buffer.from(await picture(page), 'base64');
  await select(page, 'Ende');
  await page.keyboard.press('End');
  await page.setInputFiles('#imageFileInput', { name: 'Deich.png', mimeType: 'image/png', buffer });
  await expect.poll(() => sheetHtml(page)).toBe('<p>Der Nebel kam.</p><p>Ende.</p>▣¶');
  await page.keyboard.type('Darunter.');

  const image = page.locator('.page-editor .editor-image');
  const status = () => page.evaluate(() => window.TintenkateBildBearbeiten!.status());
  await image.click({ position: { x: 40, y: 40 } });
  await expect(page.locator('#tkImageEditToolbar')).toBeVisible();
  expect(await status()).toMatchObject({ alt: 'Deich.png', widthPercent: null, imageLayout: 'block' });
  await page.selectOption('#tkImageLayout', 'left');
  const box = (await image.boundingBox())!;
  await page.mouse.move(box.x + box.width - 4, box.y + box.height - 4);
  await page.mouse.down();
  await page.mouse.move(box.x + box.width + 30, box.y + 300, { steps: 6 });
  const corner = (await image.boundingBox())!;
  expect(corner.x + corner.width).toBeCloseTo(box.x + box.width + 34, -1);
  await page.mouse.up();
  expect((await status())!.widthPercent).toBeGreaterThan(50);
  await page.keyboard.press('Control+z');
  await expect.poll(status).toMatchObject({ widthPercent: null, imageLayout: 'left' });
  await page.click('#tkImageLarger');
  await page.keyboard.press('Escape');
  await expect(page.locator('#tkImageEditToolbar')).toBeHidden();
  await expect(page.locator('.ribbon')).toHaveClass(/ribbon-open/);
  await expect(page.locator('.page-editor'), 'what is typed next goes into the text').toBeFocused();
  await image.click({ position: { x: 40, y: 40 } });
  await page.keyboard.press('ArrowDown');
  await expect(page.locator('#tkImageEditToolbar'), 'it stands on no line that is being written').toBeHidden();

  expect(await page.evaluate(() => window.saveLocal!())).toBe(true);
  await page.reload();
  await expect(image).toHaveCSS('float', 'left');
  await expect(page.locator('.page-editor')).toContainText('Darunter.');
  // The text flows around the picture now; its paragraph must not take the click.
  await image.click({ position: { x: 20, y: 12 } });
  expect(await status()).toMatchObject({ alt: 'Deich.png' });
});

test('the caption of a picture goes neither into the next title nor into the text below, and without one no empty line stays', async ({
  studio: page,
}) => {
  const data = await page.evaluate(() => document.createElement('canvas').toDataURL().split(',')[1]!);
  const insert = async (text: string, isAtEnd = true) => {
    await openTab(page, 'insert', '<h1>Eins</h1><p>Am Deich.</p><p>Am Siel.</p><h1>Zwei</h1>');
    await select(page, text);
    if (isAtEnd) await page.keyboard.press('End');
    const pictures = page.locator('.page-editor > img');
    for (let count = 1; count < 3; count++) {
      await page.setInputFiles('#imageFileInput', { name: 'Deich.png', mimeType: 'image/png', buffer: Buffer.from(data, 'base64') });
      await expect(pictures).toHaveCount(count);
    }
  };
  await insert('Am Deich.');
  const without = '<h1>Eins</h1><p>Am Deich.</p>▣▣<p>Am Siel.</p><h1>Zwei</h1>';
  expect(await sheetHtml(page)).toBe(without);
  await page.keyboard.type('Abb. 1');
  expect(await sheetHtml(page)).toBe(without.replace('▣<p>', '▣<p>Abb. 1</p><p>'));
  await insert('Am Siel.');
  await page.keyboard.type('Abb. 1');
  expect(await sheetHtml(page)).toBe('<h1>Eins</h1><p>Am Deich.</p><p>Am Siel.</p>▣▣<p>Abb. 1</p><h1>Zwei</h1>');
  // Taken back in mid-sentence, the picture leaves the next words there.
  await insert('Deich.', false);
  for (let count = 0; count < 2; count++) await page.keyboard.press('Control+z');
  await page.keyboard.type('hohen ');
  expect(await sheetHtml(page)).toContain('<p>Am hohen Deich.</p>');
});

test('the signs of a list beside a picture lie on the paper, and lists below it keep their distances', async ({ studio: page }) => {
  const square = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')}`;
  const picture = `<img src="${square}" data-image-layout="left" style="width: 40%">`;
  const list = '<ol><li><p>Segel</p></li><li><p>Anker</p></li></ol><p>Dazu</p>';
  await openTab(page, 'insert', `<p>Davor</p>${list}${picture}<p>Dazu</p>${list}`);
  await page.evaluate(() => document.documentElement.style.setProperty('--tk-default-space-after', '6pt'));
  const lists = page.locator('.page-editor > ol');
  const edge = (selector: string, side: 'left' | 'right') =>
    page.locator(selector).evaluate((element, side) => element.getBoundingClientRect()[side], side);
  await expect
    .poll(async () => (await edge('.page-editor > img ~ ol > li >> nth=0', 'left')) - (await edge('.page-editor > img', 'right')))
    .toBeGreaterThan(20);
  const distances = await lists.evaluateAll(lists =>
    lists.map(list => {
      const [above, below] = [list.previousElementSibling!, list.nextElementSibling!].map(text => text.getBoundingClientRect());
      return Math.round(below!.top - above!.bottom);
    }),
  );
  expect(distances[1]).toBe(distances[0]);
});

test('a picture that can’t be put in changes nothing and says why', async ({ studio: page }) => {
  await openTab(page, 'insert', text);
  for (const [file, reason] of [
    [
      { name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from('<svg/>') },
      'SVG wird aus Sicherheitsgründen nicht direkt eingebettet',
    ],
    [{ name: 'b.png', mimeType: 'image/png', buffer: Buffer.alloc(15 * 1024 * 1024 + 1) }, 'größer als 15 MB'],
    [{ name: 'IMG_0412.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('\0\0\0\x18ftypheic') }, 'konnte nicht gelesen werden'],
  ] as const) {
    await page.setInputFiles('#imageFileInput', file);
    await expect(page.locator('#uAlertMessage')).toContainText(reason);
    await page.click('#uAlertOkBtn');
  }
  // Another book is on its way to the sheet: the picture must get into neither.
  const lock = await page.evaluateHandle(() => window.TintenkateSession!.acquire('switch'));
  await page.setInputFiles('#imageFileInput', { name: 'c.png', mimeType: 'image/png', buffer: Buffer.alloc(10) });
  await expect(page.locator('#uAlertMessage')).toContainText('inzwischen neu geöffnet');
  await lock.evaluate(held => held.release());
  expect(await sheetHtml(page)).toBe(text);
});

test('the next chapter has a title like those that are there', async ({ studio: page }) => {
  await openTab(page, 'insert', '<h2>Kapitel 1</h2><p>Am Deich.</p><p>Kapitel 2</p>');
  await select(page, 'Kapitel 2', 'Kapitel 2');
  await page.click('#chapterHeadingBtn');
  expect(await sheetHtml(page)).toContain('<p>Am Deich.</p><h2>Kapitel 2</h2>');

  // The typed number makes a list at first, for it may be one.
  await page.keyboard.press('End');
  await page.keyboard.type('\nAm Siel.\n1. Akt');
  expect(await sheetHtml(page)).toContain('<li><p>Akt</p></li>');
  await page.click('#chapterHeadingBtn');
  expect(await sheetHtml(page)).toContain('m Siel.</p><h2>1. Akt</h2>');
  await page.keyboard.press('Control+z');
  expect(await sheetHtml(page)).toContain('<li><p>Akt</p></li>');
});

test('a chapter begins in chapter mode, too, and the sheet stays as it is', async ({ studio: page }) => {
  const book = '<h1>Eins</h1><p>Am Deich.</p><h1>Zwei</h1><p>Im Haus.</p><p>Am Siel.</p>';
  await openTab(page, 'insert', book);
  expect(await page.evaluate(async () => (await window.saveLocal!()) && window.TintenkateChapterMode!.enter(1))).toBe(true);
  await select(page, 'Am Siel.', 'Am Siel.');
  await page.click('#chapterHeadingBtn');
  expect(await sheetHtml(page)).toBe('<h1>Zwei</h1><p>Im Haus.</p><h1>Am Siel.</h1>');
  await expect
    .poll(() => page.evaluate(() => window.TintenkateChapterMode!.chapters().map(({ title }) => title)))
    .toEqual(['Eins', 'Zwei', 'Am Siel.']);
});

test('margins hold over night, running heads belong to their work', async ({ studio: page }) => {
  await openTab(page, 'layout', text);
  await page.click('.margins-trigger');
  await page.fill('#marginLeft', '70');
  await page.keyboard.press('Enter');
  await page.click('[data-ribbon-tab=insert]');
  await page.click('#headerBtn');
  await page.check('#hfHeaderEnabled');
  await page.fill('#hfHeaderText', '{autor} – Titel: {TITEL} $& {kapitel}');
  await page.click('#btnApplyHeaderFooterModal');
  expect(await page.evaluate(() => window.saveLocal!())).toBe(true);
  await page.reload();
  await expect(page.locator('#pagesStack .book-header')).toHaveText(/^Titel: .+ \$& \{kapitel\}$/);
  expect(await page.evaluate(() => window.getPageMargins!())).toEqual({ top: 18, right: 16, bottom: 18, left: 60 });
});
