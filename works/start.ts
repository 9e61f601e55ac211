import type { Starts } from '../lib/starts';
import { installChapterMenu, installChapterMode } from './chapter-mode-install';
import { installWorksLibrary } from './library-start';
import { installLoad } from './load';
import { installRecoveryJournal } from './recovery';
import { installSaveQueue } from './save';
import { installSession } from './session';
export const starts: Starts = {
  session: installSession,
  'chapter mode': installChapterMode,
  'save queue': installSaveQueue,
  load: installLoad,
  'recovery journal': installRecoveryJournal,
  'chapter menu': installChapterMenu,
  'works library': installWorksLibrary,
};
