import type { Starts } from '../lib/starts';
import { installLayoutControls } from './layout-controls';
import { installMenuActions } from './menu-actions';
import { installMenuBar } from './menu-bar';
import { getProjectTitle } from './project-title';
import { installThemes } from './themes';
import { installTypewriter } from './typewriter';
import { installWritingTime } from './writing-time';

export const starts: Starts = {
  'writing time': installWritingTime,
  'menu bar': () => {
    window.getProjectTitle = getProjectTitle;
    installMenuBar();
  },
  'menu actions': installMenuActions,
  'view comforts': () => {
    installThemes();
    installTypewriter();
  },
  'layout controls': installLayoutControls,
};
