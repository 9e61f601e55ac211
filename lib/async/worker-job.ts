import { partMissing, reasonOf } from '../text';

/** What a job in a worker answers: steps on the way, then its result or why there is none. */
export type WorkerAnswer<T> = { step: string } | { result: T } | { failed: string };

/**
 * Runs one job in a worker of its own, which ends with it. The transferred buffers are gone afterwards. Rejects when the job fails,
 * runs out of memory or can't start.
 */
export function runInWorker<T>(
  start: () => Worker,
  job: unknown,
  { transfer = [], onStep }: { transfer?: Transferable[]; onStep?: (step: string) => void } = {},
): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const worker = start();
    const end = () => worker.terminate();
    worker.onmessage = ({ data }: MessageEvent<WorkerAnswer<T>>) => {
      if ('step' in data) return onStep?.(data.step);
      end();
      if ('failed' in data) reject(new Error(data.failed));
      else resolve(data.result);
    };
    worker.onerror = event => {
      end();
      // Only a worker that was never loaded has nothing to say.
      reject(new Error(event.message || partMissing));
    };
    worker.postMessage(job, transfer);
  });
}

/** The worker's side: answers its one job. Buffers in `transfer` move without a copy. */
export function answerJob<Job, T>(work: (job: Job, step: (name: string) => void) => Promise<{ result: T; transfer?: Transferable[] }>) {
  const post = (answer: WorkerAnswer<T>, transfer: Transferable[] = []) => self.postMessage(answer, { transfer });
  self.onmessage = async ({ data }: MessageEvent<Job>) => {
    try {
      const { result, transfer } = await work(data, name => post({ step: name }));
      post({ result }, transfer);
    } catch (error) {
      post({ failed: reasonOf(error) });
    }
  };
}
