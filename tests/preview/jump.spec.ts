/*
 * Checks the way back from a printed page to the manuscript: a double click on a word in the
 * preview has to put the editor's caret before that same word. The generated book numbers its
 * words, so a word read from a page names one place in the text. A round clicks a word, compares
 * the caret with it and returns to the page before the next click. The last two tests cover a
 * manuscript changed after its layout and links inside the preview.
 */
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { expect, letTimePass, test } from '../support/studio';

/** Every word is there once, and long enough to be divided. Lists, quotations and poems run over several pages. */
function book(chapters: number): string {
  // The count runs on through all chapters of one call. A chapter takes 1 + 110 + 81 + 90 + 41 =
  // 323 words, so the second heading is Gesellschaft-324.
  let count = 0;
  const several = (times: number, make: () => string) => Array.from({ length: times }, make).join('');
  const words = (times: number) => several(times, () => `Gesellschaft-${++count} `).trim();
  const chapter = () =>
    `<h2>${words(1)}</h2><p>${words(90)} <em>${words(20)}</em></p>` +
    `<ol>${several(9, () => `<li><p>${words(7)}</p><p></p><ul><li><p>${words(2)}</p></li></ul></li>`)}</ol><div class="scene-divider">§</div>` +
    `<blockquote>${several(3, () => `<p>${words(30)}</p>`)}</blockquote><p>${several(40, () => `${words(1)}<br>`)}${words(1)}</p>`;
  return several(chapters, chapter);
}

async function openPages(page: Page) {
  await page.evaluate(() => {
    window.EditorBridge!.getElement()!.style.textAlign = 'justify';
    document.getElementById('toggleHyphenBtn')!.click();
    window.TintenkateBookMatter!.save({ titlePageEnabled: true });
    return window.showTintenkatePagePreview!();
  });
}

/** Double-clicks at the start of the first or last whole word of a page, and answers that word. */
async function clickWord(page: Page, number: number, which: 0 | -1): Promise<string> {
  await page.evaluate(number => window.TintenkatePageNavigation!.goToPage(number), number);
  // A page that was far from view takes clicks once it has been drawn.
  await expect(page.locator(`[data-preview-page="${number}"] > .preview-page-editor`)).toBeVisible();
  await letTimePass(page, 0);
  const { word, x, y } = await page.evaluate(
    ([number, which]) => {
      const texts = document.createTreeWalker(document.querySelector(`[data-preview-page="${number}"]`)!, NodeFilter.SHOW_TEXT);
      const found: [Text, RegExpExecArray][] = [];
      while (texts.nextNode()) {
        const text = texts.currentNode as Text;
        // The pattern needs the capital G and a digit in one text node, so a word that the page's
        // edge divides between two nodes is passed over.
        for (const match of text.data.matchAll(/G\S+-\d+/g)) found.push([text, match]);
      }
      const [text, match] = found.at(which)!;
      // The range holds one letter, not the word: a word broken over two lines would give a
      // rectangle around both, whose middle may miss the letters.
      const range = new Range();
      range.setStart(text, match.index);
      range.setEnd(text, match.index + 1);
      const { left, top, height } = range.getBoundingClientRect();
      // Soft hyphens from the hyphenation match \S and would come along; with them the word could
      // not equal the plain text at the caret.
      return { word: match[0].replaceAll('\u00ad', ''), x: left + 2, y: top + height / 2 };
    },
    [number, which] as const,
  );
  await page.mouse.dblclick(x, y);
  return word;
}

async function expectCaretBefore(page: Page, word: string) {
  await expect(page.locator('#tk2ReturnToPrintPage')).toBeEnabled();
  await expect(page.locator('#tk2ReturnToPrintPage')).toBeVisible();
  const caret = await page.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    const { parent, parentOffset, pos } = state.selection.$from;
    const { top } = view.coordsAtPos(pos);
    // The last argument makes a line break count as a space. Without it the last word of a verse
    // would run together with the first of the next.
    const next = parent.textBetween(parentOffset, parent.content.size, '', ' ').split(' ')[0];
    return { next, isInView: top > 130 && top < innerHeight - 20, hasFocus: view.hasFocus() };
  });
  expect(caret).toEqual({ next: word, isInView: true, hasFocus: true });
}

async function returnTo(page: Page, number: number) {
  await page.click('#tk2ReturnToPrintPage');
  await page.waitForFunction(() => !window.TintenkatePageEditJump!.getState().busy);
  await expect(page.locator(`[data-preview-page="${number}"]`)).toBeInViewport();
}

async function tryPages(page: Page, numbers: number[]) {
  for (const number of numbers) {
    // Odd pages are tried at their first whole word, even ones at their last, so both ends of
    // pages are covered. The click has finished before the caret is read.
    await expectCaretBefore(page, await clickWord(page, number, number % 2 ? 0 : -1));
    await returnTo(page, number);
  }
}

test('a double click on a page puts the caret before the same word, in split paragraphs, lists and poems', async ({ studio }) => {
  await openWork(studio, 'kurz', book(2));
  await openPages(studio);
  await tryPages(studio, [3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);

  await studio.evaluate(() => window.TintenkatePageNavigation!.goToPage(1));
  await studio.getByRole('button', { name: 'Im Schreibblatt bearbeiten' }).click();
  // Gesellschaft-1 is the heading, so the caret is expected at the beginning of the first
  // paragraph.
  await expectCaretBefore(studio, 'Gesellschaft-2');
});

test('in chapter mode the jump finds the word in its section, or in the whole book', async ({ studio }) => {
  await openWork(studio, 'lang', book(20));
  await openPages(studio);
  const word = await clickWord(studio, 100, 0);
  await studio.getByRole('button', { name: 'Im Kapitelmodus bleiben' }).click();
  await expectCaretBefore(studio, word);
  await returnTo(studio, 100);
  // No button is pressed in these rounds: once the question has been answered, further jumps have
  // to do without it.
  await tryPages(studio, [101, 102, 103, 104, 105, 106]);
  expect(await studio.evaluate(() => window.TintenkateChapterMode!.isActive())).toBe(true);

  await openWork(studio, 'noch-eins', book(20));
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  const other = await clickWord(studio, 103, -1);
  await studio.getByRole('button', { name: 'Trotzdem Gesamtbuch öffnen' }).click();
  await expectCaretBefore(studio, other);
});

test('a page that no longer matches the manuscript is refused, not guessed at', async ({ studio }) => {
  await openWork(studio, 'kurz', book(1));
  await openPages(studio);
  await studio.evaluate(() => {
    const { view, state } = window.EditorBridge!.getEditor()!;
    // The heading takes 14 letters and its two ends, positions 0 to 16, so 20 lies three letters
    // into Gesellschaft-2. The word clicked on page 3 is itself unchanged; the jump is refused all
    // the same.
    view.dispatch(state.tr.insertText('Neu ', 20));
  });
  await clickWord(studio, 3, -1);
  await expect(studio.locator('#universalAlertModal')).toContainText('Diese Druckseite passt nicht mehr zum aktuellen Manuskript.');
  await expect(studio.locator('#pagePreviewView')).toBeVisible();
});

test('a link in a book leads out of the studio only into a tab of its own', async ({ studio, context }) => {
  await openWork(studio, 'verlinkt', '<h1>Eins</h1><p><a href="kapitel2.html">weiter</a> <a href="https://fremd.example/">Web</a></p>');
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  const links = studio.locator('#pagePreviewStack a');
  const address = studio.url();
  await links.first().click();
  // The wait for the new tab starts together with the click, as the event could otherwise pass
  // before anyone listens.
  const [tab] = await Promise.all([context.waitForEvent('page'), links.last().click()]);
  await tab.close();
  expect([studio.url(), await studio.locator('#pagePreviewStack').isVisible()]).toEqual([address, true]);
});
