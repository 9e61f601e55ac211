import { spawn } from 'node:child_process';

export interface Ended {
  /** Null when a signal ended the program. */
  code: number | null;
  /** What it wrote, the errors below the rest. */
  output: string;
}

export interface Running {
  ended: Promise<Ended>;
  kill(): void;
}

/** Runs a program without a shell or a console window; `heard` gets all output so far at every piece. `ended` rejects when it can't start. */
export function runProgram(program: string, args: string[], env: NodeJS.ProcessEnv, heard?: (output: string) => void): Running {
  let kill = () => {};
  const ended = new Promise<Ended>((resolve, reject) => {
    const child = spawn(program, args, { env, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    kill = () => child.kill('SIGKILL');
    const texts = ['', ''];
    child.once('error', reject);
    child.once('close', code => resolve({ code, output: texts.join('\n').trim() }));
    for (const [index, stream] of [child.stdout, child.stderr].entries()) {
      stream.setEncoding('utf8').on('data', piece => {
        texts[index] += piece;
        heard?.(texts.filter(Boolean).join('\n'));
      });
    }
  });
  return { ended, kill };
}
