import { germanMessage } from '../german-errors';
import type { DesktopOllama, Failed } from '../published';
import type { StudioWindow } from '../runtime/window';
import { isOllamaRunning } from './api';
import { getVerifiedOllamaConfig } from './discovery';
import type { Machine, Report } from './machine';
import { forgetUnfinished } from './model-files';
import { OllamaServer } from './server';
import { checkAndSetupOllama } from './setup';
import { signIn } from './signin';

interface Settings {
  machine: Machine;
  /** Throws when the window is gone. */
  window(): Pick<StudioWindow, 'push' | 'warn'>;
  dataFolder: string;
  open(address: string): Promise<void>;
}

/** These requests answer their failure instead of rejecting. */
async function outcome<T>(work: Promise<T>): Promise<({ ok: true } & T) | Failed> {
  try {
    return { ok: true, ...(await work) };
  } catch (error) {
    const isProgram = (error as NodeJS.ErrnoException).syscall?.startsWith('spawn');
    return { ok: false, error: isProgram ? `Ein Programm ließ sich nicht starten (${(error as Error).message}).` : germanMessage(error) };
  }
}

/** What the page sends is checked here. */
type Requests = { [Name in keyof DesktopOllama]: (...args: unknown[]) => ReturnType<DesktopOllama[Name]> };

interface LocalModel {
  requests: Requests;
  /** Ends the studio's own server once the window is gone. */
  leave(): Promise<void>;
  /** The same for the host's last moment, when nothing can wait. */
  quit(): void;
}

/** The requests of `desktopOllama`, and the end of the studio's own server. */
export function localModel({ machine, window, dataFolder, open }: Settings): LocalModel {
  const server = new OllamaServer(machine, dataFolder);

  async function push(event: string, payload?: unknown) {
    try {
      await window().push(`desktopSetup.${event}`, payload);
    } catch {} // a page that is gone misses nothing
  }

  async function install(newest: boolean) {
    let shown = '';
    const report: Report = {
      status: msg => void push('onStatus', { msg }),
      progress(pct, status) {
        // Gigabytes come in tens of thousands of pieces; the page hears only of a change.
        if (shown !== (shown = `${pct} ${status}`)) void push('onProgress', { pct, status });
      },
    };
    const result = await outcome(
      checkAndSetupOllama({ machine, server, report, dataFolder, open, newest, ask: box => window().warn(box) }),
    );
    if (!result.ok) console.error('Ollama Setup Error:', result.error);
    await (result.ok ? push('onFinished') : push('onError', { error: result.error }));
    return result;
  }

  let installing: ReturnType<typeof install> | null = null;
  const requests: Requests = {
    status: async () => ({ installed: !!(await getVerifiedOllamaConfig(machine)).binary, running: await isOllamaRunning(machine) }),
    // A page that was loaded anew joins the run that is under way.
    install: options =>
      (installing ??= install((options as { newest?: unknown } | undefined)?.newest === true).finally(() => (installing = null))),
    start: () => outcome(server.start()),
    stop: () => outcome(server.stop().then(() => ({}))),
    forget: digest => outcome(forgetUnfinished(machine, digest).then(() => ({}))),
    signin: () => outcome(server.allowCloud().then(() => signIn(machine, open))),
  };
  return { requests, leave: () => server.leave(), quit: () => server.quit() };
}
