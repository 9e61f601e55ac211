/** The process of a server that the studio has started, also when the studio that started it has crashed since. */
import { spawn, spawnSync } from 'node:child_process';
import { closeSync, mkdirSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import type { Machine } from './machine';
import { runProgram } from './programs';

/** Why a server has ended at once, by the last thing that it wrote. */
const causes: [sign: RegExp, sentence: string][] = [
  [/address already in use|Only one usage of each socket/i, 'Ein anderes Programm belegt seinen Port.'],
  [
    /permission denied|access is denied/i,
    'Er darf in seinen Ordner „.ollama“ nicht schreiben. Vermutlich gehört der einem anderen Benutzer. Ändere seine Rechte, oder lösche ihn und lade die Modelle neu.',
  ],
  [
    /no such file or directory|not a directory|cannot find the path|device not configured|read-only file system/i,
    'Sein Ordner für Modelle ist nicht erreichbar. Schließe das Laufwerk an, auf dem er liegt.',
  ],
  [/no space left|not enough space/i, 'Auf der Festplatte ist kein Platz mehr.'],
];

export class OwnServer {
  #pid = 0;
  readonly #log: string;
  readonly #note: string;
  readonly #cloud: string;

  constructor(
    private readonly machine: Machine,
    private readonly folder: string,
  ) {
    const file = (name: string) => path.join(folder, name);
    [this.#log, this.#note, this.#cloud] = [file('ollama.log'), file('ollama.pid'), file('ollama-cloud')];
  }

  get lives(): boolean {
    if (!this.#pid) return false;
    try {
      process.kill(this.#pid, 0);
    } catch {
      this.#pid = 0;
    }
    return this.#pid > 0;
  }

  /** Takes over the server that an earlier studio has left when it crashed. */
  async adopt() {
    const pid = Number(await readFile(this.#note, 'utf8').catch(() => ''));
    if (this.lives || !Number.isSafeInteger(pid) || pid <= 1) return;
    // Another process may have got its number since.
    if (/ollama/i.test(await this.#commandOf(pid)) && !this.lives) this.#pid = pid;
  }

  async #commandOf(pid: number): Promise<string> {
    const { platform, env } = this.machine;
    if (platform === 'linux') return readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '');
    const [program, ...args] =
      platform === 'win32' ? ['tasklist', '/FI', `PID eq ${pid}`, '/NH'] : ['ps', '-p', String(pid), '-o', 'command='];
    return runProgram(program!, args, env).ended.then(
      ({ output }) => output,
      () => '',
    );
  }

  start(binary: string, env: NodeJS.ProcessEnv) {
    mkdirSync(this.folder, { recursive: true });
    // A file outlives the studio; with a pipe the server would end at its first word after a crash.
    const log = openSync(this.#log, 'w', 0o600);
    const isOffline = !this.machine.exists(this.#cloud);
    // What was loaded yesterday stays, and without an account the server needs to ask nobody when it starts.
    const manners = { OLLAMA_NOPRUNE: '1', ...(isOffline ? { OLLAMA_NO_CLOUD: '1' } : {}) };
    try {
      const child = spawn(binary, ['serve'], { env: { ...env, ...manners }, stdio: ['ignore', 'ignore', log], windowsHide: true });
      child.on('error', error => console.warn('[Ollama] Server-Prozessfehler:', error));
      child.once('exit', () => {
        if (this.#pid === child.pid) this.#pid = 0;
      });
      if (!child.pid) return;
      this.#pid = child.pid;
      writeFileSync(this.#note, String(child.pid));
    } finally {
      closeSync(log);
    }
  }

  /** Asks it to end, without waiting; with `force` it has no choice. */
  end(force = false) {
    if (!this.lives) return;
    const pid = this.#pid;
    // On Windows the model runs in a further process, which only this reaches.
    if (this.machine.platform === 'win32')
      spawnSync('taskkill', ['/PID', String(pid), '/F', '/T'], { env: this.machine.env, windowsHide: true });
    try {
      process.kill(pid, force ? 'SIGKILL' : 'SIGTERM');
    } catch {} // it has just ended
    rmSync(this.#note, { force: true });
  }

  /** A sentence for the author; empty when it has said nothing that helps. */
  whyEnded(): string {
    let said = '';
    try {
      said = readFileSync(this.#log, 'utf8').slice(-4000);
    } catch {}
    console.warn('[Ollama] Der Server hat sich beendet:', said.trim().split('\n').at(-1));
    return causes.find(([sign]) => sign.test(said))?.[1] ?? '';
  }

  /** Lets the server speak to Ollama's own service, for an author who signs in there. True when it has to start anew for that. */
  allowCloud(): boolean {
    if (this.machine.exists(this.#cloud)) return false;
    mkdirSync(this.folder, { recursive: true });
    writeFileSync(this.#cloud, '');
    return this.lives;
  }
}
