import type { Starts } from '../lib/starts';
import { installExports } from './exports-start';
import { installImport } from './import-start';
import { installPrinting } from './printing';

export const starts: Starts = {
  import: installImport,
  exports: installExports,
  printing: installPrinting,
};
