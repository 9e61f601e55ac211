import type { Starts } from '../lib/starts';
import { installBookLayout } from './book-layout';
import { installLayoutRibbon } from './layout-ribbon';
import { installTypesettingRecords } from './records-window';
import { installTypesettingRules } from './rules';
import { installSheetLayout } from './sheet-layout';

export const starts: Starts = {
  'typesetting records': installTypesettingRecords,
  'typesetting rules': installTypesettingRules,
  'writing sheet layout': installSheetLayout,
  'layout ribbon': installLayoutRibbon,
  'book layout': installBookLayout,
};
