import { addWork, openWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

test('saving a book of a million characters never keeps the author waiting', async ({ studio }) => {
  const sentence = 'Der Regen fiel seit Tagen auf den alten Deich, und niemand im Dorf sprach davon, dass die Sieltore klemmten. ';
  const pages = [Array.from({ length: 2300 }, (_, index) => `<p>${index} ${sentence.repeat(4)}</p>`).join('')];
  await addWork(studio, { id: 'work_lang', title: 'Lang', pages });
  await studio.evaluate(async () => {
    localStorage.setItem('tintenkate.chapterMode.work_lang', 'off');
    await window.openWorkById!('work_lang');
  });
  await studio.waitForTimeout(3000);
  const longest: number[] = [];
  for (let round = 0; round < 4; round++) {
    const result = await studio.evaluate(async () => {
      const { view } = window.EditorBridge!.getEditor()!;
      view.dispatch(view.state.tr.insertText('Neu. ', view.state.doc.content.size - 1));
      // The save alone is measured, not what follows the input.
      await new Promise(resolve => setTimeout(resolve, 100));
      let last = performance.now();
      let longest = 0;
      const beat = new MessageChannel();
      const isSaved = window.saveLocal!();
      beat.port1.onmessage = () => {
        const now = performance.now();
        longest = Math.max(longest, now - last);
        last = now;
        beat.port2.postMessage(null);
      };
      beat.port2.postMessage(null);
      const saved = await isSaved;
      beat.port1.close();
      return { saved, longest };
    });
    expect(result.saved).toBe(true);
    longest.push(result.longest);
  }
  console.log('Längste Pause beim Speichern (ms):', longest.map(Math.round).join(', '));
  // A busy machine may disturb one of them.
  expect(longest.sort((a, b) => a - b)[2]).toBeLessThan(50);
});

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
  expect(
    await studio.evaluate(() =>
      window.serializePages!()[0]!
        .match(/Langes Buch|Ein Kapitel davon|Zwei<|Eins</g)
        ?.sort(),
    ),
  ).toEqual(['Ein Kapitel davon', 'Eins<', 'Langes Buch', 'Zwei<']);
});
