import type { Starts } from '../lib/starts';
import { installBirdsEye } from './birds-eye/install';
import { installPagePreview } from './install';
import { installPageJump } from './navigation/jump';
import { installPageNavigation } from './navigation/navigation';

export const starts: Starts = {
  'page preview': installPagePreview,
  'page navigation': installPageNavigation,
  'page jump': installPageJump,
  'bird’s-eye view': installBirdsEye,
};
