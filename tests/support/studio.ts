import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { type BrowserContext, test as base, expect, type Page } from '@playwright/test';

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

/** Serves the built program at the address that the desktop window uses, without opening a port. */
export async function serveProgram(context: BrowserContext) {
  await context.route('http://localhost/**', async route => {
    const name = decodeURIComponent(new URL(route.request().url()).pathname);
    const file = path.join(program, name === '/' ? 'index.html' : name);
    try {
      await route.fulfill({ body: await readFile(file), contentType: types[path.extname(file)] ?? 'application/octet-stream' });
    } catch {
      await route.fulfill({ status: 404, body: 'Nicht gefunden' });
    }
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

/** A test with the studio open on an empty profile. An error that nobody caught fails it. */
export const test = base.extend<{ studio: Page }>({
  studio: async ({ context, page }, use) => {
    const errors: string[] = [];
    page.on('pageerror', error => errors.push(String(error.stack ?? error)));
    await serveProgram(context);
    await openStudio(page);
    await use(page);
    expect(errors).toEqual([]);
  },
});

export { expect };
