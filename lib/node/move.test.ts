import { expect, test } from 'vitest';
import { move } from './move';

const refusal = (code: string) => Object.assign(new Error(code), { code });

test.each([
  ['win32', ['EPERM', 'EBUSY', 'EACCES'], undefined],
  ['win32', ['ENOENT'], 'ENOENT'],
  ['linux', ['EACCES'], 'EACCES'],
] as const)('on %s a file that answers %j is moved, or fails with %s', async (platform, codes, failure) => {
  const left = codes.map(refusal);
  const moving = move('a', 'b', {
    platform,
    pause: async () => undefined,
    async attempt() {
      const error = left.shift();
      if (error) throw error;
    },
  });
  if (failure) await expect(moving).rejects.toThrow(failure);
  else await moving;
  // In the first case three refusals are used up and the fourth attempt succeeds.
  expect(left).toEqual([]);
});
