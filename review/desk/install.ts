import { publish } from '../../lib/publish';
import { callAi } from './ai-queue';
import { closeLektorModal, installResultDialog, showDramaResult } from './result-dialog';

/** Starts the desk and the result dialog that it shares with the plot tools. */
export function installLektorDesk() {
  publish({ showDramaResult, closeDramaResult: closeLektorModal, callLektorAi: callAi });
  installResultDialog();
}
