import { duration, inventBook, type Measure } from '../../../lib/measure';
import { findDuplicateRuns } from './duplicates';

/** The invented book repeats its paragraphs all the time, so every anchor has its full number of candidates. */
export async function measureDoctor(): Promise<Measure[]> {
  const search = async (characters: number) => {
    const blocks = window.ManuscriptCore!.modelFromHtml(inventBook(characters));
    const times: number[] = [];
    for (let round = 0; round < 7; round++) times.push(await duration(() => findDuplicateRuns(blocks)));
    return Math.min(...times);
  };
  const novel = await search(1_000_000);
  return [
    { name: 'Speicher-Doktor: viermal so viel Text durchsuchen', value: (await search(4_000_000)) / novel, limit: 5.5, unit: '×' },
    { name: 'Fenster steht: Dubletten in einem Buch suchen', value: novel, limit: 50, unit: 'ms' },
  ];
}
