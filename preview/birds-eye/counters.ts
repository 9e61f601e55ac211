import type { BirdEyeCounters } from '../published';

/** How much work the view has had. Numbers only, no text of the book. */
export const birdEyePerf: BirdEyeCounters = {
  cacheHits: 0,
  cacheMisses: 0,
  invalidations: 0,
  cachedPages: 0,
  lastRenderMs: null,
  lastOpenMs: null,
  lastCloneMs: null,
  lastSources: 0,
};

/** Milliseconds since then, with one decimal. */
export const since = (start: number) => Math.round((performance.now() - start) * 10) / 10;
