import type { Starts } from '../lib/starts';
import { installViews } from './views';
import { installZen } from './zen';

export const starts: Starts = {
  views: () => {
    installViews();
    installZen();
  },
};
