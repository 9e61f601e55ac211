// Writes the licences of everything that the build has bundled into one file beside the program.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

// Page, workers and host are built one after the other, each by a configuration of its own, in one process.
const bundled = (globalThis[Symbol.for('tintenkate.bundled')] ??= new Set());

/** The folder of the package that a module belongs to, or null for a module of the program. */
function packageOf(id) {
  const [, folder] = /^\0?(.*[\\/]node_modules[\\/](?:@[^\\/]+[\\/])?[^\\/?]+)/.exec(id) ?? [];
  return folder && existsSync(path.join(folder, 'package.json')) ? folder : null;
}

/** A plugin that notes the packages whose code is really in the result. */
export function collectNotices() {
  return {
    name: 'collect-notices',
    generateBundle(_, bundle) {
      for (const file of Object.values(bundle)) {
        const sources = file.type === 'chunk' ? Object.keys(file.modules) : (file.originalFileNames ?? []);
        for (const folder of sources.map(source => packageOf(path.resolve(source)))) if (folder) bundled.add(folder);
      }
    },
  };
}

const title = text => `${text}\n${'='.repeat(text.length)}\n\n`;

/** `copied` are packages of which the program ships files as they are. */
export function writeNotices(file, root, copied) {
  const folders = [...new Set([...bundled, ...copied.map(name => path.join(root, 'node_modules', name))])].sort();
  const parts = folders.map(folder => {
    const { name, version, license } = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8'));
    const texts = readdirSync(folder).filter(each => /^(licen[cs]e|copying|notice)/i.test(each));
    const text = texts.map(each => readFileSync(path.join(folder, each), 'utf8').trim()).join('\n\n');
    return `${title(`${name} ${version}`)}${text || `Lizenz: ${license}`}`;
  });
  const patterns = readFileSync(path.join(root, 'scripts/notices/trennmuster.txt'), 'utf8').trim();
  const intro =
    'Die Tintenkate enthält Werke anderer. Ihre Lizenzen verlangen diese Hinweise; die der Schriften liegen neben den Schriften.';
  writeFileSync(file, `${[intro, ...parts, title('Deutsche Trennmuster') + patterns].join('\n\n\n')}\n`);
}
