import { expect, test } from 'vitest';
import { ChangeGuard } from './chapter-changes';

test('a double click copies a chapter once, the next chapter and a later click still count', () => {
  let now = 5000;
  const guard = new ChangeGuard({ now: () => now });
  const tries = [guard.accept('duplicate', 3), guard.accept('duplicate', 3), guard.accept('duplicate', 4), guard.accept('duplicate', 3)];
  now += 999;
  tries.push(guard.accept('duplicate', 3));
  now += 1;
  tries.push(guard.accept('duplicate', 3));
  expect(tries).toEqual([true, false, true, true, false, true]);
});
