// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { Starts } from '../lib/starts';
import { startAll, startOrder } from './start-order';

test('one module that fails or is missing keeps no other from starting', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const reportError = vi.fn();
  vi.stubGlobal('reportError', reportError);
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
  expect(error).toHaveBeenCalledTimes(3);
  expect(reportError).toHaveBeenCalledTimes(3);
  error.mockRestore();
});

test('every start that a room offers stands once in the order, and nothing else does', () => {
  const rooms = import.meta.glob<Starts>(['../*/start.ts', '../core/*/start.ts', '../host/page/start.ts'], {
    eager: true,
    import: 'starts',
  });
  const offered = Object.values(rooms).flatMap(Object.keys);
  expect(new Set(startOrder).size).toBe(startOrder.length);
  expect(offered.sort()).toEqual([...startOrder].sort());
});
