import { duration, inventBook, longestBlock, type Measure, openBook, pause, typicalBlock } from '../lib/measure';

/** Saving a book of one million characters that stands in the sheet as a whole. */
export async function measureSaving(): Promise<Measure[]> {
  await openBook(inventBook(1_000_000), { whole: true });
  await pause(3000);
  const longest: number[] = [];
  for (let round = 0; round < 4; round++) {
    const { view } = window.EditorBridge!.getEditor()!;
    view.dispatch(view.state.tr.insertText('Neu. ', view.state.doc.content.size - 1));
    // The save alone is measured, not what follows the input.
    await pause(100);
    const save = async () => {
      if (!(await window.saveLocal!())) throw new Error('Nicht gespeichert.');
    };
    longest.push(await longestBlock(save));
  }
  // A busy machine may disturb one of them.
  return [{ name: 'Fenster steht: ganzes Buch speichern', value: longest.sort((a, b) => a - b)[2]!, limit: 50, unit: 'ms' }];
}

/** A text of nothing but short lines must not be read once for each of them. */
export async function measureLines(): Promise<Measure[]> {
  const open = (lines: number) =>
    duration(() => window.EditorBridge!.getEditor()!._parseHtml(`<p>${'Der Nebel kam<br>'.repeat(lines)}Ende</p>`));
  await open(5000);
  return [{ name: 'Viermal so viele Zeilen lesen', value: (await open(20_000)) / (await open(5000)), limit: 8, unit: '×' }];
}

/** No search through the library can be faster than the browser puts the same books into the panel. */
export async function measureLibrary(): Promise<Measure[]> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 600 });
  canvas.getContext('2d')!.fillRect(0, 0, 400, 600);
  const [first] = window.loadAllWorks!();
  const works = Array.from({ length: 200 }, (_, index) => ({
    ...first!,
    pages: undefined,
    id: `work_${index}`,
    title: `Buch ${index}`,
    coverImage: `tintenkate.workCover.work_${index}.1`,
  }));
  for (const { coverImage } of works) await window.dbSet!(coverImage, canvas.toDataURL('image/jpeg'));
  window.saveAllWorks!([first!, ...works]);
  const field = document.getElementById('worksSearchInput') as HTMLInputElement;
  const panel = document.querySelector('.right-panel')!;
  const grid = () => document.querySelector('.library-work-grid')!;
  /** The best of some rounds: other programs on this machine are no part of it. */
  const best = async (work: () => void) => {
    const times: number[] = [];
    for (let round = 0; round < 15; round++) {
      const workAndLayOut = () => {
        work();
        panel.scrollTop = panel.scrollHeight / 2;
      };
      times.push(await duration(workAndLayOut));
      await new Promise(requestAnimationFrame);
    }
    return Math.min(...times);
  };
  field.value = 'buch';
  const search = await best(() => field.dispatchEvent(new InputEvent('input', { bubbles: true })));
  const bare = await best(() => grid().replaceChildren(...grid().children));
  return [{ name: 'Suche in 200 Werken gegen das bloße Einsetzen', value: search / bare, limit: 2.5, unit: '×' }];
}

/** Going from one novel of a million characters to another, both in chapter mode. */
export async function measureLoading(): Promise<Measure[]> {
  for (const id of ['band0', 'band1']) await openBook(inventBook(1_000_000), { id });
  await pause(2000);
  const value = await typicalBlock(async round => {
    if (!(await window.openWorkById!(`band${round % 2}`))) throw new Error('Das Buch ließ sich nicht öffnen.');
    await pause(500);
  });
  return [{ name: 'Fenster steht: einen Roman laden', value, limit: 50, unit: 'ms' }];
}
