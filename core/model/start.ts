import { dbDelete, dbGet, dbSet } from '../../lib/indexed-store';
import type { Starts } from '../../lib/starts';

export const starts: Starts = {
  store: () => Object.assign(window, { dbGet, dbSet, dbDelete }),
};
