import type { Starts } from '../lib/starts';
import { installDictionary } from './dictionary';
import { installLiveAnalysis } from './live-analysis';
import { installProofMenus } from './proof-menus';

export const starts: Starts = {
  'live analysis': installLiveAnalysis,
  dictionary: installDictionary,
  'proof drop-downs': installProofMenus,
};
