/*
 * Pairs four start names with the install functions behind them; the table holds references and
 * calls none of them itself.
 */
import type { Starts } from '../../lib/starts';
import { installBridge } from './bridge';
import { installInitialSwitch } from './initials/initial-switch';
import { installManualInitial } from './initials/manual-initial';
import { installKit } from './sheet/kit';

export const starts: Starts = {
  'editor toolkit': installKit,
  'editor bridge': installBridge,
  'chapter initials': installInitialSwitch,
  'manual initial': installManualInitial,
};
