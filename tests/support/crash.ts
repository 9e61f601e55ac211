import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { launchOptions } from '../../scripts/chromium.mjs';
import { openStudio, serveProgram } from './studio';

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
