/*
 * Runs `pack` in a worker and answers with its result.
 */
import { answerJob } from '../async/worker-job';
import { type PackJob, pack } from './pack';

answerJob(async (job: PackJob) => ({ result: await pack(job) }));
