import type { Starts } from '../lib/starts';
import { installAiRouting } from './routing/install';

export const starts: Starts = { 'ai routing': installAiRouting };
