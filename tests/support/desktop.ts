import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type Browser, chromium, type Page } from '@playwright/test';
import type { BuildSettings } from '../../host/build-settings';
import { chromiumPath } from '../../scripts/chromium.mjs';
import { failOnPageErrors, leavePathOpen } from './studio';

const dist = path.resolve(import.meta.dirname, '../../dist');

/** A virtual screen of its own with a window manager, and the desktop program on it with data of its own. */
export class Desktop {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'Schreibtisch ä-'));
  readonly #bin = path.join(this.folder, 'bin');
  readonly data = path.join(this.folder, 'daten/die-tintenkate');
  readonly #portFile = path.join(this.data, 'browser/DevToolsActivePort');
  readonly #children: ChildProcess[] = [];
  /** Further variables for the programs that are started from now on. */
  readonly variables: Record<string, string> = {};
  #display = '';
  #browser: Browser | null = null;

  /** Without a page of its own it shows the studio. */
  static async open(html?: string) {
    const desktop = new Desktop();
    // An X server resets when its last client leaves, and throws out a window manager that is just connecting.
    const screen = desktop.#start(
      'Xvfb',
      ['-displayfd', '3', '-screen', '0', '1920x1200x24', '-nolisten', 'tcp', '-noreset'],
      ['ignore', 'ignore', 'ignore', 'pipe'],
    );
    desktop.#display = `:${await new Promise(resolve => screen.stdio[3]!.once('data', number => resolve(String(number).trim())))}`;
    mkdirSync(path.join(desktop.folder, 'heim'), { recursive: true });
    desktop.#start('openbox', []);
    await until(() => desktop.run('wmctrl', '-m'));
    mkdirSync(desktop.#bin);
    desktop.useBrowserSwitches();
    if (html !== undefined) {
      for (const name of readdirSync(dist).filter(name => name.startsWith('host')))
        cpSync(path.join(dist, name), path.join(desktop.folder, 'programm', name));
      writeFileSync(path.join(desktop.folder, 'programm/index.html'), html);
    }
    return desktop;
  }

  /** Gives the browser further switches at its next start. */
  useBrowserSwitches(...switches: string[]) {
    // The host speaks with its browser through a pipe; the test needs a way in of its own.
    const words = [chromiumPath(), '--remote-debugging-port=0', ...switches].map(word => `'${word}'`);
    writeFileSync(path.join(this.folder, 'browser'), `#!/bin/sh\nexec ${words.join(' ')} "$@"\n`, { mode: 0o755 });
  }

  get environment() {
    return {
      ...process.env,
      PATH: `${this.#bin}:${process.env.PATH}`,
      DISPLAY: this.#display,
      WAYLAND_DISPLAY: '',
      HOME: path.join(this.folder, 'heim'),
      XDG_CONFIG_HOME: path.dirname(this.data),
      TINTENKATE_CHROMIUM: path.join(this.folder, 'browser'),
      ...this.variables,
    };
  }

  #start(program: string, args: string[], stdio: ('ignore' | 'pipe')[] = ['ignore', 'pipe', 'pipe']) {
    const child = spawn(program, args, { env: this.environment, stdio });
    this.#children.push(child);
    return child;
  }

  /** Starts the program, or an installed one's `starter`; `ended` gives its exit code. An impatient host waits a second where it would wait half a minute. */
  startProgram({ isImpatient = false, starter = '' } = {}) {
    const hurry =
      'const wait = setTimeout; globalThis.setTimeout = (run, time, ...rest) => wait(run, time === 30000 ? 1000 : time, ...rest)';
    const options = isImpatient ? ['--import', `data:text/javascript,${encodeURIComponent(hurry)}`] : [];
    const own = path.join(this.folder, 'programm');
    if (!this.windows().length) rmSync(this.#portFile, { force: true });
    const child = this.#start(process.execPath, [...options, starter || path.join(existsSync(own) ? own : dist, 'host.mjs')]);
    let output = '';
    for (const stream of [child.stdout!, child.stderr!]) stream.on('data', text => (output += text));
    return { child, output: () => output, ended: new Promise<number | null>(resolve => child.once('exit', resolve)) };
  }

  /** Runs a copy of the studio from now on, as a build with these settings. */
  buildWith(settings: Partial<BuildSettings>) {
    cpSync(dist, path.join(this.folder, 'programm'), { recursive: true, force: false });
    writeFileSync(path.join(this.folder, 'programm/build-settings.json'), JSON.stringify(settings));
  }

  /** Puts a shell script in the place of a program of the system. */
  replaceProgram(name: string, script: string) {
    writeFileSync(path.join(this.#bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }

  /** Lets the file dialog answer this path at once, or be cancelled. */
  willChoose(file: string | null) {
    this.replaceProgram('zenity', `[ "$1" = --version ] || ${file === null ? 'exit 1' : `printf '%s\\n' '${file}'`}`);
  }

  #address() {
    return `http://127.0.0.1:${readFileSync(this.#portFile, 'utf8').split('\n')[0]}`;
  }

  /** The addresses of everything that is open in the browser. */
  async targets(): Promise<string[]> {
    try {
      const targets = await (await fetch(`${this.#address()}/json/list`)).json();
      return targets.map(({ url }: { url: string }) => url);
    } catch {
      return []; // not there yet
    }
  }

  /** The id of the frame that watches for the close button. Each load of the page has a new one. */
  async watchFrame(): Promise<string | undefined> {
    const targets: { id: string; url: string }[] = await (await fetch(`${this.#address()}/json/list`)).json();
    return targets.find(({ url }) => url === 'http://schliessen.invalid/')?.id;
  }

  /** The page in the window. */
  async page(): Promise<Page> {
    // Joining before the host has finished would disturb it; its last deed is the frame that watches for the close button.
    await until(async () => (await this.targets()).includes('http://schliessen.invalid/'));
    this.#browser = await chromium.connectOverCDP(this.#address());
    const pages = () => this.#browser!.contexts().flatMap(context => context.pages());
    const page = await until(async () => {
      for (const page of pages()) if ((await page.evaluate('location.href')) === 'http://localhost/') return page;
    });
    await failOnPageErrors(page.context());
    await leavePathOpen(page.context());
    page.on('dialog', () => {}); // the host answers them
    const watch = await until(() => page.frames().find(frame => frame.url() === 'http://schliessen.invalid/'));
    await watch.waitForLoadState();
    return page;
  }

  /** Runs a tool on this screen and gives its output; what fails gives an empty text. */
  run(program: string, ...args: string[]): string {
    try {
      return execFileSync(program, args, { env: this.environment, stdio: ['ignore', 'pipe', 'ignore'], timeout: 60_000 }).toString();
    } catch {
      return '';
    }
  }

  /** Brings the window to the front and presses keys in it. */
  pressInWindow(...keys: string[]) {
    this.run('xdotool', 'windowactivate', '--sync', this.windows()[0] ?? '', 'key', '--clearmodifiers', ...keys);
  }

  /** The ids of all windows on the screen. */
  windows(): string[] {
    return this.run('wmctrl', '-l')
      .split('\n')
      .filter(Boolean)
      .map(line => line.split(' ')[0]!);
  }

  /** What the close button in the title bar does. Throws when there is no such window. */
  clickClose() {
    execFileSync('wmctrl', ['-x', '-c', '.tintenkate'], { env: this.environment, timeout: 10_000 });
  }

  /** Closes the window and gives the program's exit code. */
  closeProgram({ ended }: { ended: Promise<number | null> }): Promise<number | null> {
    this.clickClose();
    return ended;
  }

  /** Waits for a native box or dialog with this title and presses keys in it. */
  async press(title: string, ...keys: string[]) {
    const id = await until(() => this.run('xdotool', 'search', '--onlyvisible', '--name', title).trim().split('\n').at(-1));
    this.run('xdotool', 'windowactivate', '--sync', id);
    for (const key of keys) this.run('xdotool', 'key', '--clearmodifiers', key);
    await until(() => !this.run('xdotool', 'search', '--onlyvisible', '--name', title).trim());
  }

  /** Reads a question that has come by itself, or lets a dialog read its folder, then presses keys in it. */
  async answer(title: string, ...keys: string[]) {
    await until(() => this.run('xdotool', 'search', '--onlyvisible', '--name', title).trim());
    await new Promise(resolve => setTimeout(resolve, 1000));
    await this.press(title, ...keys);
  }

  async close() {
    await this.#browser?.close().catch(() => {});
    const browserRuns = this.browserProcess();
    for (const child of this.#children.reverse()) {
      if (child.exitCode !== null || child.signalCode !== null) continue;
      const ended = new Promise(resolve => child.once('exit', resolve));
      child.kill('SIGKILL');
      await ended;
    }
    await until(() => !browserRuns()); // it goes on writing after its window has closed
    await rm(this.folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  }

  /** The processes of the browser, which work with files of this desktop. */
  processes(): { id: number; command: string }[] {
    return readdirSync('/proc').flatMap(name => {
      try {
        const command = /^\d+$/.test(name) ? readFileSync(`/proc/${name}/cmdline`, 'utf8') : '';
        return command.includes(this.data) ? [{ id: Number(name), command }] : [];
      } catch {
        return [];
      }
    });
  }

  /** Tells whether the browser that holds the profile now is still running. */
  browserProcess(): () => boolean {
    try {
      const pid = Number(readlinkSync(path.join(this.data, 'browser/SingletonLock')).split('-').at(-1));
      return () => existsSync(`/proc/${pid}/exe`); // an ended process that nobody buries has none
    } catch {
      return () => false;
    }
  }
}

/** Waits up to a minute until something is there. */
export async function until<T>(find: () => T | Promise<T>): Promise<NonNullable<Exclude<T, false | ''>>> {
  for (const end = Date.now() + 60_000; ; ) {
    const found = await find();
    if (found) return found as NonNullable<Exclude<T, false | ''>>;
    if (Date.now() > end) throw new Error(`Vergeblich gewartet: ${find}`);
    await new Promise(resolve => setTimeout(resolve, 50));
  }
}
