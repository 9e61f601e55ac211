import type { Starts } from '../lib/starts';
import { installPrinting } from './printing';

export const starts: Starts = {
  printing: installPrinting,
};
