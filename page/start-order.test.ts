import { readFileSync } from 'node:fs';
import { globSync } from 'tinyglobby';
import { expect, test, vi } from 'vitest';
import { startAll, startOrder } from './start-order';

test('one module that fails keeps no other from starting', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const started: string[] = [];
  startAll(['a', 'absent', 'b', 'c'], {
    c: () => started.push('c'),
    b: async () => Promise.reject(new Error('später')),
    a: () => {
      throw new Error('gleich');
    },
  });
  await new Promise(resolve => setTimeout(resolve));
  expect(started).toEqual(['c']);
  expect(error).toHaveBeenCalledTimes(2);
  error.mockRestore();
});

test('every start that a room offers stands once in the order, or it would never run', () => {
  const offered = globSync(['*/start.ts', 'core/*/start.ts', 'host/page-start.ts'], {
    cwd: new URL('..', import.meta.url).pathname,
  }).flatMap(file =>
    [...readFileSync(new URL(`../${file}`, import.meta.url), 'utf8').matchAll(/^ {2}'?([^':\n]+)'?: /gm)].map(match => match[1]),
  );
  expect(new Set(startOrder).size).toBe(startOrder.length);
  expect(offered.filter(name => !(startOrder as readonly string[]).includes(name!))).toEqual([]);
  expect(new Set(offered).size).toBe(offered.length);
});
