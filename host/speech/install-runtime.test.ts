/*
 * Tests the installation of the speech runtime with a fake npm, so nothing is downloaded.
 * `programm` plays the folder with the package files and `daten/runtime` the target, both inside a
 * temporary folder. Each call of `runtime()` stands for a new start of the program: it remembers
 * no earlier installation and has only the stamp on the disk to go by.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { speechRuntime } from './install-runtime';

let folder = '';
const at = (name: string) => path.join(folder, name);
const runtime = () => speechRuntime(at('programm'), at('daten/runtime'));

/** An npm that unpacks a package, says something and ends. It refuses to run the packages' scripts. */
function npmSays(complaint: string, code: number) {
  const script = `if (!process.argv.includes('--ignore-scripts')) process.exit(9);
    require('node:fs').mkdirSync('node_modules/paket', { recursive: true });
    console.error(${JSON.stringify(complaint)});
    process.exitCode = ${code};`;
  // The name must end in `.js`, or the installer would ignore `npm_execpath` and call the real
  // npm.
  writeFileSync(at('npm.js'), script);
}

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'laufzeit-'));
  mkdirSync(at('programm'));
  // The installer copies both files and hashes the lock file, so neither may be missing.
  for (const name of ['package.json', 'package-lock.json']) writeFileSync(at(`programm/${name}`), '{}');
  vi.stubEnv('npm_execpath', at('npm.js'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test.each([
  ['npm error code ENOTFOUND', 1, 'wird Internet benötigt'],
  ['npm error code EINTEGRITY', 1, 'beschädigt angekommen'],
  ['npm warn tar TAR_ENTRY_ERROR ENOSPC: no space left on device', 0, 'Auf dem Datenträger ist kein Platz mehr.'],
])('half a runtime never counts as one, and the second try works: %s', async (complaint, code, sentence) => {
  const { provide } = runtime();
  npmSays(complaint, code);
  await expect(provide()).rejects.toThrow(sentence);
  // Neither the target nor its `.tmp` draft is left, even in the third case, where npm ends with
  // 0.
  expect(readdirSync(at('daten'))).toEqual([]);
  npmSays('', 0);
  // The same object again: a failure clears the remembered promise, otherwise this call would get
  // the old rejection.
  await provide();
  expect(readdirSync(at('daten/runtime/node_modules'))).toEqual(['paket']);
});

test('the runtime is downloaded once, and again only when an update brings another', async () => {
  npmSays('', 0);
  const installing = vi.fn();
  const { provide } = runtime();
  // Two calls at once share one promise, so only the first one's callback is used.
  await Promise.all([provide(installing), provide(installing)]);
  await runtime().provide(installing);
  expect(installing).toHaveBeenCalledTimes(1);
  // Other contents give another hash, so the stamp no longer matches.
  writeFileSync(at('programm/package-lock.json'), '{"neu":true}');
  await runtime().provide(installing);
  expect(installing).toHaveBeenCalledTimes(2);
});
