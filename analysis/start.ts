import type { Starts } from '../lib/starts';
import { installLiveAnalysis } from './marking/live-analysis';
import { installProofMenus } from './popover/proof-menus';
import { installDictionary } from './words/dictionary';

export const starts: Starts = {
  'live analysis': installLiveAnalysis,
  dictionary: installDictionary,
  'proof drop-downs': installProofMenus,
};
