// Brings a bare machine to the point where the studio can be built, started and tested. Needs nothing but Node.js.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { chromiumPath } from './chromium.mjs';
import './node-version.cjs';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** Installs the packages that are missing. Ends the process with one German sentence when that fails. */
export function setup() {
  if (!packagesMatch()) installPackages();
}

/** Runs a program of the project and ends with its exit code when it fails. */
export function run(script, args = [], options = {}) {
  const { status } = spawnSync(process.execPath, [path.join(root, script), ...args], { cwd: root, stdio: 'inherit', ...options });
  if (status !== 0) process.exit(status ?? 1);
}

/** Whether every package is there in the version that the lock file names. Times say nothing: a checkout renews them. */
function packagesMatch() {
  try {
    const wanted = JSON.parse(readFileSync(path.join(root, 'package-lock.json'), 'utf8')).packages;
    const present = JSON.parse(readFileSync(path.join(root, 'node_modules/.package-lock.json'), 'utf8')).packages;
    const libc = process.report.getReport().header.glibcVersionRuntime ? 'glibc' : 'musl';
    return Object.entries(wanted).every(
      ([name, its]) => !name || (its.optional && !isForHere(its, libc)) || present[name]?.version === its.version,
    );
  } catch {
    return false;
  }
}

/** Programs made for one kind of machine are all optional, but the build needs those for this one. npm leaves them out on a Node.js that they don't know. */
function isForHere({ os, cpu, libc }, ownLibc) {
  return !!os?.includes(process.platform) && (!cpu || cpu.includes(process.arch)) && (!libc || libc.includes(ownLibc));
}

function installPackages() {
  console.log('Die Bausteine der Tintenkate werden geladen …');
  const args = ['ci', '--include=dev', '--no-audit', '--no-fund'];
  const npm = process.env.npm_execpath;
  const { status } = npm?.endsWith('.js')
    ? spawnSync(process.execPath, [npm, ...args], { cwd: root, stdio: 'inherit' })
    : spawnSync('npm', args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
  // Without a network some versions of npm break off and report success.
  if (status !== 0 || !packagesMatch())
    give(
      'Die Bausteine der Tintenkate konnten nicht geladen werden. Bitte prüfe die Internetverbindung, den freien Speicherplatz und ob du ' +
        `in diesen Ordner schreiben darfst, und versuch es noch einmal: ${root}`,
    );
}

/** Installs a Chromium where there is none and this machine lets us. Ends the process with one German sentence when that fails. */
export function setupBrowser() {
  if (chromiumPath()) return;
  console.log('Chromium wird gesucht und, wenn möglich, installiert …');
  if (installDebian([['chromium', 'chromium-l10n'], ['chromium-browser']]) && chromiumPath()) return;
  give(
    'Die Tintenkate braucht einen Browser für ihr Fenster: Bitte Chromium, Google Chrome oder Microsoft Edge installieren und noch einmal starten.',
  );
}

/** The desktop window's file dialogs and questions come from one of two small programs. Without them it still opens. */
export function setupDialogs() {
  const isThere = name => (process.env.PATH ?? '').split(path.delimiter).some(folder => existsSync(path.join(folder, name)));
  if (process.platform !== 'linux' || isThere('zenity') || isThere('kdialog')) return;
  if (!installDebian([['zenity']])) console.log('Für Dateidialoge bitte „zenity“ oder „kdialog“ installieren.');
}

/** What the journeys use beside the browser: a screen with a window manager, fonts, and other programs that read what we export. */
const testTools = [
  ['xvfb', 'openbox', 'xdotool', 'wmctrl', 'x11-utils', 'zenity', 'procps', 'zstd', 'openssl'],
  ['fonts-liberation', 'fonts-dejavu-core', 'fonts-noto-mono'],
  ['poppler-utils', 'default-jre-headless', 'zbar-tools', 'espeak-ng', 'sox'],
].flat();

/** Installs them where this machine lets us, and names them otherwise. */
export function setupTestTools() {
  const isInstalled = name => `${spawnSync('dpkg', ['-s', name]).stdout}`.includes('ok installed');
  const missing = [...testTools.filter(name => !isInstalled(name)), ...(chromiumPath() ? [] : ['chromium'])];
  if (missing.length && !installDebian([['--no-install-recommends', ...missing]]))
    console.log(`Einige Abläufe brauchen, was unter Debian so heißt: ${missing.join(' ')}`);
}

/** Tries the given sets of Debian packages until one installs. False at once on other systems and without the rights: nobody is asked for a password. */
function installDebian(sets) {
  if (!existsSync('/etc/debian_version')) return false;
  const admin = process.getuid() === 0 ? [] : ['sudo', '-n'];
  const apt = (...args) => {
    const [command, ...rest] = [...admin, 'apt-get', ...args];
    return (
      spawnSync(command, rest, { stdio: ['ignore', 'inherit', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
        .status === 0
    );
  };
  if (admin.length && spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status !== 0) return false;
  apt('-q', 'update');
  return sets.some(packages => apt('-q', 'install', '-y', ...packages));
}

function give(sentence) {
  console.error(sentence);
  process.exit(1);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) setup();
