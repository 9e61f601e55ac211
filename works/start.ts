import type { Starts } from '../lib/starts';

export const starts: Starts = {};
