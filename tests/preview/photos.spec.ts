/*
 * Checks how pictures share pages with titles, captions and text. Books are put together from
 * drawn pictures of chosen proportions and one repeated sentence, written straight into the editor
 * and laid out in the preview. Some tests read each page as a short row of signs; others measure
 * rectangles, first in the writing view and then in the preview, as both have to show the same
 * arrangement.
 */
import type { Page } from '@playwright/test';
import { expect, test } from '../support/studio';

const photo = (width: number, height: number, look = '') => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="#bcd"/></svg>`;
  // The drawing is encoded because its quotation marks would end the src attribute, and the # of
  // its colour would begin a fragment of the address.
  return `<img src="data:image/svg+xml,${encodeURIComponent(svg)}" ${look}>`;
};
const left = (percent: number) => photo(400, 300, `data-image-layout="left" style="width: ${percent}%"`);
const text = (sentences: number) => `<p>${'Im Sommer fuhren wir alle zusammen an die See. '.repeat(sentences)}</p>`;

async function write(page: Page, html: string) {
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  await page.evaluate(html => window.EditorBridge!.setContent(html), html);
}

/** The first letters of each block, and ▣ for a picture. */
async function printedPages(page: Page) {
  await page.evaluate(() => window.showTintenkatePagePreview!());
  return page
    .locator('#pagePreviewStack .preview-page-editor')
    .evaluateAll(boxes =>
      boxes.map(box => [...box.children].map(block => (block.tagName === 'IMG' ? '▣' : block.textContent!.slice(0, 9))).join(' ')),
    );
}

test('a photo that fills a page makes room for its caption, and a row of photos moves on with its own', async ({ studio }) => {
  const caption = (words: string) => `<p style="text-align: center"><em>${words}</em></p>`;
  const upright = photo(1000, 1600);
  const row = left(28) + left(28) + photo(400, 700, 'data-image-layout="left" style="width: 28%"');
  await write(studio, `<h2>Album</h2>${text(20)}${upright}${caption('Ernst')}${text(57)}${row}${caption('Alle drei')}${text(9)}`);
  const pages = await printedPages(studio);
  // The caption has to follow its picture at the very top of a page. The row in the next check may
  // have text above it, so that pattern is not tied to the beginning.
  expect(pages.find(page => page.includes('Ernst'))).toMatch(/^▣ Ernst/);
  expect(pages.find(page => page.includes('Alle drei'))).toMatch(/▣ ▣ ▣ Alle drei/);
  // One upright photo and three in the row: none may be lost or printed twice when they move on.
  expect(pages.join(' ').match(/▣/g)).toHaveLength(4);
});

test('an upright picture leaves no title alone on its page, but one that fills a page without text keeps its own', async ({ studio }) => {
  const [upright, whole] = [photo(1200, 1600), photo(1000, 2000)];
  const row = photo(500, 1600, 'data-image-layout="left" style="width: 45%"').repeat(2);
  const comic = `<h2>Comic</h2>${whole}${whole}`;
  await write(
    studio,
    `${comic}<h2>Igel</h2>${upright}${text(2)}<h2>Maus</h2>${whole}${text(30)}<h2>Bär</h2>${row}<h2>Wal</h2>${whole}<p></p>`,
  );
  // The tall picture takes a page of its own below Comic and Wal, where no text follows it, so
  // those titles stand alone. Below Maus text does follow, and there the same picture shares the
  // page with its title.
  expect(await printedPages(studio)).toEqual(['Comic', '▣', '▣', 'Igel ▣ Im Sommer', 'Maus ▣', 'Im Sommer', 'Bär ▣ ▣', 'Wal', '▣']);
  await studio.evaluate(() => {
    window.showTintenkateWritingView!();
    const { state, view } = window.EditorBridge!.getEditor()!;
    // One position before the end of the document lies inside the empty last paragraph, so the
    // words come below the last picture.
    view.dispatch(state.tr.insertText('Er singt.', state.doc.content.size - 1));
  });
  expect((await printedPages(studio)).slice(-1), 'with text below it is one more picture').toEqual(['Wal ▣ Er singt.']);
});

test('the date of a diary begins the page of its entry, also below a photo that fills one', async ({ studio }) => {
  const entry = (day: number) => `<p>${day}. Juni 2021</p>${text(9)}`;
  await write(studio, `<h2>Juni</h2>${entry(1)}${entry(2)}${entry(3)}${photo(1000, 1600)}${entry(4)}`);
  expect((await printedPages(studio)).slice(-2)).toEqual(['▣', '4. Juni 2 Im Sommer']);
});

test('a picture below a title becomes no smaller for a subheading that goes on with its text', async ({ studio }) => {
  const upright = photo(1200, 1600);
  await write(studio, `<h2>Kuchen</h2>${upright}<h4>Zutaten</h4>${text(30)}<h2>Brot</h2>${upright}${text(30)}`);
  expect(await printedPages(studio)).toEqual(['Kuchen ▣', 'Zutaten Im Sommer', 'Brot ▣', 'Im Sommer']);
  // Both pictures have the same proportions and stand below a title of the same rank. They differ
  // in what follows, a subheading or plain text, and that may not change their height.
  const [cake, bread] = await studio.locator('#pagePreviewStack img').evaluateAll(photos => photos.map(({ clientHeight }) => clientHeight));
  expect(cake).toBe(bread);
});

test('text stands beside its own photo, below a row that leaves it no room, and lists are narrow only beside a photo', async ({
  studio,
}) => {
  const item = `<li>${text(2)}</li>`;
  const names = `${left(30)}<p>Ernst</p>${left(30)}<p>Martha</p><p><br></p>`;
  await write(studio, `${names}${text(9)}${left(45)}${left(45)}<p>Karl</p>${text(9)}${left(30)}<ol>${item.repeat(6)}</ol>${text(1)}`);
  const measure = (sheet: string) =>
    studio.locator(sheet).evaluate(sheet => {
      const box = (block: Element) => block.getBoundingClientRect();
      const lineOf = (word: string) => {
        const text = [...sheet.querySelectorAll('p')].find(({ textContent }) => textContent === word)!;
        const range = document.createRange();
        range.selectNodeContents(text);
        // The range measures the line of text itself. The box of a paragraph runs on behind a
        // floating photo and would not show on which side the words stand.
        return range.getBoundingClientRect();
      };
      // The third picture is skipped: it is the left one of the row of two, and Karl's name is
      // compared with the right one.
      const [ernst, martha, , karl, last] = [...sheet.querySelectorAll('img')].map(box);
      const items = [...sheet.querySelectorAll('li p')].map(box);
      return {
        isBelow: martha!.top >= ernst!.bottom && martha!.left === ernst!.left,
        isBeside: Math.abs(lineOf('Martha').top - martha!.top) < 12 && lineOf('Martha').left > martha!.right,
        isBelowRow: lineOf('Karl').top >= karl!.bottom,
        startsBeside: items[0]!.left > last!.right,
        growsBy: items.at(-1)!.width / items[0]!.width,
      };
    });
  const right = { isBelow: true, isBeside: true, isBelowRow: true, startsBeside: true };
  for (const sheet of ['.ProseMirror', '#pagePreviewStack']) {
    const found = await measure(sheet);
    expect(found).toMatchObject(right);
    expect(found.growsBy).toBeGreaterThan(1.3);
    // The first round measures the writing view; opening the preview at its end makes the second
    // round measure the printed pages.
    await studio.evaluate(() => window.showTintenkatePagePreview!());
  }
});

test('photos that change sides leave no strip of single letters between them', async ({ studio }) => {
  // Just the first "left" is replaced, which is the one in the layout attribute, so the second
  // photo goes to the other side.
  await write(studio, `${text(9)}${left(45)}<p>Ernst</p>${left(45).replace('left', 'right')}<p>Martha und Karl</p>${text(9)}`);
  for (const sheet of ['.ProseMirror', '#pagePreviewStack']) {
    // The list reads top, bottom, top, bottom. Taken out are the lower edge of the first photo and
    // the upper edge of the second, which may not begin before the first has ended.
    const [, end, start] = await studio.locator(`${sheet} img`).evaluateAll(photos => {
      return photos.map(photo => photo.getBoundingClientRect()).flatMap(({ top, bottom }) => [top, bottom]);
    });
    expect(start).toBeGreaterThanOrEqual(end!);
    await studio.evaluate(() => window.showTintenkatePagePreview!());
  }
});
