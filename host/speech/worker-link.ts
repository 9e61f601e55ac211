import { fork } from 'node:child_process';
import type { Failed } from '../published';

/** A message of a worker: news for the author, or the one answer to a request. */
export type WorkerReply<Result, Progress> = { type: 'progress'; payload: Progress } | ({ id: number } & WorkerAnswer<Result>);
export type WorkerAnswer<Result> = ({ ok: true } & Result) | Failed;

interface WorkerEvents {
  message(message: unknown): void;
  /** With a sentence for the author. May be called more than once. */
  ended(reason: string): void;
}

/** Starts a worker and gives the way to send it a message. */
export type StartWorker = (events: WorkerEvents) => (message: object) => void;

/**
 * Asks a worker, which is started when there is none. When it ends, every request that waits is rejected, and the next one starts
 * a new worker.
 */
export function linkWorker<Request extends object, Result, Progress>(start: StartWorker, progress: (payload: Progress) => void) {
  const pending = new Map<number, { resolve(answer: WorkerAnswer<Result>): void; reject(error: Error): void }>();
  let current: ReturnType<StartWorker> | null = null;
  let count = 0;

  function startOne() {
    const send = start({
      message(message) {
        const reply = message as WorkerReply<Result, Progress>;
        if (!('id' in reply)) return progress(reply.payload);
        pending.get(reply.id)?.resolve(reply);
        pending.delete(reply.id);
      },
      ended(reason) {
        if (current !== send) return;
        current = null;
        for (const { reject } of pending.values()) reject(new Error(reason));
        pending.clear();
      },
    });
    return send;
  }

  return (request: Request) =>
    new Promise<WorkerAnswer<Result>>((resolve, reject) => {
      const id = ++count;
      current ??= startOne();
      current({ ...request, id });
      pending.set(id, { resolve, reject });
    });
}

/** Where its lines are logged, and how an author calls it. */
export interface SpeechProcess {
  tag: string;
  name: string;
}

/** A worker in a process of its own, which ends with the host: a thread that computes would bring the host down with it. */
export function speechProcess(script: string, runtimeDir: string, { tag, name }: SpeechProcess): StartWorker {
  return ({ message, ended }) => {
    const child = fork(script, [runtimeDir], { stdio: ['ignore', 'pipe', 'pipe', 'ipc'], serialization: 'advanced', execArgv: [] });
    const end = () => child.kill('SIGKILL');
    process.once('exit', end);
    let errorTail = '';
    child.stdout?.setEncoding('utf8').on('data', (text: string) => console.log(tag, text.trim()));
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      errorTail = (errorTail + text).slice(-1500);
      console.error(tag, text.trim());
    });
    const gone = (code: number | null, signal: string | null) => {
      process.off('exit', end);
      console.log(tag, 'Prozess beendet, Code:', code, 'Signal:', signal);
      const details = errorTail.trim().slice(-400);
      const how = `Code ${code}${signal ? `, Signal ${signal}` : ''}`;
      ended(`Der ${name}-Prozess wurde unerwartet beendet (${how}).${details && ` Details: ${details}`}`);
    };
    child.on('message', message);
    // Unlike "exit", "close" comes after the last words on standard error.
    child.once('close', gone);
    child.on('error', error => {
      console.error(tag, 'Prozessfehler:', error);
      end();
      gone(-1, error.message);
    });
    return request => void child.send(request);
  };
}
