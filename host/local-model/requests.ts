import { germanMessage } from '../german-errors';
import type { DesktopOllama, Failed } from '../published';
import type { StudioWindow } from '../runtime/window';
import { isOllamaRunning } from './api';
import { getVerifiedOllamaConfig } from './discovery';
import type { Machine, Report } from './machine';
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

/** The requests of `desktopOllama`, and `quit` for the host's last moment. */
export function localModel({ machine, window, dataFolder, open }: Settings): { requests: DesktopOllama; quit(): void } {
  const server = new OllamaServer(machine);

  async function push(event: string, payload?: unknown) {
    try {
      await window().push(`desktopSetup.${event}`, payload);
    } catch {} // a page that is gone misses nothing
  }

  async function install() {
    let shown = '';
    const report: Report = {
      status: msg => void push('onStatus', { msg }),
      progress(pct, status) {
        // Gigabytes come in tens of thousands of pieces; the page hears only of a change.
        if (shown !== (shown = `${pct} ${status}`)) void push('onProgress', { pct, status });
      },
    };
    const result = await outcome(checkAndSetupOllama({ machine, server, report, dataFolder, open, ask: box => window().warn(box) }));
    if (!result.ok) console.error('Ollama Setup Error:', result.error);
    await (result.ok ? push('onFinished') : push('onError', { error: result.error }));
    return result;
  }

  let installing: ReturnType<typeof install> | null = null;
  const requests: DesktopOllama = {
    status: async () => ({ installed: !!(await getVerifiedOllamaConfig(machine)).binary, running: await isOllamaRunning(machine) }),
    // A page that was loaded anew joins the run that is under way.
    install: () => (installing ??= install().finally(() => (installing = null))),
    start: () => outcome(server.start()),
    stop: () => outcome(server.stop().then(() => ({}))),
    signin: () => outcome(signIn(machine, open)),
  };
  return { requests, quit: () => server.quit() };
}
