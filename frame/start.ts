import type { Starts } from '../lib/starts';
import { installDialogs } from './dialogs';
import { installFileDrops } from './file-drops';
import { installFontAtCaret } from './font-at-caret';
import { installFontLibrary } from './font-library';
import { installImageEditing } from './image-editing';
import { installImageInsertion } from './image-insertion';
import { installInputPipeline } from './input-pipeline';
import { installInsertTools } from './insert-tools';
import { installPageMargins } from './page-margins';
import { installProgressOverlays } from './progress';
import { installRibbon, setRibbonOpen } from './ribbon';
import { installRunningHeads } from './running-heads';
import { installSerialisation } from './serialisation';
import { installStartTools } from './start-tools';
import { installTextInsertion } from './text-insertion';
import { installWritingSheetHelpers } from './writing-sheet-helpers';
import { installPlainSheetSelection } from './writing-sheet-selection';

export const starts: Starts = {
  dialogs: installDialogs,
  'progress overlays': installProgressOverlays,
  'file drops': installFileDrops,
  ribbon: installRibbon,
  'insert tools': installInsertTools,
  images: () => {
    installImageInsertion();
    installImageEditing();
  },
  'page margins': installPageMargins,
  'writing sheet helpers': installWritingSheetHelpers,
  'input pipeline': installInputPipeline,
  serialisation: installSerialisation,
  'text insertion': installTextInsertion,
  'plain sheet selection': installPlainSheetSelection,
  'running heads': installRunningHeads,
  'start tools': installStartTools,
  'font at caret': installFontAtCaret,
  'font library': installFontLibrary,
  'folded ribbon': () => setRibbonOpen(false),
};
