import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { launchOptions } from '../../scripts/chromium.mjs';
import { expect, openStudio, serveProgram } from './studio';

/** The studio on a profile of its own, whose browser can be ended as a power cut would end it. */
export class Desk {
  readonly #profile = mkdtempSync(path.join(tmpdir(), 'tintenkate-'));
  #close: (() => Promise<void>) | null = null;

  async open(): Promise<Page> {
    const context = await chromium.launchPersistentContext(this.#profile, {
      ...launchOptions(),
      locale: 'de-DE',
      viewport: { width: 1600, height: 1050 },
    });
    this.#close = () => context.close();
    await serveProgram(context);
    const page = context.pages()[0] ?? (await context.newPage());
    await openStudio(page);
    return page;
  }

  /** Ends the browser in the middle of whatever it does. */
  async crash() {
    const id = readdirSync('/proc').find(name => /^\d+$/.test(name) && this.#isBrowser(name));
    if (!id) throw new Error('Der Browser dieses Tests läuft nicht.');
    process.kill(Number(id), 'SIGKILL');
    await this.#close?.().catch(() => {});
    this.#close = null;
  }

  #isBrowser(id: string): boolean {
    try {
      const command = readFileSync(`/proc/${id}/cmdline`, 'utf8');
      return command.includes(this.#profile) && !command.includes('--type=');
    } catch {
      return false;
    }
  }

  async clear() {
    await this.#close?.();
    rmSync(this.#profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Waits until IndexedDB, which outlives a crash, holds this text under one of the keys. */
export async function untilStored(page: Page, keys: string | string[], text: string) {
  const isStored = ([keys, text]: readonly [string[], string]) =>
    Promise.all(keys.map(key => window.dbGet!(key))).then(values => JSON.stringify(values).includes(text));
  await expect.poll(() => page.evaluate(isStored, [[keys].flat(), text] as const)).toBe(true);
}

/**
 * Writes " w0; w1; …" for fourteen seconds of the page's clock, a word every half second, and leaves the clock standing: no pause
 * follows in which something more could be saved. Answers the words that are older than ten seconds, once they are stored.
 */
export async function writeWithoutPause(page: Page): Promise<string> {
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const words = Array.from({ length: 28 }, (_, index) => ` w${index};`);
  for (const word of words) {
    await page.keyboard.type(word);
    await page.clock.runFor(500);
  }
  const old = words.slice(0, 8).join('').trim();
  const id = await page.evaluate(() => window.getActiveWorkId!());
  await untilStored(page, [`tintenkate.recovery.v2.${id}`, `tintenkate.manuscriptModel.${id}`], old);
  return old;
}
