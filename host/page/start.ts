/*
 * Gathers the page's start functions under readable names without calling them, and passes
 * `openSecondCopy` on to importers. Two entries differ from the plain installers: one hands
 * `writingPause` to `publish` when it is run, the other is `alertAfterReload`.
 */
import { publish } from '../../lib/publish';
import type { Starts } from '../../lib/starts';
import { alertAfterReload } from '../../lib/ui/native-box';
import { writingPause } from '../../lib/ui/writing-pause';
import { installCopyNotices } from '../second-copy/in-page';
import { installDictation } from './dictation';
import { installCloseHandshake } from './prepare-close';
import { installSetupWindow } from './setup-window';
import { installTextMenu } from './text-menu';

export { openSecondCopy } from '../second-copy/in-page';

export const starts: Starts = {
  'second copy notices': installCopyNotices,
  'writing pause': () => publish({ writingPause }),
  'close handshake': installCloseHandshake,
  'setup window': installSetupWindow,
  dictation: installDictation,
  'text menu': installTextMenu,
  'message after reload': alertAfterReload,
};
