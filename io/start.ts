import type { Starts } from '../lib/starts';
import { installImport } from './import-start';
import { installPrinting } from './printing';

export const starts: Starts = {
  import: installImport,
  printing: installPrinting,
};
