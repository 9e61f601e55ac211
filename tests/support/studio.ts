import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { type BrowserContext, test as base, expect, type Page } from '@playwright/test';
import { contentPolicy } from '../../lib/node/content-policy';
import { OLLAMA_NATIVE_URL } from '../../lib/ollama';

const program = path.resolve(import.meta.dirname, '../../dist');
const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
};

/**
 * Serves the built program at the address that the desktop window uses, without opening a port. Its Content-Security-Policy forbids
 * eval, so `waitForFunction` takes a function here, never a text.
 */
export async function serveProgram(context: BrowserContext, { asksForPath = false } = {}) {
  await failOnPageErrors(context);
  if (!asksForPath) await leavePathOpen(context);
  await reachModelServer(context);
  await context.route('http://localhost/**', async route => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname);
    const file = path.join(program, name === '/' ? 'index.html' : name);
    try {
      const contentType = types[path.extname(file)] ?? 'application/octet-stream';
      await route.fulfill({ body: await readFile(file), contentType, headers: { 'Content-Security-Policy': contentPolicy } });
    } catch {
      await route.fulfill({ status: 404, body: 'Nicht gefunden' });
    }
  });
}

/** Keeps the roadmap from asking for the author's path after every start, and answers "later" where it has asked already. */
export async function leavePathOpen(context: BrowserContext) {
  const keepQuiet = () => {
    let roadmap = window.TintenkateRoadmap;
    Object.defineProperty(window, 'TintenkateRoadmap', {
      configurable: true,
      get: () => roadmap && { ...roadmap, openChooser() {} },
      set: published => (roadmap = published),
    });
    document.getElementById('wrSkipChooser')?.click();
  };
  await context.addInitScript(keepQuiet);
  for (const page of context.pages()) await page.evaluate(keepQuiet).catch(() => {});
}

const modelServers = new WeakMap<BrowserContext, { url: string } | undefined>();

/** Leads what the page sends to the local model server to a stand-in. Without one it reaches nobody, whatever runs on this machine. */
export async function reachModelServer(context: BrowserContext, standIn = modelServers.get(context)) {
  const isRouted = modelServers.has(context);
  modelServers.set(context, standIn);
  // The desktop window gives its page this permission itself.
  if (standIn) await context.grantPermissions(['local-network-access']);
  if (isRouted) return;
  await context.route(`${OLLAMA_NATIVE_URL}/**`, route => {
    const url = modelServers.get(context)?.url;
    return url ? route.continue({ url: route.request().url().replace(OLLAMA_NATIVE_URL, url) }) : route.abort('connectionrefused');
  });
}

/** Opens the studio and waits until the author can act: the book is open, or a question about it is. */
export async function openStudio(page: Page) {
  await page.goto('http://localhost/');
  await page.waitForFunction(() => {
    const phase = window.TintenkateSession?.phase;
    const isFree = phase !== 'none' && phase !== 'loading' && !window.TintenkateSession?.lockedBy;
    return document.documentElement.dataset.started === 'true' && (isFree || !!document.getElementById('tintenkateRecoveryDecision'));
  });
}

/** Resolves after every timer that the page has set for this long or less, however busy the machine is. */
export function letTimePass(page: Page, milliseconds: number): Promise<void> {
  return page.evaluate(async milliseconds => {
    // Events of the last input, `selectionchange` among them, may still be on their way.
    await new Promise(requestAnimationFrame);
    await new Promise(resolve => setTimeout(resolve, milliseconds));
  }, milliseconds);
}

/** The errors that nobody caught, of every page of the running test. */
const pageErrors: string[] = [];

const note = (error: Error) => pageErrors.push(String(error.stack ?? error));

/** Makes the running test fail when a page of this browser throws, or has thrown, an error that nobody catches. */
export async function failOnPageErrors(context: BrowserContext) {
  context.on('weberror', thrown => note(thrown.error()));
  for (const page of context.pages()) for (const error of await page.pageErrors()) note(error);
}

/** Every journey's `test`. With `studio` it has the studio open on an empty profile. An error that nobody caught fails it. */
export const test = base.extend<{ studio: Page; noPageErrors: undefined }>({
  noPageErrors: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads from this pattern which fixtures are needed
    async ({}, use) => {
      pageErrors.length = 0;
      await use(undefined);
      expect(pageErrors).toEqual([]);
    },
    { auto: true },
  ],
  studio: async ({ context, page }, use) => {
    await serveProgram(context);
    await openStudio(page);
    await use(page);
  },
});

export { expect };
