import type { Starts } from '../../lib/starts';
import { installCloseHandshake } from './prepare-close';

export const starts: Starts = { 'close handshake': installCloseHandshake };
