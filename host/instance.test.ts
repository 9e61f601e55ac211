import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { claimInstance } from './instance';

const base = mkdtempSync(path.join(tmpdir(), 'einmal-'));
afterEach(() => rmSync(base, { recursive: true, force: true }));

test('of several starts after a crash exactly one works, and the others bring its window forward', async () => {
  const folder = path.join(base, 'ein sehr langer Ordnername, wie ihn eine Schreibende wählt, die gern erzählt'.repeat(2));
  mkdirSync(folder, { recursive: true });
  // A killed process leaves its socket behind.
  const crash = `require('net').createServer().listen('fenster.sock', () => process.kill(process.pid, 'SIGKILL'))`;
  expect(() => execFileSync(process.execPath, ['-e', crash], { cwd: folder })).toThrow();
  expect(existsSync(path.join(folder, 'fenster.sock'))).toBe(true);

  let shown = 0;
  const claims = await Promise.all(Array.from({ length: 8 }, () => claimInstance(folder, () => shown++)));
  expect(claims.filter(Boolean)).toHaveLength(1);
  await vi.waitFor(() => expect(shown).toBeGreaterThanOrEqual(7), 4000);
});
