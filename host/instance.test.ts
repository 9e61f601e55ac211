import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmdirSync, rmSync, utimesSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { claimInstance } from './instance';

const hooks = vi.hoisted(() => ({ madeFolder: (_: string) => {}, lookedAt: (_: string) => {} }));
vi.mock('node:fs', async original => {
  const fs = await original<typeof import('node:fs')>();
  const mkdirSync = (folder: string, options?: object) => {
    fs.mkdirSync(folder, options);
    hooks.madeFolder(folder);
  };
  const statSync = (file: string, options?: object) => {
    const found = fs.statSync(file, options);
    hooks.lookedAt(file);
    return found;
  };
  return { ...fs, mkdirSync, statSync };
});

const base = mkdtempSync(path.join(tmpdir(), 'einmal-'));
afterEach(() => rmSync(base, { recursive: true, force: true }));

/** A killed process leaves its socket behind. */
function crashIn(folder: string) {
  mkdirSync(folder, { recursive: true });
  const crash = `require('net').createServer().listen('fenster.sock', () => process.kill(process.pid, 'SIGKILL'))`;
  expect(() => execFileSync(process.execPath, ['-e', crash], { cwd: folder })).toThrow();
  expect(existsSync(path.join(folder, 'fenster.sock'))).toBe(true);
}

test('of several starts after a crash exactly one works, and the others bring its window forward', async () => {
  const folder = path.join(base, 'ein sehr langer Ordnername, wie ihn eine Schreibende wählt, die gern erzählt'.repeat(2));
  crashIn(folder);

  let shown = 0;
  const claims = await Promise.all(Array.from({ length: 8 }, () => claimInstance(folder, () => shown++)));
  expect(claims.filter(Boolean)).toHaveLength(1);
  await vi.waitFor(() => expect(shown).toBeGreaterThanOrEqual(7), 4000);
});

test('a start does not keep the lock while it waits for a quicker one, or two others could both work in the folder', async () => {
  const [folder, socket] = [path.join(base, 'b'), path.join(base, 'b/fenster.sock')];
  crashIn(folder);
  const callers: Socket[] = [];
  const quicker = createServer(caller => callers.push(caller));
  hooks.madeFolder = made => {
    if (!made.endsWith('start.lock')) return;
    hooks.madeFolder = () => {};
    rmSync(socket);
    quicker.listen(socket);
  };

  const claim = claimInstance(folder, () => {});
  await vi.waitFor(() => expect(callers).not.toHaveLength(0));
  await vi.waitFor(() => expect(existsSync(path.join(folder, 'start.lock'))).toBe(false));
  await vi.waitFor(() => expect(callers).toHaveLength(2));
  for (const caller of callers) caller.end('ja');
  expect(await claim).toBe(false);
  quicker.close();
});

test('a start that has found the old lock of a killed one does not take away the new lock of a quicker start', async () => {
  const [folder, lock] = [path.join(base, 'c'), path.join(base, 'c/start.lock')];
  crashIn(folder);
  mkdirSync(lock);
  utimesSync(lock, 1, 1);
  const quicker = vi.fn(() => {
    hooks.lookedAt = () => {};
    rmdirSync(lock);
    mkdirSync(lock);
  });
  hooks.lookedAt = quicker;

  const claim = claimInstance(folder, () => {});
  await vi.waitFor(() => expect(quicker).toHaveBeenCalled());
  expect(existsSync(lock)).toBe(true);
  rmdirSync(lock);
  expect(await claim).toBe(true);
});
