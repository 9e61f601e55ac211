import type { Starts } from '../lib/starts';
import { installWorksLibrary } from './library-start';
import { installLoad } from './load';
import { installRecoveryJournal } from './recovery';
import { installSaveQueue } from './save';
import { installSession } from './session';
export const starts: Starts = {
  session: installSession,
  'save queue': installSaveQueue,
  load: installLoad,
  'recovery journal': installRecoveryJournal,
  'works library': installWorksLibrary,
};
