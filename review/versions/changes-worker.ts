import { answerJob } from '../../lib/async/worker-job';
import { findChanges } from './changes';

answerJob(async ([before, after]: [string, string]) => {
  const result = findChanges(before, after);
  return { result, transfer: [result.buffer] };
});
