import type { Starts } from '../lib/starts';
import { installDialogs } from './dialogs';
import { installFileDrops } from './file-drops';
import { installProgressOverlays } from './progress';
import { installRibbon, setRibbonOpen } from './ribbon';

export const starts: Starts = {
  dialogs: installDialogs,
  'progress overlays': installProgressOverlays,
  'file drops': installFileDrops,
  ribbon: installRibbon,
  'folded ribbon': () => setRibbonOpen(false),
};
