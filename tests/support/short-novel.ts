import type { Page } from '@playwright/test';
import { openWork } from './library';

/** Opens a book of three numbered chapters in chapter mode, with the first one in the sheet. */
export async function openShortNovel(page: Page, id = 'roman') {
  const chapters = ['Ilse stellte die Lampe ins Fenster.', 'Marit kam über den Deich.', 'Das Wasser stieg bis zur dritten Stufe.'];
  await openWork(page, id, chapters.map((text, index) => `<h2>--- Kapitel ${index + 1} ---</h2><p>${text}</p>`).join(''));
  await page.evaluate(() => window.TintenkateChapterMode!.enter(0));
}

/** Saves, and gives the texts of the blocks that the store holds for the open work then. */
export function savedBlocks(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    if (!(await window.saveLocal!())) throw new Error('Das Werk wurde nicht gespeichert.');
    const stored = await window.dbGet!(`tintenkate.manuscriptModel.${window.getActiveWorkId!()}`);
    return (stored as { blocks: { runs?: { text: string }[] }[] }).blocks.map(({ runs = [] }) => runs.map(({ text }) => text).join(''));
  });
}
