import type { Starts } from '../../lib/starts';
import { installCopyNotices } from '../second-copy/in-page';
import { installCloseHandshake } from './prepare-close';

export { openSecondCopy } from '../second-copy/in-page';

export const starts: Starts = { 'second copy notices': installCopyNotices, 'close handshake': installCloseHandshake };
