// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { ManuscriptModel } from '../../core/model/published';
import { nativeAlert } from '../../lib/ui/native-box';
import { takeSafetyVersion, takeVersion } from './take';

vi.mock('../../lib/ui/native-box', () => ({ nativeAlert: vi.fn() }));
vi.mock('./present', () => ({ readBook: () => Promise.reject(new RangeError('Invalid string length')) }));

test('a book whose photos are too much for a version says so, and is never taken for a saved one', async () => {
  const model = { workId: 'a', blocks: [] } as unknown as ManuscriptModel;
  Object.assign(window, { ManuscriptCore: { syncFromEditor: () => model } });
  expect([await takeVersion('Vor dem Lektorat'), await takeSafetyVersion(model)]).toEqual([null, false]);
  expect(nativeAlert).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Speichern unter…'));
});
