import type { Starts } from '../lib/starts';
import { installTypesettingRecords } from './records-window';

export const starts: Starts = {
  'typesetting records': installTypesettingRecords,
};
