import { duration, inventBook, longestBlock, type Measure, openBook, pause } from '../../lib/measure';
import { byId } from '../../lib/ui/dom';

const save = () => window.createNewSnapshot!('Messung');
const close = () => byId('closeVersionsModalBtn')!.click();

async function compare() {
  await window.openVersionsModal!();
  while (!byId('diffContentBox')!.querySelector('div')) await pause(2);
  await new Promise(requestAnimationFrame);
  close();
}

async function fastest(work: () => Promise<unknown>): Promise<number> {
  const rounds: number[] = [];
  for (let round = 0; round < 3; round++) rounds.push(await duration(work));
  return Math.min(...rounds);
}

/** Saves and compares versions of a very long novel and of one of half its length, then with fifty versions in the archive. */
export async function measureVersions(): Promise<Measure[]> {
  window.alert = () => {};
  const times: { saving: number; comparing: number }[] = [];
  let savingBlock = 0;
  for (const characters of [850_000, 1_700_000]) {
    await openBook(inventBook(characters), { id: `fassung${characters}` });
    await pause(3000);
    savingBlock = await longestBlock(save);
    const saving = await fastest(save);
    // Moves every letter of the book.
    window.EditorBridge!.insertTextAtSelection('Ganz am Anfang steht nun ein neuer Satz. ', { position: 1 });
    times.push({ saving, comparing: await fastest(compare) });
  }
  const [half, whole] = times as [(typeof times)[0], (typeof times)[0]];
  const comparingBlock = await longestBlock(compare);
  await save();
  const few = { saving: await fastest(save), opening: await fastest(compare) };
  for (let count = 8; count < 50; count++) await save();
  await pause(2000);
  return [
    { name: 'Fenster steht beim Sichern einer Fassung', value: savingBlock, limit: 50, unit: 'ms' },
    { name: 'Fenster steht beim Vergleich mit einer Fassung', value: comparingBlock, limit: 50, unit: 'ms' },
    { name: 'Fassung sichern: doppelter Text gegen einfachen', value: whole.saving / half.saving, limit: 2.3, unit: '×' },
    { name: 'Fassung vergleichen: doppelter Text gegen einfachen', value: whole.comparing / half.comparing, limit: 2.3, unit: '×' },
    { name: 'Fassung sichern: nach fünfzig gegen nach wenigen', value: (await fastest(save)) / few.saving, limit: 1.5, unit: '×' },
    { name: 'Fassungen öffnen: fünfzig gegen wenige', value: (await fastest(compare)) / few.opening, limit: 1.5, unit: '×' },
  ];
}
