import { openWork } from '../support/library';
import { expect, test } from '../support/studio';

const text = '<p>Der Nebel kam in jenem Herbst früher als sonst über die Marsch.</p>';

test('a paragraph stays on the page on which its lines have room, also when they are smaller than the book’s type', async ({ studio }) => {
  const paragraph = (sentences: number) =>
    `<p><span style="font-size: 9pt">${'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. '.repeat(sentences)}</span></p>`;
  await openWork(studio, 'buch', [8, 10, 12, 9, 11].map(paragraph).join('').repeat(16));
  // Only at some heights of the page its edge falls between the letters of a last line and the lower edge of that line.
  for (const top of [20, 20.25, 20.5, 20.75, 21]) {
    const free = await studio.evaluate(async top => {
      window.applyPageMargins!({ top });
      await window.showTintenkatePagePreview!();
      const boxes = [...document.querySelectorAll('#pagePreviewStack .preview-page-editor')].slice(0, -1);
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
        const page = document.querySelectorAll('#pagePreviewStack > .preview-paper')[1]!;
        const head = page.querySelector('.book-header')!;
        const { height, bottom } = head.getBoundingClientRect();
        return { lines: Math.round(height / 14), isFree: bottom <= page.firstElementChild!.getBoundingClientRect().top + 2 };
      },
      [top, pageNumPosition] as const,
    );
  expect(await overlap(18, 'bottom-center')).toEqual({ lines: 2, isFree: true });
  expect(await overlap(12, 'bottom-center')).toEqual({ lines: 1, isFree: true });
  expect(await overlap(18, 'top-center')).toEqual({ lines: 2, isFree: true });
  expect(await overlap(16, 'top-center')).toEqual({ lines: 1, isFree: true });
});
