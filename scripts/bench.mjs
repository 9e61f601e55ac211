// Measures the studio against what this machine can do at best and prints a line for each figure. Exit code 1 when one is over its limit.
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { build } from './build.mjs';
import { launchOptions } from './chromium.mjs';
import { root, run, setup } from './setup.mjs';

setup();
build();
run('node_modules/vite/bin/vite.js', ['build', '--config', 'vite.bench.config.ts', '--logLevel', 'warn']);

const { chromium } = await import('@playwright/test');
const browser = await chromium.launch(launchOptions());
const only = process.argv[2];
let over = 0;
for (const name of await inStudio(page => page.evaluate(async () => Object.keys((await import('/bench.js')).measures)))) {
  if (!only || name.toLowerCase().includes(only.toLowerCase()))
    print(await inStudio(page => page.evaluate(async name => (await import('/bench.js')).measures[name](), name)));
}
if (!only || 'memory'.includes(only)) print([await inStudio(measureMemory)]);
await browser.close();
process.exitCode = over ? 1 : 0;

function print(measures) {
  for (const { name, value, limit, unit } of measures) {
    const figure = number => number.toLocaleString('de-DE', { maximumFractionDigits: unit === 'ms' ? 0 : 2 });
    if (value > limit) over++;
    console.log(`${value > limit ? '✗' : '✓'} ${name.padEnd(58)} ${figure(value).padStart(7)} ${unit} (höchstens ${figure(limit)})`);
  }
}

/** A fresh studio on an empty profile, served from the program folder without a port. */
async function inStudio(work) {
  const context = await browser.newContext({ viewport: { width: 1600, height: 1050 }, locale: 'de-DE' });
  const types = { '.html': 'text/html; charset=utf-8', '.js': 'text/javascript', '.mjs': 'text/javascript', '.css': 'text/css' };
  await context.route('http://localhost/**', async route => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname);
    const file = name === '/bench.js' ? '.cache/bench/bench.js' : path.join('dist', name === '/' ? 'index.html' : name);
    const body = await readFile(path.join(root, file)).catch(() => null);
    await route.fulfill(body ? { body, contentType: types[path.extname(file)] ?? 'application/octet-stream' } : { status: 404 });
  });
  // Without a chosen path the roadmap's question would lie over everything that is measured.
  await context.addInitScript(() => localStorage.setItem('tintenkate.workflowPath', 'new'));
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await page.exposeFunction('memoryInUse', async () => {
    await session.send('HeapProfiler.collectGarbage');
    const { usedSize, backingStorageSize } = await session.send('Runtime.getHeapUsage');
    return usedSize + backingStorageSize;
  });
  await page.goto('http://localhost/');
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  try {
    return await work(page);
  } finally {
    await context.close();
  }
}

/** Starts with the largest of ten stored books, then opens all ten in turn, the largest last: what stays must not have grown. */
async function measureMemory(page) {
  await page.evaluate(async () => {
    const { inventBook } = await import('/bench.js');
    const library = JSON.parse(localStorage.getItem('tintenkate.works') ?? '[]');
    for (let book = 1; book <= 10; book++) {
      const work = {
        id: `messung${book}`,
        title: `Buch ${book}`,
        genre: 'Roman',
        goal: 80000,
        pageSize: 'a5',
        orientation: 'portrait',
        createdAt: book,
        updatedAt: book,
      };
      library.push(work);
      await window.dbSet(`work_data_${work.id}`, { ...work, pages: [inventBook(book * 100_000)] });
    }
    localStorage.setItem('tintenkate.works', JSON.stringify(library));
  });
  const session = await page.context().newCDPSession(page);
  const heap = async () => {
    for (let round = 0; round < 3; round++) await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Runtime.getHeapUsage')).usedSize;
  };
  const open = async book => {
    const opened = await page.evaluate(book => window.openWorkById(`messung${book}`), book);
    if (!opened) throw new Error(`Buch ${book} ließ sich nicht öffnen.`);
    await page.waitForTimeout(1000);
  };
  for (let book = 1; book <= 10; book++) await open(book);
  await page.reload();
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  // The first openings also load the code that opens books; only what comes after them tells of the books.
  for (const book of [1, 2, 10, 1, 2, 10]) await open(book);
  const alone = await heap();
  for (let book = 1; book <= 10; book++) await open(book);
  return { name: 'Speicher nach zehn Büchern gegen das größte allein', value: (await heap()) / alone, limit: 1.1, unit: '×' };
}
