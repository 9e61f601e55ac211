/*
 * Maps names to the functions that install comments, versions, test readers and the checks of the
 * text. The table only refers to them; building it calls none.
 */
import type { Starts } from '../lib/starts';
import { installComments } from './comments/install';
import { installLektorDesk } from './desk/install';
import { installQualityCore } from './quality/install';
import { installTestReaders } from './test-readers/install';
import { installVersions } from './versions/install';

export const starts: Starts = {
  'quality core': installQualityCore,
  'lektor desk': installLektorDesk,
  comments: installComments,
  'saved versions': installVersions,
  'test readers': installTestReaders,
};
