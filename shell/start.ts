import type { Starts } from '../lib/starts';
import { installWritingTime } from './writing-time';

export const starts: Starts = {
  'writing time': installWritingTime,
};
