import type { Starts } from '../lib/starts';
import { installAiCentre } from './centre/view';
import { installAiRouting } from './routing/install';

export const starts: Starts = { 'ai routing': installAiRouting, 'ai centre': installAiCentre };
