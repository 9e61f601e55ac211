import type { Starts } from '../lib/starts';
import { installPagePreview } from './install';

export const starts: Starts = {
  'page preview': installPagePreview,
};
