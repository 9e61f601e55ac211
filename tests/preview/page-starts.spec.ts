import { openWork } from '../support/library';
import { expect, test } from '../support/studio';

const text = '<p>Der Nebel kam in jenem Herbst früher als sonst über die Marsch.</p>';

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
