import type { Starts } from '../lib/starts';
import { installChapterEngine } from './chapter-engine';
import { installChapterNavigator } from './chapter-navigator';
import { installReplace } from './replace';
import { installSearch } from './search';
import { installSidePanels } from './side-panels';

export const starts: Starts = {
  'chapter navigator': () => {
    installChapterEngine();
    installChapterNavigator();
  },
  search: () => {
    installSearch();
    installReplace();
  },
  'side panels': installSidePanels,
};
