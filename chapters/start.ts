import type { Starts } from '../lib/starts';
import { installSidePanels } from './side-panels';

export const starts: Starts = {
  'side panels': installSidePanels,
};
