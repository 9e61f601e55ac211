import { expect, test } from 'vitest';
import { cornerBeside, type Placement } from './popover';

const at = (left: number, top: number) => ({ left, top, right: left + 40, bottom: top + 20 });

test.each<[string, ReturnType<typeof at>, Placement, number, number]>([
  ['stands below its button', at(100, 100), {}, 100, 126],
  ['stays inside the right edge', at(780, 100), {}, 592, 126],
  ['goes above a button at the bottom', at(100, 560), { align: 'end' }, 8, 254],
  ['covers its button rather than leave a low window', at(100, 290), {}, 100, 292],
  ['opens to the left where the right has no room', at(700, 500), { side: 'right', gap: -4 }, 504, 292],
])('a popover %s', (_, anchor, placement, left, top) => {
  expect(cornerBeside(anchor, { width: 200, height: 300 }, { width: 800, height: 600 }, placement)).toEqual({ left, top });
});
