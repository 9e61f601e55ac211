import type { Starts } from '../lib/starts';
import { installDialogs } from './dialogs';
import { installFileDrops } from './file-drops';
import { installInputPipeline } from './input-pipeline';
import { installPageMargins } from './page-margins';
import { installProgressOverlays } from './progress';
import { installRibbon, setRibbonOpen } from './ribbon';
import { installWritingSheetHelpers } from './writing-sheet';

export const starts: Starts = {
  dialogs: installDialogs,
  'progress overlays': installProgressOverlays,
  'file drops': installFileDrops,
  ribbon: installRibbon,
  'page margins': installPageMargins,
  'writing sheet helpers': installWritingSheetHelpers,
  'input pipeline': installInputPipeline,
  'folded ribbon': () => setRibbonOpen(false),
};
