/*
 * Checks where pages begin and what stands on them, by laying out small books in the preview and
 * reading the finished pages. The first tests reduce a page to its headings and the word "Text"
 * and compare whole lists of pages, so a page too many shows as well. The later ones measure the
 * preview itself: room left at the foot, lines of the running head, the frame of a divided text
 * box. The last two lay out one book in two ways and expect the same pages.
 */
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { expect, test } from '../support/studio';

const text = '<p>Der Nebel kam in jenem Herbst früher als sonst über die Marsch.</p>';
const pageBreak = '<div data-manual-page-break="1"></div>';
const blankPage = '<div data-intentional-blank="1"></div>';
const emptyLine = '<p><br></p>';

/** What stands on each page: its headings, "Text" or nothing. */
async function readPages(page: Page): Promise<string[]> {
  await page.evaluate(() => window.showTintenkatePagePreview!());
  const pages = await page.locator('#pagePreviewStack .preview-page-editor').evaluateAll(boxes =>
    boxes.map(box => {
      // A heading gives its own words, another block "Text" if it has letters, and the set drops
      // repeats. A page with the heading Eins, two paragraphs and an empty line thus becomes "Eins
      // · Text"; a page of empty lines becomes an empty string and still counts as a page.
      const words = [...box.children].map(block => (/^H\d$/.test(block.tagName) ? block.textContent : block.textContent?.trim() && 'Text'));
      return [...new Set(words.filter(Boolean))].join(' · ');
    }),
  );
  // Tests go on in the writing view. The laid-out pages stay in the document, so they can still be
  // looked into afterwards.
  await page.evaluate(() => window.showTintenkateWritingView!());
  return pages;
}

test('empty lines that only lead up to a new page make none, between two breaks of the author they do', async ({ studio }) => {
  // Maps the HTML of a book to the pages expected from it. In the first book the empty lines after
  // the break vanish before the heading, which makes two pages; in the third an empty line between
  // two breaks is a page of its own, which makes three. A text box counts as content even when it
  // is empty.
  const books = {
    [`<h1>Eins</h1>${text}${pageBreak}${emptyLine}${emptyLine}<h1>Zwei</h1>${text}`]: ['Eins · Text', 'Zwei · Text'],
    [`<h1>Eins</h1>${text}${blankPage}${emptyLine}<h1>Zwei</h1>${text}`]: ['Eins · Text', '', 'Zwei · Text'],
    [`<h1>Eins</h1>${text}${pageBreak}${emptyLine}${pageBreak}${emptyLine}${text}`]: ['Eins · Text', '', 'Text'],
    [`<h1>Eins</h1>${text}${emptyLine.repeat(60)}<h1></h1><h1>Zwei</h1>${text}`]: ['Eins · Text', 'Zwei · Text'],
    [`<h1>Eins</h1>${text}${pageBreak}<p data-tk-textbox="1"><br></p><h1>Zwei</h1>${text}`]: ['Eins · Text', '', 'Zwei · Text'],
    [`${emptyLine}${pageBreak}<h1></h1>${text}`]: ['', 'Text'],
    [`<h1>Eins</h1>${text}${pageBreak}${pageBreak}${emptyLine}<h1>Zwei</h1>${text}`]: ['Eins · Text', '', 'Zwei · Text'],
    // Whoever goes on to the next page with the Enter key leaves what stands above.
    [`<h1>Eins</h1>${text}<h4>Ende</h4>${emptyLine.repeat(30)}${text}`]: ['Eins · Text · Ende', 'Text'],
  };
  for (const [index, [html, expected]] of Object.entries(books).entries()) {
    await openWork(studio, `buch${index}`, html);
    // The estimate is asked for before the preview is laid out, and may be off by less than two
    // pages.
    const estimate = await studio.evaluate(() => window.bookPageCount!());
    expect(await readPages(studio), html).toEqual(expected);
    expect(Math.abs(estimate - expected.length), html).toBeLessThan(2);
  }
});

test('a chapter’s name stays below its number, and after each change the pages are those that a new layout makes', async ({ studio }) => {
  const chapter = (number: string, name: string) => `<h1>${number}</h1><h1>${name}</h1>${text}`;
  await openWork(studio, 'buch', `${chapter('1945', 'Ankunft')}${chapter('1946', 'Abfahrt')}${emptyLine.repeat(70)}${text}`);
  // The seventy empty lines and the text after them may take further pages, which do not matter
  // yet, so just the first two are compared.
  expect((await readPages(studio)).slice(0, 2)).toEqual(['1945 · Ankunft · Text', '1946 · Abfahrt · Text']);
  const chapters = studio.getByLabel('Zum Kapitelanfang springen').locator('option');
  await expect(chapters).toHaveText(['Kapitel wählen …', '1: 1945 Ankunft', '2: 1946 Abfahrt']);

  // Each entry holds the HTML, the index of the block before which it goes, and all pages expected
  // then. The second change builds on the result of the first, so their order matters. Index 3 is
  // the heading 1946: Heimkehr comes after the text of Ankunft and becomes the second chapter
  // below 1945.
  const changes: [string, number, string[]][] = [
    // Now the empty lines lead up to a chapter.
    ['<h1>Die Flut</h1>', -1, ['1945 · Ankunft · Text', '1946 · Abfahrt · Text', 'Die Flut · Text']],
    // With a second chapter below each of them, the years are parts.
    ['<h1>Heimkehr</h1>', 3, ['1945', 'Ankunft · Text', 'Heimkehr', '1946', 'Abfahrt · Text', 'Die Flut · Text']],
  ];
  for (const [html, place, expected] of changes) {
    await studio.evaluate(
      ([html, place]) => {
        const editor = window.EditorBridge!.getEditor()!;
        const { doc, tr } = editor.state;
        // The position before a block is the sum of the sizes of the blocks above it. With -1 the
        // slice leaves out the last block, so the new heading comes right before the closing text.
        // A heading of four letters counts six, its letters and its two ends.
        const before = doc.children.slice(0, place).reduce((size, block) => size + block.nodeSize, 0);
        editor.view.dispatch(tr.insert(before, editor._parseHtml(html).content));
      },
      [html, place] as const,
    );
    expect(await readPages(studio)).toEqual(expected);
  }
});

test('an imported title page is one page without a number, also when lines are added; other lines draw no chapter onto theirs', async ({
  studio,
}) => {
  const chapters = `<h1>Ankunft</h1>${text}<h1>Abfahrt</h1>${text}`;
  const title = '<h1 data-tk-title-line="1">Deich</h1><h2 data-tk-title-line="1">1447–1867</h2>';
  await openWork(studio, 'buch', `<p>Almut Reiß</p>${title}<p>Kiel</p>${chapters}`);
  // The new line is typed into the middle of the title page, between the author and the title, and
  // carries no mark of a title line in the test's HTML.
  await studio.locator('#pagesStack p', { hasText: 'Almut' }).click();
  await studio.keyboard.press('End');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('aus Husum');
  // The author, the typed line and Kiel all read as "Text", and repeats are dropped; that is why
  // the title page shows it once, in front.
  expect(await readPages(studio)).toEqual(['Text · Deich · 1447–1867', 'Ankunft · Text', 'Abfahrt · Text']);
  await expect(studio.locator('#pagePreviewStack [data-title-page]')).toHaveCount(1);
  const places = studio.getByLabel('Zum Kapitelanfang springen').locator('option');
  await expect(places).toHaveText(['Kapitel wählen …', '1: Deich 1447–1867', '2: Ankunft', '3: Abfahrt']);

  // These lines are marked to stay with what follows, and what follows is a chapter. The chapter
  // has to begin its own page nevertheless.
  await openWork(studio, 'kept', `<p data-tk-keep-next="1">Nebel</p><p data-tk-keep-next="1">Lena Voss</p>${chapters}`);
  expect(await readPages(studio)).toEqual(['Text', 'Ankunft · Text', 'Abfahrt · Text']);
});

test('a paragraph stays on the page on which its lines have room, also when they are smaller than the book’s type', async ({ studio }) => {
  const paragraph = (sentences: number) =>
    `<p><span style="font-size: 9pt">${'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. '.repeat(sentences)}</span></p>`;
  // Five lengths, sixteen times over, make 80 paragraphs, so that page edges meet them at
  // different lines.
  await openWork(studio, 'buch', [8, 10, 12, 9, 11].map(paragraph).join('').repeat(16));
  // Only at some heights of the page its edge falls between the letters of a last line and the lower edge of that line.
  for (const top of [20, 20.25, 20.5, 20.75, 21]) {
    const free = await studio.evaluate(async top => {
      window.applyPageMargins!({ top });
      await window.showTintenkatePagePreview!();
      // The last page is left out, as it may end anywhere. The book has to fill several pages: of
      // an empty list Math.max would answer -Infinity, and the test would pass without measuring.
      const boxes = [...document.querySelectorAll('#pagePreviewStack .preview-page-editor')].slice(0, -1);
      // The widest gap between the last block of a page and the page's lower edge. A paragraph
      // sent on although some of its lines still had room would leave a large one.
      return Math.max(...boxes.map(box => box.getBoundingClientRect().bottom - box.lastElementChild!.getBoundingClientRect().bottom));
    }, top);
    expect(free).toBeLessThan(60);
  }
});

test('a long title as running head takes a second line only where the margin has room for it', async ({ studio }) => {
  await openWork(studio, 'buch', `<h1>${'Wie der Nebel über die Marsch kam und nicht mehr ging '.repeat(2)}</h1>${text.repeat(90)}`);
  const overlap = (top: number, pageNumPosition: 'top-center' | 'bottom-center') =>
    studio.evaluate(
      async ([top, pageNumPosition]) => {
        const heads = window.TintenkateHeaderFooterLayout!;
        heads.save({ ...heads.load(), headerEnabled: true, headerText: '{kapitel}', pageNumPosition });
        window.applyPageMargins!({ top });
        await window.showTintenkatePagePreview!();
        // The second page is measured, not the one on which the chapter's title itself stands; the
        // ninety paragraphs make sure that there is one.
        const page = document.querySelectorAll('#pagePreviewStack > .preview-paper')[1]!;
        const head = page.querySelector('.book-header')!;
        const { height, bottom } = head.getBoundingClientRect();
        // A line of the head counts as 14 pixels, so a height of 28 gives two. The head may reach
        // at most 2 pixels into the box of the text below.
        return { lines: Math.round(height / 14), isFree: bottom <= page.firstElementChild!.getBoundingClientRect().top + 2 };
      },
      [top, pageNumPosition] as const,
    );
  // A top margin of 18 holds two lines wherever the page number stands. One line is left at 12
  // with the number at the foot, and already at 16 with the number at the top.
  expect(await overlap(18, 'bottom-center')).toEqual({ lines: 2, isFree: true });
  expect(await overlap(12, 'bottom-center')).toEqual({ lines: 1, isFree: true });
  expect(await overlap(18, 'top-center')).toEqual({ lines: 2, isFree: true });
  expect(await overlap(16, 'top-center')).toEqual({ lines: 1, isFree: true });
});

test('a page that begins with the last line of a text box has its frame and ends with a whole line, too', async ({ studio }) => {
  const letter = '<p class="editor-textbox" data-tk-textbox="1">Liebe Ilse,<br>komm bald.<br>Marit</p>';
  await openWork(
    studio,
    'buch',
    `<h1>Brief</h1>${'<p>Sie schrieb.</p>'.repeat(19)}${letter}<p>${'Der Nebel kam früher als sonst. '.repeat(120)}</p>`,
  );
  const page = await studio.evaluate(async () => {
    // With this rule on, a single last line would not be left alone at the top of a page, and the
    // case tested here could not arise.
    window.TintenkateBookset!.update({ avoidWidowsOrphans: false });
    await window.showTintenkatePagePreview!();
    const box = document.querySelectorAll('#pagePreviewStack .preview-page-editor')[1]!;
    const frame = getComputedStyle(box.firstElementChild!).borderTopStyle;
    // The frame is read from the part on the second page, which needs a top border of its own. The
    // difference of the two heights is what overhangs the page; 0 means that no line is cut.
    return { first: box.firstElementChild!.textContent, frame, cutOff: box.scrollHeight - box.clientHeight };
  });
  expect(page).toEqual({ first: 'Marit', frame: 'solid', cutOff: 0 });
});

test('a book in a font and sizes of its own has the same pages as a whole and by chapters', async ({ studio }) => {
  const words = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. '.repeat(9);
  const set = (size: number, text: string) => `<span style="font-size: ${size}pt">${text}</span>`;
  // Three sizes meet in one paragraph: 13 and 10 points, and the book's own size for the words
  // that have just the font.
  const paragraph = `<p><span style="font-family: Dancing Script">${set(13, 'Im Herbst.')} ${set(10, words)}${words}</span></p>`;
  await openWork(studio, 'buch', `<h2>Eins</h2>${paragraph.repeat(30)}<h2>Zwei</h2>${paragraph.repeat(8)}`);
  const readTexts = () =>
    studio.evaluate(async () => {
      await window.showTintenkatePagePreview!();
      const texts = [...document.querySelectorAll('#pagePreviewStack .preview-page-editor')].map(({ textContent }) => textContent);
      window.showTintenkateWritingView!();
      return texts;
    });
  // The pages are read first with the whole book in the editor, then in chapter mode. Comparing
  // their full texts shows even one word that has moved across a page's edge.
  const whole = await readTexts();
  expect(await studio.evaluate(() => window.TintenkateChapterMode!.enter())).toBe(true);
  expect(await readTexts()).toEqual(whole);
});

test('a book in several sizes has the same pages on a slow computer', async ({ studio }) => {
  const words = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. '.repeat(6);
  // The sizes run from 8 to 16 points and begin again at the tenth paragraph, so lines of many
  // heights meet the page edges.
  const paragraphs = Array.from({ length: 60 }, (_, index) => `<p><span style="font-size: ${8 + (index % 9)}pt">${words}</span></p>`);
  await openWork(studio, 'buch', `<h2>Eins</h2>${paragraphs.join('')}`);
  /** The more time has passed at each look at the clock, the sooner finished pages are put where they belong, and the text below is measured anew. */
  const pagesWith = (milliseconds: number) =>
    studio.evaluate(async step => {
      const now = performance.now;
      let time = performance.now();
      // The clock goes on by a fixed step at each look, whatever time has really passed. With 300
      // a few looks seem to take seconds, with 0 time stands still.
      performance.now = () => (time += step);
      // Both runs lay out the same unchanged book. Without a new key the second could be given the
      // pages of the first, and the comparison would prove nothing.
      window.lastPreviewCacheKey = '';
      await window.showTintenkatePagePreview!();
      // Put back within the same call, as the next run would otherwise take the replaced clock for
      // the real one.
      performance.now = now;
      const letters = [...document.querySelectorAll('#pagePreviewStack .preview-page-editor')].map(
        ({ textContent }) => textContent!.length,
      );
      window.showTintenkateWritingView!();
      return letters;
    }, milliseconds);
  expect(await pagesWith(300)).toEqual(await pagesWith(0));
});
