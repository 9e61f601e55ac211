import { measureEditor } from '../core/editor/editor.bench';
import { measureModel } from '../core/model/model.bench';
import type { Measure } from '../lib/measure';
import { measurePreview } from '../preview/preview.bench';

export { inventBook } from '../lib/measure';

/** What `npm run bench` measures, each in a fresh studio. */
export const measures: Record<string, () => Promise<Measure[]>> = { measureEditor, measureModel, measurePreview };
