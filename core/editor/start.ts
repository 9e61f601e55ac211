import type { Starts } from '../../lib/starts';
import { installBridge } from './bridge';
import { installKit } from './kit';

export const starts: Starts = {
  'editor toolkit': installKit,
  'editor bridge': installBridge,
};
