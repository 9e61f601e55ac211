import { spawn } from 'node:child_process';

export interface Result {
  /** The exit code, or null when a signal ended the program. */
  code: number | null;
  output: string;
}

/** Runs a system program with these very arguments, no shell between; rejects when it does not exist. */
export function run(
  program: string,
  args: readonly string[],
  env: Record<string, string> = {},
  signal?: AbortSignal,
  { windowsHide = true } = {},
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'], env: { ...process.env, ...env }, windowsHide, signal });
    const chunks: Buffer[] = [];
    child.stdout.on('data', chunk => chunks.push(chunk));
    child.once('error', reject);
    child.once('close', code => resolve({ code, output: Buffer.concat(chunks).toString() }));
  });
}

/** The same for a program that shows a dialog. One that is still open when the studio ends goes with it. */
export function runDialog(program: string, args: readonly string[], env?: Record<string, string>): Promise<Result> {
  const studio = new AbortController();
  const end = () => studio.abort();
  process.once('exit', end);
  return run(program, args, env, studio.signal).finally(() => process.off('exit', end));
}

/** What opens a folder or an address. Windows' Explorer would cut an address at its first comma or equals sign. */
export function openerOf(target: string, platform: string = process.platform): [program: string, ...args: string[]] {
  if (platform === 'darwin') return ['open', target];
  if (platform !== 'win32') return ['xdg-open', target];
  return /^[a-z]{2,}:/i.test(target) ? ['rundll32.exe', 'url.dll,FileProtocolHandler', target] : ['explorer.exe', target];
}

/** Opens a folder in the file manager, or an address in the program that the system has for it. */
export async function openWithSystem(target: string): Promise<void> {
  const [program, ...args] = openerOf(target);
  const failure = new Error(`„${target}“ konnte nicht geöffnet werden.`);
  const ending = run(program, args, {}, undefined, { windowsHide: false }).then(
    ({ code }) => {
      if (code !== 0 && program !== 'explorer.exe') throw failure; // Explorer says 1 even when all went well
    },
    () => {
      throw failure;
    },
  );
  // Some openers stay until their window closes.
  await Promise.race([ending, new Promise(resolve => setTimeout(resolve, 3000).unref())]);
}
