import { expect, test } from 'vitest';
import { ensureUtf8 } from './locale.mjs';

test.runIf(process.platform === 'linux')('only a locale without umlauts gives way to one with them', () => {
  for (const [given, becomes] of [
    [{ LANG: 'C.UTF-8' }, undefined],
    [{ LANG: 'C', LC_CTYPE: 'C.UTF-8' }, undefined],
    [{}, 'C.UTF-8'],
    [{ LANG: 'C.UTF-8', LC_ALL: 'C' }, 'C.UTF-8'],
    [{ LANG: 'xx_XX.UTF-8' }, 'C.UTF-8'], // is not installed
  ] as const) {
    const env: NodeJS.ProcessEnv = { PATH: process.env.PATH, ...given };
    ensureUtf8(env);
    expect(env.LC_ALL, JSON.stringify(given)).toBe(becomes);
  }
});
