import type { Starts } from '../lib/starts';
import { installBackupCentre } from './backup-centre';
import { installChapterMenu, installChapterMode } from './chapter-mode-install';
import { installHistory } from './history';
import { installWorksLibrary } from './library-start';
import { installLoad } from './load';
import { installManualSave } from './manual-save';
import { installWritingPosition } from './position';
import { installRecoveryJournal } from './recovery';
import { installSaveQueue } from './save';
import { installSession } from './session';
export const starts: Starts = {
  session: installSession,
  'chapter mode': installChapterMode,
  'save queue': installSaveQueue,
  load: installLoad,
  'recovery journal': installRecoveryJournal,
  history: installHistory,
  'manual save': installManualSave,
  'backup centre': installBackupCentre,
  'writing position': installWritingPosition,
  'chapter menu': installChapterMenu,
  'works library': installWorksLibrary,
};
