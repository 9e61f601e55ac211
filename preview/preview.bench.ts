import { inventBook, type Measure, duration as time } from '../lib/measure';

/**
 * Lays a book of 300,000 words out in pages, opens the unchanged book again, and lets the window lay the same text out for print. The
 * sheet holds one chapter of it, as it does for every author of a book that long. To be run in the studio's page.
 */
export async function measurePreview(): Promise<Measure[]> {
  const book = inventBook(1_900_000);
  window.EditorBridge!.setContent(book);
  await window.saveLocal?.();
  if (!(await window.TintenkateChapterMode!.enter())) throw new Error('Der Kapitelmodus hat nicht begonnen.');
  await pause();
  const blocks: number[] = [];
  const observer = new PerformanceObserver(list => blocks.push(...list.getEntries().map(entry => entry.duration)));
  const print: number[] = [];
  const open: number[] = [];
  const again: number[] = [];
  for (let round = 0; round < 3; round++) {
    print.push(await time(() => printLayout(book)));
    await backToSheet();
    window.lastPreviewCacheKey = '';
    observer.observe({ type: 'longtask' });
    open.push(await time(() => window.showTintenkatePagePreview!()));
    await pause();
    observer.disconnect();
    await backToSheet();
    again.push(await time(() => window.showTintenkatePagePreview!()));
    await backToSheet();
  }
  return [
    { name: 'Seitenbau gegen die Druckausgabe des Browsers', value: Math.min(...open) / Math.min(...print), limit: 3, unit: '×' },
    { name: 'Fenster steht beim Seitenbau', value: Math.max(0, ...blocks), limit: 100, unit: 'ms' },
    { name: 'Unveränderte Seiten wieder öffnen', value: Math.min(...again), limit: 200, unit: 'ms' },
  ];
}

const pause = () => new Promise(resolve => setTimeout(resolve, 500));

async function backToSheet() {
  window.showTintenkateWritingView!({ focus: false });
  await pause();
}

/** Columns of a page's size: the way in which the window breaks text for print. */
function printLayout(html: string) {
  const { fontFamily, fontSize, lineHeight } = getComputedStyle(window.EditorBridge!.getElement()!);
  const columns = document.createElement('div');
  columns.className = 'page-editor';
  columns.lang = 'de';
  Object.assign(columns.style, {
    ...{ fontFamily, fontSize, lineHeight, whiteSpace: 'pre-wrap', textRendering: 'geometricPrecision', widows: '2', orphans: '2' },
    ...{ position: 'fixed', width: '114mm', height: '174mm', columns: '114mm', columnGap: '0', columnFill: 'auto', visibility: 'hidden' },
  });
  columns.innerHTML = html;
  document.body.append(columns);
  const width = columns.scrollWidth;
  columns.remove();
  return width;
}
