import type { Starts } from '../lib/starts';
import { installSession } from './session';

export const starts: Starts = {
  session: installSession,
};
