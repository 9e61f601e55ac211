import { duration, inventBook, type Measure, median } from '../../lib/measure';
import { findDuplicateRuns } from './duplicates';

/** The invented book repeats its paragraphs all the time, so every anchor has its full number of candidates. */
export async function measureDoctor(): Promise<Measure[]> {
  const [novel, shelf] = [1_000_000, 4_000_000].map(characters => window.ManuscriptCore!.modelFromHtml(inventBook(characters)));
  const search = (blocks: typeof novel) => duration(() => findDuplicateRuns(blocks!));
  const times: number[] = [];
  const growth: number[] = [];
  // Both in turn, for as long: what else the machine does then slows them alike.
  for (let round = 0; round < 9; round++) {
    const before = await search(shelf);
    const short = [await search(novel), await search(novel), await search(novel), await search(novel)];
    times.push(...short);
    growth.push((4 * before) / short.reduce((sum, time) => sum + time));
  }
  return [
    { name: 'Speicher-Doktor: viermal so viel Text durchsuchen', value: median(growth), limit: 5.5, unit: '×' },
    { name: 'Fenster steht: Dubletten in einem Buch suchen', value: median(times), limit: 50, unit: 'ms' },
  ];
}
