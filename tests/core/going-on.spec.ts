import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { sheetHtml } from '../support/ribbon';
import { expect, letTimePass, openStudio, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const openRibbon = async (page: Page, tab: string) => {
  if (!(await page.locator(`.ribbon-open [data-ribbon-tab=${tab}].active`).count())) await page.click(`[data-ribbon-tab=${tab}]`);
};

/** The looks of the running text on the printed pages, each with the first words set in it. */
async function printedLooks(page: Page): Promise<string[][]> {
  await page.evaluate(() => {
    const exportPdf = async () => {
      const looks = new Map<string, string>();
      for (const text of document.querySelectorAll('#tintenkatePrintRoot p')) {
        const words = document.createTreeWalker(text, NodeFilter.SHOW_TEXT, ({ parentElement }) =>
          parentElement!.closest('.drop-cap') ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
        );
        if (!words.nextNode()?.textContent?.trim()) continue;
        const { fontFamily, fontSize } = getComputedStyle(words.currentNode.parentElement!);
        const { textAlign, lineHeight } = getComputedStyle(text);
        const look = [fontFamily, fontSize, textAlign, lineHeight].join(' ');
        if (!looks.has(look)) looks.set(look, text.textContent!.slice(0, 12));
      }
      Object.assign(window, { printedLooks: [...looks] });
      return '/home/ilse/Buch.pdf';
    };
    Object.assign(window, { desktopAPI: { exportPdf } });
    void window.exportPdf!();
  });
  await page.locator('#pdfExportSettingsBackdrop').getByRole('button', { name: 'PDF erstellen' }).click();
  await expect(page.locator('#uAlertTitle')).toHaveText('PDF-Export erfolgreich');
  return page.evaluate(() => Reflect.get(window, 'printedLooks'));
}

test('a novel written with a look of her own has it on every page: behind dividers, breaks and pictures, next morning and by chapters', async ({
  studio,
}) => {
  await openWork(studio, 'roman', '<h1>Die Wellen</h1><p></p>');
  const write = (words: string) => studio.keyboard.type(`${words} Der Regen kam früher als sonst.\n`);
  const insert = async (tool: string) => {
    await openRibbon(studio, 'insert');
    await studio.locator(tool).first().click();
    await write(tool);
  };
  await sheet(studio).click();
  await studio.keyboard.press('Control+End');
  await openRibbon(studio, 'start');
  await studio.selectOption('#fontFamily', 'Georgia');
  await studio.selectOption('#fontSize', '11');
  await studio.click('[data-cmd=justifyFull]');
  await studio.selectOption('#lineHeight', '1.25');
  await studio.keyboard.type('## Kapitel 1\n');
  await write('Eins.');
  for (const tool of ['.insert-divider', '#insertPageBreak', '#insertSectionBreak', '#insertBlankPage']) await insert(tool);
  const picture = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64');
  await studio.setInputFiles('#imageFileInput', { name: 'bild.gif', mimeType: 'image/gif', buffer: picture });
  await expect(sheet(studio).locator('img')).toHaveCount(1);
  await write('Ein Bild.');
  await studio.keyboard.type('## Kapitel 2\n');
  await write('Zwei.');

  // A look back, and the lists name what comes next.
  await sheet(studio).getByText('Eins.').click();
  await sheet(studio).locator('> p').last().click();
  await openRibbon(studio, 'start');
  await expect(studio.locator('#fontSize')).toHaveValue('11');
  await expect(studio.locator('#fontFamily')).toHaveValue('Georgia');
  await write('Nach einem Blick zurück.');
  await studio.keyboard.type('## Kapitel 3\n');
  await studio.evaluate(() => window.saveLocal!());

  await openStudio(studio);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(3));
  await expect(sheet(studio).locator('h2')).toHaveText('Kapitel 3');
  await sheet(studio).locator('p').click();
  // An accent waits for its letter.
  const keyboard = await studio.context().newCDPSession(studio);
  for (const text of ['´', 'É']) await keyboard.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  await keyboard.send('Input.insertText', { text: 'É' });
  await write('lodie.');
  await expect(sheet(studio).locator('p').first()).toHaveText('Élodie. Der Regen kam früher als sonst.');
  await letTimePass(studio, 180);
  await studio.evaluate(() => window.TintenkateChapterMode!.leave());
  expect(await printedLooks(studio)).toEqual([['Georgia 14.6667px justify 20px', 'Eins. Der Re']]);
});

test('within a passage that is set differently the Enter key goes on in its look, also where that is none', async ({ studio }) => {
  const text = '<p><span style="font-family: Georgia">Der Regen kam früher als sonst.</span></p>';
  await openWork(studio, 'brief', `${text.repeat(3)}<p>Liebe Anna!</p><p><span style="font-family: Courier">Funkspruch</span></p>`);
  const family = (words: string) =>
    sheet(studio)
      .getByText(words)
      .evaluate(element => getComputedStyle(element).fontFamily);
  for (const words of ['Liebe Anna!', 'Funkspruch']) {
    await sheet(studio).getByText(words).click();
    await studio.keyboard.press('End');
    await studio.keyboard.type(`\nNach ${words.length}.`);
    expect(await family(`Nach ${words.length}.`)).toBe(await family(words));
  }
});

test('what is pasted or framed in a novel with a look of its own looks like the text there', async ({ studio, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const set = (words: string) => `<p style="text-align: justify"><span style="font-family: Georgia; font-size: 11pt">${words}</span></p>`;
  await openWork(studio, 'fremd', `<h2>Eins</h2>${set('Der Regen kam früher als sonst.')}<h2>Zwei</h2><p></p>`);
  const paste = async (html: string) => {
    await studio.evaluate(async text => {
      const copied = new ClipboardItem({ 'text/html': new Blob([text], { type: 'text/html' }) });
      await navigator.clipboard.write([copied]);
    }, html);
    await studio.keyboard.press('Control+v');
  };
  await sheet(studio).click();
  await studio.keyboard.press('Control+End');
  await paste('<p style="font: 12pt Arial">Am <b>Deich</b> stand Karl.</p><p style="font: 12pt Arial">Niemand sprach.</p>');
  await studio.keyboard.type(' Er ging.\n');
  await openRibbon(studio, 'insert');
  await studio.click('#insertTextBox');
  await studio.keyboard.type('Merke!\nHinter dem Kasten.');
  await sheet(studio).getByText('Der Regen').click();
  await studio.keyboard.press('End');
  await studio.keyboard.type(' ');
  await paste('<span style="font: 12pt Arial">Sagte er.</span>');
  // A word from the window of another program.
  await sheet(studio)
    .getByText('Niemand sprach')
    .evaluate(line => {
      const dataTransfer = new DataTransfer();
      dataTransfer.setData('text/html', '<span style="font: 12pt Arial">Husum.</span>');
      const { left, top } = line.getBoundingClientRect();
      line.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer, clientX: left + 1, clientY: top + 9 }));
    });
  await studio.keyboard.type(' ');
  expect(await printedLooks(studio)).toEqual([['Georgia 14.6667px justify 24px', 'Der Regen ka']]);
  await expect(sheet(studio).locator('p')).toHaveText([
    'Der Regen kam früher als sonst. Sagte er.',
    'Am Deich stand Karl.',
    'Husum. Niemand sprach. Er ging.',
    'Merke!',
    'Hinter dem Kasten.',
    '',
  ]);
  await expect(sheet(studio).locator('strong')).toHaveText('Deich');
});

test('a passage from another book looks like the text of this one, and a whole book in a new one as it was', async ({ studio }) => {
  const sized = (points: number, words: string) => `<span style="font-size: ${points}pt">${words}</span>`;
  const letter = (points: number) =>
    `<p style="text-align: right"><span style="font-family: Courier">${sized(points, 'Liebe Anna!')}</span></p>`;
  const rain = 'Der Regen kam früher als sonst.';
  const title = `<h2 style="text-align: center">${sized(22, 'Ankunft')}</h2>`;
  const passage = `<p style="text-align: justify"><span style="font-family: Georgia">${sized(11, rain)}</span></p>${letter(11)}${title}`;
  await openWork(studio, 'erster', passage);
  await sheet(studio).press('Control+a');
  await studio.keyboard.press('Control+c');
  const pasteInto = async (id: string, text: string) => {
    await openWork(studio, id, text);
    await sheet(studio).click();
    await studio.keyboard.press('Control+End');
    await studio.keyboard.press('Control+v');
    return sheetHtml(studio);
  };
  const story = `<p>${sized(14, 'Karl stand auf dem Deich und sah auf das Meer.')}</p>`;
  expect(await pasteInto('zweiter', `${story}<p></p>`)).toBe(`${story}<p>${sized(14, rain)}</p>${letter(14)}<h2>Ankunft</h2>`);
  expect(await pasteInto('neu', '<h1>Neu</h1><p></p>')).toBe(`<h1>Neu</h1>${passage}`);
  // Title pages are often copied first.
  const titlePages = `<p style="text-align: center">${sized(24, 'Neu')}</p>┼<p>© 2026 Ilse Harmsen</p>┼`;
  const withBreaks = titlePages.replaceAll('┼', '<div data-manual-page-break="1"></div>');
  expect(await pasteInto('mit Titelei', `${withBreaks}<h1>Neu</h1><p></p>`)).toBe(`${titlePages}<h1>Neu</h1>${passage}`);
});
