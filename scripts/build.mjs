// Makes the program folder dist/: the page, the desktop host and the service for ordinary browsers.
import { existsSync, mkdirSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { root, run, setup } from './setup.mjs';

const stamp = path.join(root, '.cache/built');
const results = ['dist/index.html', 'dist/host.mjs', 'dist/local-service/server.mjs'];
const notSources = new Set(['node_modules', 'dist', 'release', 'tests', 'test-results', 'playwright-report']);

export function build() {
  if (/[#?]/.test(root)) {
    console.error(`Die Tintenkate lässt sich in einem Ordner mit „#“ oder „?“ im Namen nicht bauen. Bitte benenne ihn um: ${root}`);
    process.exit(1);
  }
  const begun = new Date();
  run('node_modules/vite/bin/vite.js', ['build', '--logLevel', 'warn']);
  mkdirSync(path.dirname(stamp), { recursive: true });
  writeFileSync(stamp, '');
  utimesSync(stamp, begun, begun); // what was changed during the build is newer than it
}

/** Installs and builds only when a source is newer than the last build, so that the studio opens at once on every other start. */
export function buildIfNeeded() {
  const built = results.every(file => existsSync(path.join(root, file))) && existsSync(stamp) ? statSync(stamp).mtimeMs : 0;
  if (built && !changedSince(root, built)) return;
  setup();
  console.log('Die Tintenkate wird gebaut …');
  build();
}

/** Folders count too: theirs is the only time that a deleted file leaves behind. */
function changedSince(folder, time) {
  return readdirSync(folder, { withFileTypes: true }).some(entry => {
    if (entry.name.startsWith('.') || notSources.has(entry.name)) return false;
    const file = path.join(folder, entry.name);
    return statSync(file, { throwIfNoEntry: false })?.mtimeMs > time || (entry.isDirectory() && changedSince(file, time));
  });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  setup();
  build();
}
