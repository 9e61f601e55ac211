import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { addressBarFeatures, chromiumPath } from '../../scripts/chromium.mjs';
import { type BrowserEvent, openPipe, type Pipe } from './pipe';
import { profileFolderFor } from './profile';

export interface Browser extends Pipe {
  /** The folder that it was told to work in. */
  readonly profileFolder: string;
  /** Settles when the browser's process has ended. */
  readonly ended: Promise<void>;
  /** Ends the process: in good order first, by force when that takes too long. */
  end(): void;
}

const switches = [
  '--remote-debugging-pipe',
  '--lang=de',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // What the studio needs from outside goes through the host. Everything else that a browser asks for by itself finds nobody.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1',
  '--no-proxy-server',
  // A browser that started itself anew, as Edge and administrators' browsers do, would have lost our pipe.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  '--disable-quic',
  '--unlimited-storage', // or the browser empties the stores when the disk runs short
  '--disable-pinch',
  '--allow-pre-commit-input', // or it drops most letters that are typed before it has painted the page
  '--hide-crash-restore-bubble',
  `--disable-features=BackForwardCache,${addressBarFeatures}`, // there is one page, and nothing to go back to
  '--password-store=basic',
  '--enable-speech-dispatcher',
  '--test-type', // keeps warnings about switches out of the window
];

/**
 * A browser's offers that have no place in a writing studio: translating the book, keeping keys as passwords, filling forms. And a
 * window without a browser's frame shows no downloads: the author chooses where an exported book goes.
 */
const preferences = {
  download: { prompt_for_download: true },
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  intl: { accept_languages: 'de-DE,de', selected_languages: 'de-DE,de' },
};

function prepareProfile(profileFolder: string) {
  const file = path.join(profileFolder, 'Default/Preferences');
  if (existsSync(file)) return forgetZoom(file);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(preferences));
}

/** The studio has a zoom of its own. One of the browser's would lie on top of it at every start. */
function forgetZoom(preferencesFile: string) {
  try {
    const stored = JSON.parse(readFileSync(preferencesFile, 'utf8'));
    if (!JSON.stringify(stored.partition?.per_host_zoom_levels ?? {}).includes('localhost')) return;
    delete stored.partition.per_host_zoom_levels;
    writeFileSync(preferencesFile, JSON.stringify(stored));
  } catch {} // the browser replaces preferences that can't be read
}

/** Starts the installed Chromium with one window that shows nothing but a page, and a pipe to it. No port is opened. */
export function startBrowser(firstPage: string, wantedFolder: string, receive: (event: BrowserEvent) => void): Browser {
  const program = chromiumPath();
  if (!program)
    throw new Error(
      'Die Tintenkate braucht einen Browser für ihr Fenster: Bitte Chromium, Google Chrome oder Microsoft Edge installieren.',
    );
  const profileFolder = profileFolderFor(program, wantedFolder);
  prepareProfile(profileFolder);
  const args = [...switches, '--class=tintenkate', `--user-data-dir=${profileFolder}`, `--app=${firstPage}`];
  if (process.getuid?.() === 0) args.push('--no-sandbox');
  const child = spawn(program, args, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: { ...process.env, LANGUAGE: 'de' },
    detached: process.platform !== 'win32', // Ctrl+C in a terminal is for the host, which lets the page save first
  });
  const ended = new Promise<void>(resolve => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  const pipe = openPipe(child.stdio[3] as Writable, child.stdio[4] as Readable, receive);
  return { ...pipe, profileFolder, ended, end: () => endProcess(child) };
}

function endProcess(child: ChildProcess) {
  child.kill('SIGTERM');
  const force = setTimeout(() => child.kill('SIGKILL'), 5000);
  child.once('exit', () => clearTimeout(force));
}
