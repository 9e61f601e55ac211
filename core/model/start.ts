/*
 * Lists named start steps: storage repair, publishing the three store calls, and the manuscript
 * core, where `??=` keeps a core that `window` already holds.
 */
import { publish } from '../../lib/publish';
import type { Starts } from '../../lib/starts';
import { dbDelete, dbGet, dbSet } from '../../lib/store/indexed-store';
import { createManuscriptCore } from './manuscript-core';
import { installStartRepair } from './storage/start-repair';

export const starts: Starts = {
  'storage repair': installStartRepair,
  store: () => publish({ dbGet, dbSet, dbDelete }),
  'manuscript model': () => {
    window.ManuscriptCore ??= createManuscriptCore();
  },
};
