import type { Starts } from '../lib/starts';
import { installLektorDesk } from './desk/install';
import { installQualityCore } from './quality/install';

export const starts: Starts = {
  'quality core': installQualityCore,
  'lektor desk': installLektorDesk,
};
