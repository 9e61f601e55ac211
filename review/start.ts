import { publish } from '../lib/publish';
import type { Starts } from '../lib/starts';
import { callAi } from './desk/ai-queue';
import { closeLektorModal, installResultDialog, showDramaResult } from './desk/result-dialog';
import { installQualityCore } from './quality/install';

export const starts: Starts = {
  'quality core': installQualityCore,
  'lektor desk': () => {
    publish({ showDramaResult, closeDramaResult: closeLektorModal, callLektorAi: callAi });
    installResultDialog();
  },
};
