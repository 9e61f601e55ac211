import { inventBook, type Measure, duration as time } from '../lib/measure';
import { loadHyphenation } from './pages/hyphens';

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
  const ragged = await compare(book);
  const again = await best(() => time(() => window.showTintenkatePagePreview!()));
  const firstSix = await best(timeFirstSixPages);
  const newHead = await countBuildsForNewHead();

  window.EditorBridge!.getElement()!.style.textAlign = 'justify';
  document.getElementById('toggleHyphenBtn')!.click();
  const justified = await compare(await withSoftHyphens(book));
  return [
    { name: 'Seitenbau gegen die Druckausgabe des Browsers', value: ragged.open / ragged.print, limit: 1.5, unit: '×' },
    { name: 'Dasselbe im Blocksatz mit Silbentrennung', value: justified.open / justified.print, limit: 2, unit: '×' },
    { name: 'Erste sechs Seiten der Vogelperspektive gegen den Seitenbau', value: firstSix / ragged.open, limit: 0.1, unit: '×' },
    { name: 'Neusatz nach einer geänderten Kopfzeile', value: newHead, limit: 0, unit: '×' },
    { name: 'Fenster steht beim Seitenbau', value: ragged.longestTask, limit: 100, unit: 'ms' },
    { name: 'Unveränderte Seiten wieder öffnen', value: again, limit: 200, unit: 'ms' },
  ];
}

/** The shortest of three rounds, each begun at the sheet. */
async function best(round: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  while (times.length < 3) {
    times.push(await round());
    await backToSheet();
  }
  return Math.min(...times);
}

/** The window's print layout of this text and the page view of the open book, in turns. */
async function compare(html: string) {
  const tasks: number[] = [];
  const observer = new PerformanceObserver(list => tasks.push(...list.getEntries().map(entry => entry.duration)));
  const print: number[] = [];
  const open = await best(async () => {
    print.push(await time(() => printLayout(html)));
    await pause();
    window.lastPreviewCacheKey = '';
    observer.observe({ type: 'longtask' });
    const taken = await time(() => window.showTintenkatePagePreview!());
    await pause();
    observer.disconnect();
    return taken;
  });
  return { open, print: Math.min(...print), longestTask: Math.max(0, ...tasks) };
}

/** Until the frame in which six pages have their size. */
async function timeFirstSixPages(): Promise<number> {
  window.lastPreviewCacheKey = '';
  const start = performance.now();
  const opened = window.openTintenkateBirdEye!();
  await new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (document.querySelectorAll('.be-paper-wrap[style]').length < 6) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(document.body, { subtree: true, attributeFilter: ['style'] });
  });
  const taken = performance.now() - start;
  await opened;
  window.closeBirdEyeV3!();
  return taken;
}

async function countBuildsForNewHead(): Promise<number> {
  await window.showTintenkatePagePreview!();
  const before = window.TintenkateVorschauLeistung!().fullBuilds;
  const heads = window.TintenkateHeaderFooterLayout!;
  heads.save({ ...heads.load(), headerEnabled: true, headerText: '{kapitel}' });
  await window.TintenkateBookLayout!.refresh();
  await backToSheet();
  return window.TintenkateVorschauLeistung!().fullBuilds - before;
}

/** The window can't divide German words by itself on every machine, so it is given the places for free. */
async function withSoftHyphens(html: string): Promise<string> {
  const box = document.createElement('div');
  box.innerHTML = html;
  const hyphenate = await loadHyphenation();
  for (const block of box.children) hyphenate(block as HTMLElement);
  return box.innerHTML;
}

const pause = () => new Promise(resolve => setTimeout(resolve, 500));

async function backToSheet() {
  window.showTintenkateWritingView!({ focus: false });
  await pause();
}

/** Columns of a page's size: the way in which the window breaks text for print. */
function printLayout(html: string) {
  const { fontFamily, fontSize, lineHeight, textAlign } = getComputedStyle(window.EditorBridge!.getElement()!);
  const columns = document.createElement('div');
  columns.className = 'page-editor';
  columns.lang = 'de';
  Object.assign(columns.style, {
    fontFamily,
    fontSize,
    lineHeight,
    textAlign,
    ...{ whiteSpace: 'pre-wrap', textRendering: 'geometricPrecision', widows: '2', orphans: '2' },
    ...{ position: 'fixed', width: '114mm', height: '174mm', columns: '114mm', columnGap: '0', columnFill: 'auto', visibility: 'hidden' },
  });
  columns.innerHTML = html;
  document.body.append(columns);
  const width = columns.scrollWidth;
  columns.remove();
  return width;
}
