import { answerJob } from '../lib/async/worker-job';
import { type ArchiveJob, openNow, packNow } from './archive-now';

answerJob(async (job: ArchiveJob): Promise<{ result: unknown; transfer: Transferable[] }> => {
  if ('open' in job) {
    const result = openNow(job.open);
    return { result, transfer: [...new Set(Object.values(result).map(entry => entry.buffer))] };
  }
  const result = packNow(job.pack);
  return { result, transfer: [result.buffer] };
});
