/*
 * Pairs a name with the function that starts one part of the shell. The table itself calls none of
 * them; whoever receives `starts` makes the calls. Word statistics and writing time depend on each
 * other but not on which is installed first: `stats` looks up `window.scheduleStats` when it is
 * called, and the delayed refresh looks up `window.stats` when it fires.
 */
import type { Starts } from '../lib/starts';
import { installSecondClickGuard } from '../lib/ui/second-click';
import { openTitle } from '../works/published';
import { installQuickNavigator } from './comforts/quick-navigator';
import { installCleanPaper, installTestMode } from './comforts/test-mode';
import { installThemes } from './comforts/themes';
import { installTypewriter } from './comforts/typewriter';
import { installDropGuard } from './guards/drop-guard';
import { installRibbonGuard } from './guards/ribbon-guard';
import { installWritingFocus } from './guards/writing-focus';
import { installLayoutControls } from './layout/controls';
import { installMenuActions } from './menu/actions';
import { installMenuBar } from './menu/bar';
import { installParkedText } from './parked-text/drawer';
import { installRoadmap } from './roadmap/guide';
import { installStatisticsDialog } from './statistics/dialog';
import { installWordStatistics } from './statistics/word-statistics';
import { installWritingTime } from './statistics/writing-time';

export const starts: Starts = {
  'second click guard': installSecondClickGuard,
  'word statistics': installWordStatistics,
  'writing statistics': installStatisticsDialog,
  'quick navigator': installQuickNavigator,
  'drop guard': installDropGuard,
  'ribbon guard': installRibbonGuard,
  'writing time': installWritingTime,
  'menu bar': () => {
    // Assigned before the bar is installed, so that code run by `installMenuBar` or later already
    // finds the title function on the window.
    window.getProjectTitle = openTitle;
    installMenuBar();
    installWritingFocus();
  },
  'menu actions': installMenuActions,
  'view comforts': () => {
    installThemes();
    installTypewriter();
  },
  'parked text': installParkedText,
  'transaction test mode': installTestMode,
  'clean paper': installCleanPaper,
  roadmap: installRoadmap,
  'layout controls': installLayoutControls,
};
