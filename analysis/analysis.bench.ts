/*
 * Measures how long the analysis blocks the window and how its time grows with the length of the
 * book. Each book is opened and given three seconds to settle; then the live check and the whole
 * check, driven through its real button and dialog, are timed. The two chapter-mode books also
 * give the ratio at the end.
 */
import { duration, inventBook, longestBlock, type Measure, openBook, pause } from '../lib/measure';
import { byId } from '../lib/ui/dom';

async function checkBook() {
  byId('checkWholeBookBtn')!.click();
  // Waits for a failure as well as for results, or a failed check would keep this loop going for
  // good. A cancelled check shows headings too, but lacks `is-ok` and throws below.
  while (!document.querySelector('.check-results h3, .check-progress.is-bad')) await pause(5);
  if (!document.querySelector('.check-progress.is-ok')) throw new Error('Die Buchprüfung ist nicht zu Ende gekommen.');
  document.querySelector<HTMLElement>('.book-check .modal-actions button')!.click();
}

/**
 * The three checks run one after another, and the fastest is the one least disturbed by other
 * work.
 */
async function fastestCheck(): Promise<number> {
  return Math.min(await duration(checkBook), await duration(checkBook), await duration(checkBook));
}

/** Checks a book of two million characters in chapter mode and one of a million on one sheet, live and as a whole. */
export async function measureAnalysis(): Promise<Measure[]> {
  const measures: Measure[] = [];
  const times: number[] = [];
  for (const [id, characters, whole] of [
    ['Blatt', 1_000_000, true],
    ['kurz', 1_000_000, false],
    ['Kapitelmodus', 2_000_000, false],
  ] as const) {
    await openBook(inventBook(characters), { id, whole });
    await pause(3000);
    if (id !== 'kurz') {
      measures.push(
        { name: `Fenster steht bei der Live-Prüfung (${id})`, value: await longestBlock(window.runAllWatchers!), limit: 50, unit: 'ms' },
        { name: `Fenster steht bei der Buchprüfung (${id})`, value: await longestBlock(checkBook), limit: 50, unit: 'ms' },
      );
    }
    // Only the chapter-mode books count here: `times[0]` is one million characters, `times[1]` two
    // million. Time that grows in step with the text gives about 2, which the limit of 2.3 leaves
    // room for.
    if (!whole) times.push(await fastestCheck());
  }
  return [...measures, { name: 'Buchprüfung: doppelter Text gegen einfachen', value: times[1]! / times[0]!, limit: 2.3, unit: '×' }];
}
