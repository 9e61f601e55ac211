/**
 * How long the page view takes for the book on the sheet, each time as a share of what it may take: three times the window's own
 * print layout of the same text, 100 ms for the longest block, 200 ms for opening an unchanged book again. Runs in the studio's page.
 */
export async function measurePreview(): Promise<Record<string, number>> {
  const blocks: number[] = [];
  const observer = new PerformanceObserver(list => blocks.push(...list.getEntries().map(entry => entry.duration)));
  await window.saveLocal?.();
  const prints: number[] = [await printLayout()];
  window.lastPreviewCacheKey = '';
  window.showTintenkateWritingView?.({ focus: false });
  await pause();

  observer.observe({ type: 'longtask' });
  const first = await time(() => window.showTintenkatePagePreview!());
  await pause();
  observer.disconnect();
  window.showTintenkateWritingView?.({ focus: false });
  await pause();
  const again = await time(() => window.showTintenkatePagePreview!());
  prints.push(await printLayout());
  window.showTintenkateWritingView?.({ focus: false });

  const print = prints.reduce((sum, duration) => sum + duration) / prints.length;
  return {
    'page view to print layout': first / print,
    'longest block to 100 ms': Math.max(0, ...blocks) / 100,
    'opening again to 200 ms': again / 200,
  };
}

const pause = () => new Promise(resolve => setTimeout(resolve, 1000));

async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Lays the text out in columns of the page's size: the way in which the window breaks text for print. */
async function printLayout(): Promise<number> {
  const sheet = window.EditorBridge!.getElement()!;
  const { fontFamily, fontSize, lineHeight } = getComputedStyle(sheet);
  const column = document.createElement('div');
  column.className = 'page-editor';
  column.lang = 'de';
  Object.assign(column.style, { fontFamily, fontSize, lineHeight, whiteSpace: 'pre-wrap', textRendering: 'geometricPrecision' });
  Object.assign(column.style, { position: 'fixed', width: '114mm', height: '174mm', columns: '114mm', columnGap: '0', columnFill: 'auto' });
  Object.assign(column.style, { widows: '2', orphans: '2', visibility: 'hidden' });
  const html = window.EditorBridge!.getHTML();
  const duration = await time(() => {
    column.innerHTML = html;
    document.body.append(column);
    return column.scrollWidth;
  });
  column.remove();
  return duration;
}
