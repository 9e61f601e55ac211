import type { Starts } from '../lib/starts';
import { installBookLinks } from './book-links';
import { installDialogs } from './dialogs';
import { installFileDrops } from './file-drops';
import { installFontAtCaret } from './fonts/at-caret';
import { installFontLibrary } from './fonts/library';
import { installInputPipeline } from './input/pipeline';
import { installStrayInputGuard } from './input/stray-input';
import { installStage1 } from './large-book/stage-1';
import { installStage2 } from './large-book/stage-2';
import { installPageMargins } from './page-setup/page-margins';
import { installRunningHeads } from './page-setup/running-heads';
import { installPlainSheetSelection } from './plain-sheet/selection';
import { installProgressOverlays } from './progress';
import { installImageEditing } from './ribbon/image-editing';
import { installImageInsertion } from './ribbon/image-insertion';
import { installInsertTools } from './ribbon/insert-tools';
import { installRibbon, setRibbonOpen } from './ribbon/ribbon';
import { installStartTools } from './ribbon/start-tools';
import { installSerialisation } from './sheet/serialisation';
import { installTextInsertion } from './sheet/text-insertion';
import { installWritingSheetHelpers } from './writing-sheet-helpers';

export const starts: Starts = {
  dialogs: () => {
    installDialogs();
    installBookLinks();
  },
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
  'input pipeline': () => {
    installStrayInputGuard();
    installInputPipeline();
  },
  serialisation: installSerialisation,
  'text insertion': installTextInsertion,
  'plain sheet selection': installPlainSheetSelection,
  'running heads': installRunningHeads,
  'start tools': installStartTools,
  'font at caret': installFontAtCaret,
  'font library': installFontLibrary,
  'large books': () => {
    installStage1();
    installStage2();
  },
  'folded ribbon': () => setRibbonOpen(false),
};
