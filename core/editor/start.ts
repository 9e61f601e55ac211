import type { Starts } from '../../lib/starts';
import { installBridge } from './bridge';
import { installInitialSwitch } from './initial-switch';
import { installKit } from './kit';
import { installManualInitial } from './manual-initial';

export const starts: Starts = {
  'editor toolkit': installKit,
  'editor bridge': installBridge,
  'chapter initials': installInitialSwitch,
  'manual initial': installManualInitial,
};
