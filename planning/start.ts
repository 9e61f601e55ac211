import type { Starts } from '../lib/starts';
import { publishPlans } from './services';

export const starts: Starts = {
  planning() {
    if (window.getCodex) return;
    publishPlans();
  },
};
