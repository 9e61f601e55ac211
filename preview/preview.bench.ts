/**
 * Lays a book of 300,000 words out in pages, opens the unchanged book again, and lets the window lay the same text out for print. To
 * be run in the studio's page. The first number is page view against print layout, the others are times against 100 and 200 ms.
 */
export async function measurePreview(): Promise<Record<string, number>> {
  window.EditorBridge!.setContent(inventBook(300_000));
  await window.saveLocal?.();
  const blocks: number[] = [];
  const observer = new PerformanceObserver(list => blocks.push(...list.getEntries().map(entry => entry.duration)));
  const print: number[] = [];
  const open: number[] = [];
  const again: number[] = [];
  for (let round = 0; round < 3; round++) {
    print.push(await time(printLayout));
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
  return {
    'Buch in Seiten': Math.min(...open) / Math.min(...print),
    'längste Pause': Math.max(0, ...blocks) / 100,
    'Seiten wieder öffnen': Math.min(...again) / 200,
  };
}

const pause = () => new Promise(resolve => setTimeout(resolve, 500));

async function backToSheet() {
  window.showTintenkateWritingView!({ focus: false });
  await pause();
}

async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Columns of a page's size: the way in which the window breaks text for print. */
function printLayout() {
  const { fontFamily, fontSize, lineHeight } = getComputedStyle(window.EditorBridge!.getElement()!);
  const columns = document.createElement('div');
  columns.className = 'page-editor';
  columns.lang = 'de';
  Object.assign(columns.style, {
    ...{ fontFamily, fontSize, lineHeight, whiteSpace: 'pre-wrap', textRendering: 'geometricPrecision', widows: '2', orphans: '2' },
    ...{ position: 'fixed', width: '114mm', height: '174mm', columns: '114mm', columnGap: '0', columnFill: 'auto', visibility: 'hidden' },
  });
  columns.innerHTML = window.EditorBridge!.getHTML();
  document.body.append(columns);
  const width = columns.scrollWidth;
  columns.remove();
  return width;
}

function inventBook(count: number): string {
  const words = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch und legte sich auf Deiche und Gräben'.split(' ');
  let html = '';
  for (let written = 0, block = 0; written < count; block++) {
    const length = 10 + ((block * 37) % 70);
    if (block % 60 === 0) html += `<h2>Kapitel ${1 + block / 60}</h2>`;
    html += `<p>${Array.from({ length }, (_, index) => words[(block + index * (1 + (block % 7))) % words.length]).join(' ')}.</p>`;
    written += length;
  }
  return html;
}
