import type { Measure } from '../lib/measure';

export { inventBook, longestBlock, openBook } from '../lib/measure';

const files = import.meta.glob<Record<string, () => Promise<Measure[]>>>(['../**/*.bench.ts', '!../node_modules/**'], { eager: true });

/** What `npm run bench` measures, each in a fresh studio: every function `measure…` that a `.bench.ts` file exports. */
export const measures = Object.fromEntries(
  Object.values(files)
    .flatMap(Object.entries)
    .filter(([name]) => name.startsWith('measure')),
);
