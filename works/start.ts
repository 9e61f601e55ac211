import type { Starts } from '../lib/starts';
import { installBackupCentre } from './backup/centre';
import { installChapterMenu, installChapterMode } from './chapter-mode/install';
import { installStorageDoctor } from './doctor/install';
import { installHistory } from './history';
import { installWorksLibrary } from './library-start';
import { installLoad } from './opening/load';
import { installWritingPosition } from './position/position';
import { installRecoveryJournal } from './recovery/recovery';
import { installManualSave } from './saving/manual-save';
import { installSaveQueue } from './saving/save';
import { installSession } from './session';

export { keepEarlyKeys } from './opening/early-keys';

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
  'storage doctor': installStorageDoctor,
};
