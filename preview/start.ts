import type { Starts } from '../lib/starts';
import { installPagePreview } from './install';
import { installPageNavigation } from './navigation';

export const starts: Starts = {
  'page preview': installPagePreview,
  'page navigation': installPageNavigation,
};
