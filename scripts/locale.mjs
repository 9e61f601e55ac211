import { spawnSync } from 'node:child_process';

/**
 * Gives this process and all that it starts `C.UTF-8` where the locale knows no umlauts or isn't installed, as on a bare system. Any other
 * one stays, with its language. Without UTF-8 the browser can't open its stores in a folder with an umlaut in its name, and the page
 * waits for them for ever; file dialogs refuse their own German titles.
 */
export function ensureUtf8(env = process.env) {
  if (process.platform !== 'linux') return;
  const { stdout } = spawnSync('locale', ['charmap'], { env, encoding: 'utf8' });
  if (stdout && stdout.trim() !== 'UTF-8') env.LC_ALL = 'C.UTF-8';
}
