import { getWorkTitleAndAuthor } from '../frame/published';
import type { Starts } from '../lib/starts';
import { installDropGuard } from './drop-guard';
import { installLayoutControls } from './layout-controls';
import { installMenuActions } from './menu-actions';
import { installMenuBar } from './menu-bar';
import { installQuickNavigator } from './quick-navigator';
import { installRibbonGuard } from './ribbon-guard';
import { installStatisticsDialog } from './statistics-dialog';
import { installThemes } from './themes';
import { installTypewriter } from './typewriter';
import { installWordStatistics } from './word-statistics';
import { installWritingFocus } from './writing-focus';
import { installWritingTime } from './writing-time';

export const starts: Starts = {
  'word statistics': installWordStatistics,
  'writing statistics': installStatisticsDialog,
  'quick navigator': installQuickNavigator,
  'drop guard': installDropGuard,
  'ribbon guard': installRibbonGuard,
  'writing time': installWritingTime,
  'menu bar': () => {
    window.getProjectTitle = () => getWorkTitleAndAuthor().title;
    installMenuBar();
    installWritingFocus();
  },
  'menu actions': installMenuActions,
  'view comforts': () => {
    installThemes();
    installTypewriter();
  },
  'layout controls': installLayoutControls,
};
