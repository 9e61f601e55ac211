/*
 * The test types into a short book, a long one and a single chapter of it, and restarts straight
 * after each last key, without calling save. The words have to be there again, with no question
 * about recovery.
 */
import { openWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

test('a window that closes right after the last word loses none of it and asks nothing, however long the book', async ({ studio }) => {
  const chapter = (title: string) => `<h2>${title}</h2>${'<p>Der Wind kam vom Meer und brachte Regen.</p>'.repeat(900)}`;
  const sheet = studio.locator('#pagesStack .page-editor');
  const typeAndReload = async (words: string) => {
    await typeAtEnd(studio, words);
    await openStudio(studio);
    await expect(sheet).toContainText(words);
    await expect(studio.locator('#tintenkateRecoveryDecision')).toHaveCount(0);
  };
  await typeAndReload(' Kurzes Buch.');
  await openWork(studio, 'lang', chapter('Eins') + chapter('Zwei'));
  await typeAndReload(' Langes Buch.');
  expect(await studio.evaluate(() => window.TintenkateChapterMode!.enter(1))).toBe(true);
  await typeAndReload(' Ein Kapitel davon.');
  // Though one chapter was being edited, the serialised text must contain both headings and both
  // additions, each once. Sorting makes their order in the book irrelevant.
  expect(
    await studio.evaluate(() =>
      window.serializePages!()[0]!
        .match(/Langes Buch|Ein Kapitel davon|Zwei<|Eins</g)
        ?.sort(),
    ),
  ).toEqual(['Ein Kapitel davon', 'Eins<', 'Langes Buch', 'Zwei<']);
});
