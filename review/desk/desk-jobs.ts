import { Job } from '../../ai/published';
import { showJob } from './result-dialog';

const jobs = new Map<string, Job>();

/** The job of one of the desk's buttons. */
export function deskJob(buttonId: string): Job {
  const job = jobs.get(buttonId) ?? new Job({ buttonId, task: 'lektor', draw: showJob });
  jobs.set(buttonId, job);
  return job;
}
