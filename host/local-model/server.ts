/** Starts and stops the server. */
import { reasonOf } from '../../lib/text';
import { endPulls, isOllamaRunning, serverState } from './api';
import { getVerifiedOllamaConfig, type OllamaConfig } from './discovery';
import type { Machine, Report } from './machine';
import { OwnServer } from './own-server';
import { runProgram } from './programs';

const whoseServer = {
  mac: 'Ollama wurde nicht von der Tintenkate gestartet. Bitte Ollama.app auf dem Mac selbst beenden.',
  system: 'Der Server läuft weiter: Er gehört dem System oder einem anderen Benutzer.',
  restarts: 'Der Server startet von selbst neu.',
};

/** A download that ends together with its server may leave a file with which that model can never be loaded again. */
const pullsEnd = 500;

export class OllamaServer {
  readonly #own: OwnServer;
  #starting: Promise<boolean> | null = null;
  readonly #adopted: Promise<void>;

  constructor(
    private readonly machine: Machine,
    dataFolder: string,
  ) {
    this.#own = new OwnServer(machine, dataFolder);
    this.#adopted = this.#own.adopt();
  }

  /** Starts an installed server and waits until it answers. Rejects with a sentence for the author. */
  async start(): Promise<{ alreadyRunning?: true }> {
    const { binary, env } = await getVerifiedOllamaConfig(this.machine);
    if (!binary) throw new Error('Ollama ist noch nicht installiert.');
    if (await isOllamaRunning(this.machine)) return { alreadyRunning: true };
    if (await this.#bringUp(binary, env, 15)) return {};
    throw new Error(`Der Ollama-Server hat nicht rechtzeitig geantwortet. ${await this.#advice()}`);
  }

  /** The same for the set-up, which has verified the executable, tells the author and has more patience. */
  async ensureOllamaServer({ binary, env }: OllamaConfig, report: Report) {
    if (await isOllamaRunning(this.machine)) return report.status('Ollama-Server läuft bereits.');
    if (!binary) throw new Error('Keine funktionsfähige Ollama-Installation wurde gefunden.');
    report.status('Starte Ollama-Server...');
    if (await this.#bringUp(binary, env, 30)) return;
    throw new Error(`Ollama ist installiert, aber der Server konnte nicht gestartet werden. ${await this.#advice()}`);
  }

  /** Resolves only when no server answers any more. Rejects with what keeps it alive. */
  async stop() {
    const { machine } = this;
    await this.#adopted;
    const wasHeld = this.#own.lives;
    const wasThere = (await serverState(machine)) !== 'absent';
    if (wasHeld) await this.#endHeld();
    else if (machine.platform === 'darwin') throw new Error(whoseServer.mac);
    else if (machine.platform === 'win32') await runProgram('taskkill', ['/IM', 'ollama.exe', '/F', '/T'], machine.env).ended;
    else await runProgram('pkill', ['-f', 'ollama serve'], machine.env).ended;

    const isGone = async () => (await serverState(machine)) === 'absent';
    const wayOut =
      machine.platform === 'win32'
        ? 'Beende Ollama über sein Symbol in der Taskleiste.'
        : 'Einen Systemdienst beendest du im Terminal mit „sudo systemctl stop ollama“.';
    if (!(await isGone()) && !(await this.#within(5, isGone))) throw new Error(`${whoseServer.system} ${wayOut}`);
    // A service is back after three seconds, the tray program's server after one.
    if (wasThere && !wasHeld && (await this.#within(4, async () => !(await isGone()))))
      throw new Error(`${whoseServer.restarts} ${wayOut}`);
  }

  /** Asks the studio's own server to end, without waiting. One that ran before is left alone. */
  quit() {
    this.#own.end();
  }

  /** The same once its downloads have ended; for a window that is gone. */
  async leave() {
    if (!this.#own.lives) return;
    endPulls();
    await this.machine.pause(pullsEnd);
    this.#own.end();
  }

  /** Lets the author sign in to Ollama's service. */
  async allowCloud() {
    await this.#adopted;
    if (!this.#own.allowCloud()) return;
    await this.#endHeld();
    await this.start();
  }

  /** Whether something becomes true within so many looks, a second apart. A look that takes seconds itself uses them up. */
  async #within(seconds: number, isSo: () => Promise<boolean>): Promise<boolean> {
    for (let left = seconds; left > 0; left--) {
      await this.machine.pause(1000);
      const begun = performance.now();
      if (await isSo()) return true;
      left -= Math.floor((performance.now() - begun) / 1000);
    }
    return false;
  }

  /** All who want the server share one start; a process that is only slow is waited for, since a second would die on its port. */
  #bringUp(binary: string, env: NodeJS.ProcessEnv, seconds: number): Promise<boolean> {
    if (!this.#starting && !this.#own.lives) this.#serve(binary, env);
    const isDecided = async () => (await isOllamaRunning(this.machine)) || !this.#own.lives;
    const isUp = this.#within(seconds, isDecided).then(() => isOllamaRunning(this.machine));
    return (this.#starting ??= isUp.finally(() => (this.#starting = null)));
  }

  #serve(binary: string, env: NodeJS.ProcessEnv) {
    try {
      this.#own.start(binary, env);
    } catch (error) {
      throw new Error(`Ollama-Server konnte nicht gestartet werden: ${reasonOf(error)}`);
    }
  }

  async #endHeld() {
    const hasEnded = async () => !this.#own.lives;
    await this.leave();
    if (await this.#within(5, hasEnded)) return;
    this.#own.end(true);
    await this.#within(5, hasEnded);
  }

  async #advice(): Promise<string> {
    if ((await serverState(this.machine)) === 'stuck')
      return 'Ein Server, der nicht mehr antwortet, belegt seinen Port. Klicke auf „Server stoppen“ und versuche es erneut, oder starte den Rechner neu.';
    if (this.#own.lives) return 'Er braucht vielleicht nur länger: Klicke in einer Minute auf „Status prüfen“.';
    return this.#own.whyEnded() || 'Er hat sich gleich wieder beendet. Starte den Rechner neu und versuche es noch einmal.';
  }
}
