import { dbDelete, dbGet, dbSet } from '../../lib/indexed-store';
import type { Starts } from '../../lib/starts';
import { createManuscriptCore } from './manuscript-core';

export const starts: Starts = {
  store: () => Object.assign(window, { dbGet, dbSet, dbDelete }),
  'manuscript model': () => {
    window.ManuscriptCore ??= createManuscriptCore();
  },
};
