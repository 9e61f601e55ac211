import { inventBook, type Measure, openBook, pause } from '../../lib/measure';

/** How long the window's thread is busy while the book is scrolled for so many frames, with what follows between them. */
async function busyScrolling(frames: number): Promise<number> {
  scrollTo({ top: document.documentElement.scrollHeight / 2, behavior: 'instant' });
  await pause(1000);
  const { port1, port2 } = new MessageChannel();
  let last = performance.now();
  let busy = 0;
  port1.onmessage = () => {
    const gap = performance.now() - last;
    if (gap > 0.5) busy += gap;
    last += gap;
    port2.postMessage(0);
  };
  port2.postMessage(0);
  for (let frame = 0; frame < frames; frame++) {
    scrollBy({ top: 120, behavior: 'instant' });
    await new Promise(requestAnimationFrame);
  }
  port1.close();
  return busy;
}

/** Scrolling through a million characters with each stage of the large-book view against scrolling without. */
export async function measureLargeBook(): Promise<Measure[]> {
  await openBook(inventBook(1_000_000), { whole: true });
  await pause(3000);
  (document.activeElement as HTMLElement).blur();
  const best = async () => Math.min(await busyScrolling(120), await busyScrolling(120));
  const without = await best();
  if (!window.TintenkateLargeBookPilot!.setEnabled(true)) throw new Error('Stufe 1 wurde nicht aktiv.');
  const first = await best();
  window.TintenkateLargeBookStage2!.setMode('dynamic');
  const second = await best();
  if (!window.TintenkateLargeBookStage2!.getState().active) throw new Error('Stufe 2 wurde nicht aktiv.');
  return [
    { name: 'Scrollen mit Großbuchansicht, Stufe 1, gegen ohne', value: first / without, limit: 0.95, unit: '×' },
    { name: 'Scrollen mit Großbuchansicht, Stufe 2, gegen ohne', value: second / without, limit: 0.95, unit: '×' },
  ];
}
