import { answerJob } from '../lib/async/worker-job';
import { type ArchiveJob, isTooLarge, openNow, packNow } from './archive-now';

answerJob(async (job: ArchiveJob): Promise<{ result: unknown; transfer: Transferable[] }> => {
  if ('open' in job) {
    if (isTooLarge(job.open)) return { result: null, transfer: [] };
    const result = openNow(job.open);
    return { result, transfer: [...new Set(Object.values(result).map(entry => entry.buffer))] };
  }
  const result = packNow(job.pack);
  return { result, transfer: [result.buffer] };
});
