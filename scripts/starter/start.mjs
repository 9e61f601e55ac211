// Starts the installed version of Die Tintenkate, and after an update the new one. No update replaces this file, so it does nothing else.
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = path.dirname(fileURLToPath(import.meta.url));
const hostOf = version => path.join(root, 'versions', version, 'host.mjs');
const canStart = version => /^\d+\.\d+\.\d+$/.test(version) && existsSync(hostOf(version));

function named() {
  try {
    return readFileSync(path.join(root, 'current'), 'utf8').trim();
  } catch {
    return '';
  }
}

/** For when `current` is lost or names a version that is gone. */
function newest() {
  const versions = existsSync(path.join(root, 'versions')) ? readdirSync(path.join(root, 'versions')).filter(canStart) : [];
  return versions.sort((a, b) => b.localeCompare(a, 'en', { numeric: true }))[0];
}

let host;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    // On Windows the console tells the host itself, and `kill` would end it before it has saved.
    if (process.platform !== 'win32') host.kill(signal);
  });
}

function start() {
  const wanted = named();
  const version = canStart(wanted) ? wanted : newest();
  if (!version) {
    console.error('In diesem Ordner fehlt das Programm. Bitte entpacke die Tintenkate noch einmal; deine Bücher liegen woanders.');
    process.exit(1);
  }
  host = spawn(process.execPath, [hostOf(version)], { stdio: 'inherit', env: { ...process.env, TINTENKATE_INSTALLATION: root } });
  host.once('exit', code => (named() !== wanted && canStart(named()) ? start() : process.exit(code ?? 1)));
}

start();
