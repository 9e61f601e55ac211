import { expect, test } from 'vitest';
import { keepCovered, partShown } from './crop';

const stage = { width: 300, height: 450 };

test('the stored part is what the stage shows, and never reaches beyond the picture', () => {
  const wide = { width: 1800, height: 900 };
  const tall = { width: 600, height: 1800 };
  const far = { x: 9999, y: 9999 };
  for (const [image, crop, part] of [
    [wide, { zoom: 1, x: 0, y: 0 }, [600, 0, 600, 900]],
    // At zoom 1 a wide picture moves only sideways, a tall one only up and down.
    [wide, { zoom: 1, ...far }, [0, 0, 600, 900]],
    [tall, { zoom: 1, ...far }, [0, 0, 600, 900]],
    [tall, { zoom: 1, x: 0, y: -100 }, [0, 650, 600, 900]],
    [wide, { zoom: 3, x: -9999, y: -9999 }, [1600, 600, 200, 300]],
  ] as const) {
    const { left, top, width, height } = partShown(keepCovered(crop, image, stage), image, stage);
    expect([left, top, width, height].map(value => Math.round(value * 1000) / 1000 + 0)).toEqual(part);
  }
});
