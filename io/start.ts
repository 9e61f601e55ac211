import type { Starts } from '../lib/starts';
import { installExports } from './export/install';
import { installImport } from './import/install';
import { installPrinting } from './print/printing';

export const starts: Starts = {
  import: installImport,
  exports: installExports,
  printing: installPrinting,
};
