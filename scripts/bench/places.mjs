// Where the bench measures: the studio and the bare editor in a browser without a window.
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { chromium } from '@playwright/test';
import { launchOptions } from '../chromium.mjs';
import { root } from '../setup.mjs';

export const viewport = { width: 1600, height: 1050 };
export const benchFolder = path.join(root, '.cache/bench');

const types = { '.html': 'text/html; charset=utf-8', '.js': 'text/javascript', '.mjs': 'text/javascript', '.css': 'text/css' };
const closers = [];

/** Has something closed when the running measure ends, however it ends. */
export const closeLater = close => closers.push(close);

export async function closeAll() {
  while (closers.length) await closers.pop()();
}

export const median = values => values.toSorted((a, b) => a - b)[values.length >> 1];

/** In the page. Without a chosen path the roadmap's question would lie over everything that is measured. */
export const choosePath = () => localStorage.setItem('tintenkate.workflowPath', 'new');

/** An empty profile in a browser of its own, to which the program folder is served without a port. */
export async function newProfile() {
  const browser = await chromium.launch(launchOptions());
  closeLater(() => browser.close());
  const context = await browser.newContext({ viewport, locale: 'de-DE' });
  await context.route('http://localhost/**', async route => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname);
    const folder = ['/bench.js', '/bare-editor.js'].includes(name) ? benchFolder : path.join(root, 'dist');
    const file = path.join(folder, name === '/' ? 'index.html' : name);
    const body = await readFile(file).catch(() => null);
    await route.fulfill(body ? { body, contentType: types[path.extname(file)] ?? 'application/octet-stream' } : { status: 404 });
  });
  await context.addInitScript(choosePath);
  return context;
}

export const whenLive = page =>
  page.waitForFunction(() => window.TintenkateSession?.phase === 'live' && !window.TintenkateSession.lockedBy);

/** A fresh studio on an empty profile. */
export async function inStudio(work) {
  const context = await newProfile();
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await page.exposeFunction('memoryInUse', async () => {
    await session.send('HeapProfiler.collectGarbage');
    const { usedSize, backingStorageSize } = await session.send('Runtime.getHeapUsage');
    return usedSize + backingStorageSize;
  });
  await page.goto('http://localhost/');
  await whenLive(page);
  return work(page);
}

/** Opens a book of a million characters: in chapter mode as every novel, unless `whole` is set. */
export function openNovel(page, options = {}) {
  return page.evaluate(async options => {
    const { inventBook, openBook } = await import('/bench.js');
    await openBook(inventBook(1_000_000), options);
  }, options);
}

/** Gives the address of a page with the bare editor on that book or on the given text, in the type and width of this studio's sheet. */
export async function offerBareEditor(studio, text) {
  const styles = await studio.evaluate(async text => {
    await window.dbSet('messung.text', text ?? (await import('/bench.js')).inventBook(1_000_000));
    const paragraph = window.EditorBridge.getElement().querySelector('p');
    const { width, fontFamily, fontSize, lineHeight, textRendering } = getComputedStyle(paragraph);
    const rules = [...document.styleSheets].flatMap(sheet => [...sheet.cssRules]);
    const faces = rules.filter(rule => rule instanceof CSSFontFaceRule && fontFamily.includes(rule.style.fontFamily));
    const type = `width: ${width}; font: ${fontSize}/${lineHeight} ${fontFamily}; text-rendering: ${textRendering}`;
    return `${faces.map(face => face.cssText).join('')} body { ${type}; margin: auto } p { margin: 0 }`;
  }, text);
  const own = await readFile(path.join(root, 'node_modules/prosemirror-view/style/prosemirror.css'));
  const body = `<!doctype html><html lang="de" spellcheck="false"><style>${own}${styles}</style><script type="module" src="/bare-editor.js"></script>`;
  const address = 'http://localhost/bare-editor.html';
  await studio.context().route(address, route => route.fulfill({ body, contentType: types['.html'] }));
  return address;
}

/** Gives a clock that runs only while the window's thread computes: scripts, layout, painting. Other processes don't move it. */
export async function threadClock(page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
}
