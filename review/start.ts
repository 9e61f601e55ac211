import type { Starts } from '../lib/starts';
import { installQualityCore } from './quality/install';

export const starts: Starts = {
  'quality core': installQualityCore,
};
