import type { Page } from '@playwright/test';
import { openTab, select, sheetHtml } from '../support/ribbon';
import { expect, test } from '../support/studio';

const text = '<h1>Kapitel</h1><p>Der Nebel kam früher.</p><p>Sie tat es oft.</p>';
const undo = (page: Page) => page.keyboard.press('Control+z');
const selected = (page: Page) => page.evaluate(() => String(getSelection()).replace(/\s+/g, ' '));
const choose = (id: string, value: string) => (page: Page) => page.selectOption(id, value).then(() => {});
const press = (command: string) => (page: Page) => page.click(`[data-cmd=${command}]`);
const colour = (name: string, title: string) => async (page: Page) => {
  await page.click(`#${name}Trigger`);
  await page.click(`#${name}Popup [title="${title}"]`);
};

/** Each tool with what it makes of the selected text, "…" standing for that text, or of its paragraphs. */
const tools: [name: string, use: (page: Page) => Promise<void>, marked: string, block?: true][] = [
  ['fett', press('bold'), '<strong>…</strong>'],
  ['kursiv', press('italic'), '<em>…</em>'],
  ['unterstrichen', press('underline'), '<u>…</u>'],
  ['durchgestrichen', press('strikeThrough'), '<s>…</s>'],
  ['Schriftart', choose('#fontFamily', 'Georgia'), '<span style="font-family: Georgia">…</span>'],
  ['Schriftgröße', choose('#fontSize', '14'), '<span style="font-size: 14pt">…</span>'],
  ['Schriftfarbe', colour('textColor', 'Dunkelrot'), '<span style="color: #c00000">…</span>'],
  ['Textmarker', colour('highlightColor', 'Beige (Standard)'), '<span style="background-color: #f3df9b" data-highlight="1">…</span>'],
  ['Ausrichtung', press('justifyCenter'), '<p style="text-align: center">…</p>', true],
  ['Zeilenabstand', choose('#lineHeight', '2'), '<p style="line-height: 2">…</p>', true],
  ['Überschrift', choose('#blockStyle', 'h2'), '<h2>…</h2>', true],
];

test('every tool formats exactly what is selected, keeps it selected, and is one undo step', async ({ studio: page }) => {
  await openTab(page, 'start', text);
  for (const [name, use, marked, block] of tools) {
    const mark = (text: string) => marked.replace('…', text);
    await select(page, 'Nebel', 'Nebel');
    await use(page);
    const paragraph = block ? mark('Der Nebel kam früher.') : `<p>Der ${mark('Nebel')} kam früher.</p>`;
    expect(await sheetHtml(page), name).toBe(`<h1>Kapitel</h1>${paragraph}<p>Sie tat es oft.</p>`);
    expect(await selected(page), name).toBe('Nebel');
    await undo(page);
    expect(await sheetHtml(page), name).toBe(text);

    await select(page, 'kam', 'Sie');
    await use(page);
    const both = block
      ? mark('Der Nebel kam früher.') + mark('Sie tat es oft.')
      : `<p>Der Nebel ${mark('kam früher.')}</p><p>${mark('Sie')} tat es oft.</p>`;
    expect(await sheetHtml(page), name).toBe(`<h1>Kapitel</h1>${both}`);
    await undo(page);

    await page.keyboard.press('Control+a');
    await use(page);
    const whole = await sheetHtml(page);
    // Anything less than "everything" would format a long book paragraph by paragraph.
    expect(await page.evaluate(() => window.EditorBridge!.getEditor()!.state.selection.toJSON().type), name).toBe('all');
    // A size is that of the running text: headings are larger than it.
    const isForText = name === 'Schriftgröße' || (block && marked.startsWith('<p'));
    expect(whole.split(marked.split('…')[0]!), name).toHaveLength(isForText ? 3 : 4);
    await undo(page);
    expect(await sheetHtml(page), name).toBe(text);
  }
});

test('chords above their words have a line height, and keep their places when all of the text is centred', async ({ studio: page }) => {
  await openTab(page, 'start', '<p>Lied</p><pre>G      C<br>Der Mond</pre>');
  await page.keyboard.press('Control+a');
  await choose('#lineHeight', '2')(page);
  await press('justifyCenter')(page);
  expect(await sheetHtml(page)).toBe(
    '<p style="text-align: center; line-height: 2">Lied</p><pre style="line-height: 2">G      C<br>Der Mond</pre>',
  );
});

test('what is chosen at a bare caret holds for the words typed next', async ({ studio: page }) => {
  await openTab(page, 'start', text);
  await select(page, ' kam');
  await press('bold')(page);
  await choose('#fontSize', '20')(page);
  await colour('textColor', 'Rot')(page);
  await page.keyboard.type(', dicht,');
  expect(await sheetHtml(page)).toContain(
    'Nebel<strong><span style="color: #ff0000"><span style="font-size: 20pt">, dicht,</span></span></strong> kam',
  );

  // A title: the size first, then its place.
  await openTab(page, 'start', '<p><br></p>');
  await page.click('.page-editor');
  await choose('#fontSize', '32')(page);
  await press('italic')(page);
  await press('justifyCenter')(page);
  await choose('#lineHeight', '1')(page);
  await page.keyboard.type('Wellen');
  expect(await sheetHtml(page)).toBe(
    '<p style="text-align: center; line-height: 1"><em><span style="font-size: 32pt">Wellen</span></em></p>',
  );
});

test('ordinary text begins where a quotation ends, and one undo brings the quotation back', async ({ studio: page }) => {
  const quotation = '<blockquote><p>Der Nebel kam.</p><p>Sie tat es oft.</p></blockquote>';
  await openTab(page, 'start', quotation);
  await select(page, 'Sie');
  await choose('#blockStyle', 'p')(page);
  await expect(page.locator('#blockStyle')).toHaveValue('p');
  expect(await sheetHtml(page)).toBe('<blockquote><p>Der Nebel kam.</p></blockquote><p>Sie tat es oft.</p>');
  await undo(page);
  expect(await sheetHtml(page)).toBe(quotation);
});

test('the lists show the format at the caret, so that the next paragraph can get the same one', async ({ studio: page }) => {
  await openTab(page, 'start', text);
  const shown = (id: string) => page.locator(id);
  await select(page, 'Nebel');
  await choose('#blockStyle', 'h1')(page);
  await expect(shown('#blockStyle')).toHaveValue('h1');
  await select(page, 'Sie');
  await expect(shown('#blockStyle')).toHaveValue('p');
  await expect(shown('#fontSize')).toHaveValue('12');
  await expect(shown('#lineHeight')).toHaveValue('1.5');
  await choose('#blockStyle', 'h1')(page);
  expect(await sheetHtml(page)).toBe('<h1>Kapitel</h1><h1>Der Nebel kam früher.</h1><h1>Sie tat es oft.</h1>');
  await expect(page.locator('#paragraphSpacing')).toBeDisabled();
});

test('the first chapter of a new book becomes like the one that the author makes from the list, but not like a part', async ({
  studio: page,
}) => {
  const chapter = (level: number, title: string) => `<h${level}>${title}</h${level}><p>Der Nebel kam.</p>`;
  const two = chapter(2, 'Eins') + chapter(2, 'Zwei');
  for (const [before, title, after] of [
    [chapter(2, 'Eins'), 'Zwei', chapter(1, 'Eins')],
    [chapter(2, 'Eins'), 'Zweiter Teil', chapter(2, 'Eins')],
    [two, 'Asche', two],
  ] as const) {
    await openTab(page, 'start', `${before}<p>${title}</p>`);
    await select(page, title);
    await choose('#blockStyle', 'h1')(page);
    expect(await sheetHtml(page)).toBe(`${after}<h1>${title}</h1>`);
    await undo(page);
    expect(await sheetHtml(page)).toBe(`${before}<p>${title}</p>`);
  }
});

test('a size for the whole text flattens neither headings nor title pages, and the list names that of the text', async ({
  studio: page,
}) => {
  const sized = (size: number, text: string) => `<span style="font-size: ${size}pt">${text}</span>`;
  const front = `<p data-tk-frontmatter-gap-mm="30" style="margin-top: 30mm">${sized(9, 'Impressum')}</p>┼`;
  const byHand = `<p style="text-align: center">${sized(32, 'Wellen')}</p><p>${sized(8, '© 2026 Ilse Brandt')}</p>┼`;
  const book = (text: number) =>
    `${byHand}<h1>Kapitel</h1><p>${sized(text, 'Der Nebel kam.')}</p><h3>Nachts</h3><h2>${sized(28, 'Weit')}</h2>`;
  const pageBreak = '<div data-manual-page-break="1"><br></div>';
  for (const pages of ['', front]) {
    await openTab(page, 'start', (pages + book(12)).replaceAll('┼', pageBreak));
    for (const size of [14, 11]) {
      await page.keyboard.press('Control+a');
      await choose('#fontSize', String(size))(page);
      expect(await sheetHtml(page)).toBe(pages + book(size));
      await expect(page.locator('#fontSize')).toHaveValue(String(size));
    }
  }
  await select(page, 'Kapitel', 'Kapitel');
  await choose('#fontSize', '11')(page);
  expect(await sheetHtml(page)).toContain(`<h1>${sized(11, 'Kapitel')}</h1>`);
});

test('the size that the list shows can be chosen for all of a patchy text, and it is never that of an initial', async ({
  studio: page,
}) => {
  const sized = (size: number, text: string) => `<span style="font-size: ${size}pt">${text}</span>`;
  await openTab(page, 'start', `<h2>Eins</h2><p>${sized(11, 'Der Nebel kam.')}</p><p>${sized(14, 'Er blieb.')}</p>`);
  await page.keyboard.press('Control+a');
  const list = page.locator('#fontSize');
  await expect(list).toHaveValue('11');
  for (const open of [() => list.click(), () => list.press('Alt+ArrowDown')]) {
    await open();
    await page.keyboard.type('11');
    await page.keyboard.press('Enter');
    await expect.poll(() => sheetHtml(page)).not.toContain('14pt');
    await undo(page);
    await page.keyboard.press('Control+a');
  }

  await openTab(page, 'start', '<h2>Eins</h2><p><span class="drop-cap">D</span>er Nebel kam.</p>');
  await select(page, 'D', 'D');
  await expect(list).toHaveValue('12');
  await expect(page.locator('#fontFamily')).toHaveValue('Tintenkate');
});

test('the keyboard walks through a list and returns to the text', async ({ studio: page }) => {
  await openTab(page, 'start', text);
  await select(page, 'Sie');
  await expect(page.locator('#blockStyle')).toHaveValue('p');
  await page.focus('#blockStyle');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Ja: ');
  expect(await sheetHtml(page)).toContain('<h2>Ja: Sie tat es oft.</h2>');
});

test('a palette opens beside its button, yields to the other, to Escape and to the text', async ({ studio: page }) => {
  await page.setViewportSize({ width: 620, height: 700 });
  await openTab(page, 'start', text);
  const [text1, marker] = [page.locator('#textColorPopup'), page.locator('#highlightColorPopup')];
  await expect(text1.locator('.color-swatch')).toHaveCount(70);
  await expect(marker.locator('.color-swatch')).toHaveCount(21);
  await page.click('#textColorTrigger');
  await expect(text1).toBeVisible();
  await page.click('#highlightColorTrigger');
  await expect(text1).toBeHidden();
  await expect.poll(async () => (await marker.boundingBox())!.x + 248).toBeLessThanOrEqual(612);
  await page.keyboard.press('Escape');
  await expect(marker).toBeHidden();
  await expect(page.locator('.ribbon')).toHaveClass(/ribbon-open/);
  await page.click('#textColorTrigger');
  await page.mouse.click(310, 690);
  await expect(text1).toBeHidden();
});

test('own fonts join the list once, and the list shows the font at the caret', async ({ context, studio }) => {
  await studio.close();
  const page = await context.newPage();
  const font = (await (await import('node:fs/promises')).readFile('fonts/Allura.ttf')).toString('base64');
  await page.addInitScript(font => {
    const files = ['tintenkate.bold.ttf', 'Georgia-Bold.ttf', 'Elbe-Regular.ttf', 'Elbe-Bold.ttf', 'Kaputt.ttf', 'Bild.png'];
    window.tintenkateFonts = {
      list: async () => {
        const isShown = document.querySelector('[data-tk-current-font]');
        return [...files, ...(isShown ? ['Fremd.ttf'] : [])].map(filename => ({ source: 'eigene' as const, filename }));
      },
      read: async (_source, filename) => (filename === 'Kaputt.ttf' ? '' : font),
      openFolder: async () => true as const,
    };
  }, font);
  await page.goto('http://localhost/');
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  await openTab(page, 'start', '<p>Hier <span style="font-family: Garamond">dort</span> <span style="font-family: Fremd">fern</span></p>');
  const list = page.locator('#fontFamily');
  expect(await list.locator('optgroup option').allTextContents()).toEqual(['Elbe', 'Kaputt']);
  await expect.poll(() => page.evaluate(() => window.TintenkateSchriftenDiagnose?.().status)).toContain('1 Datei nicht lesbar');
  for (const [word, family] of [
    ['dort', 'Garamond'],
    ['Hier', 'Tintenkate'],
    ['fern', 'Fremd'],
  ]) {
    await select(page, word!, word);
    await expect(list).toHaveValue(family!);
  }
  // A font that arrives while the caret stands in its text.
  await page.click('[data-tk-font-refresh]');
  await expect(list.locator('optgroup option')).toHaveText(['Elbe', 'Fremd', 'Kaputt']);
  await expect(list.locator('[data-tk-current-font]')).toHaveCount(0);
  await select(page, 'Hier', 'Hier');
  await list.selectOption('Elbe');
  expect(await sheetHtml(page)).toContain('<span style="font-family: Elbe">Hier</span>');
});
