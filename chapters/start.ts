/*
 * Maps the name of each feature to the function that installs it; nothing is installed until a
 * caller runs an entry, so each feature can start separately.
 */
import { publish } from '../lib/publish';
import type { Starts } from '../lib/starts';
import { installChapterEngine } from './chapter-engine';
import { installChapterNavigator } from './chapter-navigator';
import { installNovelPanel } from './novel-panel';
import { installReplace } from './replace';
import { installSearch } from './search';
import { showPassage } from './show-passage';
import { installSidePanels } from './side-panels';
import { installStatusList } from './status/list';

export const starts: Starts = {
  'chapter navigator': () => {
    installChapterEngine();
    installChapterNavigator();
  },
  search: () => {
    // `showPassage` has no installer of its own, so it is published along with the search.
    publish({ showPassage });
    installSearch();
    installReplace();
  },
  'side panels': installSidePanels,
  'chapter manager': () => {
    installStatusList();
    installNovelPanel();
  },
};
