import type { Starts } from '../lib/starts';
import { installBookLayout } from './book-layout';
import { installContents } from './contents/tool';
import { installBookLayoutDialog, installFrontMatter, installLayoutDialog, installPrintProfiles } from './dialogs/install';
import { installParagraphControl } from './dialogs/paragraph-popover';
import { installLayoutRibbon } from './layout-ribbon';
import { installTypesettingRecords } from './records-window';
import { installTypesettingRules } from './rules';
import { installSheetLayout } from './sheet-layout';

export const starts: Starts = {
  'typesetting records': installTypesettingRecords,
  'typesetting rules': installTypesettingRules,
  'writing sheet layout': installSheetLayout,
  'layout ribbon': () => {
    installLayoutRibbon();
    installLayoutDialog();
  },
  'print profiles': installPrintProfiles,
  'paragraph popover': installParagraphControl,
  'book layout': () => {
    installBookLayout();
    installBookLayoutDialog();
  },
  'book matter': installFrontMatter,
  'table of contents': installContents,
};
