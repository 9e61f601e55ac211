// Makes the folder release/: the package for new authors, the archive for updates, and the signed feed that names it.
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign, verify } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { root, setup } from './setup.mjs';

const usage = `npm run release -- --key <Datei> --feed <Adresse> [--new-key]

  --key      der private Schlüssel (Ed25519, PEM), außerhalb dieses Ordners
  --feed     die Adresse, unter der die Update-Liste liegen wird, etwa https://example.org/tintenkate/feed.json
  --new-key  legt den Schlüssel an; nur vor der allerersten Veröffentlichung

Die Version steht in package.json.`;

function filesIn(folder) {
  const names = readdirSync(folder, { recursive: true }).filter(name => statSync(path.join(folder, name)).isFile());
  return Object.fromEntries(names.sort().map(name => [name.replaceAll(path.sep, '/'), readFileSync(path.join(folder, name))]));
}

const under = (folder, files) => Object.fromEntries(Object.entries(files).map(([name, bytes]) => [`${folder}/${name}`, bytes]));

async function zip(files) {
  const { zipSync } = await import('fflate'); // not there before `setup`
  const unixFile = name => ({ os: 3, attrs: (/\.(sh|command)$/.test(name) ? 0o100755 : 0o100644) * 0x10000 });
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, bytes]) => [name, [bytes, unixFile(name)]])));
}

/** Everything that was built, with the way to its updates, and without the keys that were saved while trying it out. */
function programFiles(program, feedUrl, publicKey) {
  const files = Object.fromEntries(Object.entries(filesIn(program)).filter(([name]) => !name.startsWith('local-service/settings.json')));
  const settings = {
    ...JSON.parse(files['build-settings.json'] ?? '{}'),
    UPDATE_FEED_URL: feedUrl,
    UPDATE_PUBLIC_KEY: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
  };
  return {
    ...files,
    'local-service/settings.json': readFileSync(path.join(root, 'local-service/default-settings.json')),
    'build-settings.json': Buffer.from(JSON.stringify(settings, null, 2)),
  };
}

/** Installed programs would refuse in silence whatever another key signs. */
function requireSameKey(feedFile, publicKey) {
  if (!existsSync(feedFile)) return;
  const { release, signature } = JSON.parse(readFileSync(feedFile, 'utf8'));
  if (!verify(null, Buffer.from(release), publicKey, Buffer.from(signature, 'base64')))
    throw new Error(`${feedFile} wurde mit einem anderen Schlüssel signiert. Wer jene Version hat, bekäme dieses Update nie.`);
}

/** Packs a built program into `out` and answers the paths of the three files. */
export async function packRelease({ program, version, feedUrl, privateKey, out }) {
  if (!/^\d+\.\d+\.\d+$/.test(version)) throw new Error(`Die Version muss aus drei Zahlen bestehen, nicht „${version}“.`);
  if (privateKey.asymmetricKeyType !== 'ed25519') throw new Error('Der Schlüssel ist kein Ed25519-Schlüssel.');
  const feedName = /^https?:\/\//.test(feedUrl) && new URL(feedUrl).pathname.split('/').at(-1);
  if (!feedName) throw new Error('Die Adresse der Update-Liste beginnt mit https:// und endet mit einem Dateinamen.');
  const written = {
    download: path.join(out, `Die-Tintenkate-${version}.zip`),
    archive: path.join(out, `update-${version}.zip`),
    feed: path.join(out, decodeURIComponent(feedName)),
  };
  const publicKey = createPublicKey(privateKey);
  requireSameKey(written.feed, publicKey);

  const files = programFiles(program, feedUrl, publicKey);
  const starter = filesIn(fileURLToPath(new URL('starter', import.meta.url)));
  const installation = { ...starter, current: Buffer.from(version), ...under(`versions/${version}`, files) };
  const archive = await zip(files);
  const sha256 = createHash('sha256').update(archive).digest('hex');
  const release = JSON.stringify({ version, file: path.basename(written.archive), size: archive.length, sha256 });
  const signature = sign(null, Buffer.from(release), privateKey).toString('base64');

  mkdirSync(out, { recursive: true });
  writeFileSync(written.download, await zip(under('Die Tintenkate', installation)));
  writeFileSync(written.archive, archive);
  writeFileSync(written.feed, JSON.stringify({ release, signature }, null, 2));
  return written;
}

function readKey(file, isNew) {
  if (file.startsWith(root)) throw new Error('Der private Schlüssel gehört nicht in den Ordner der Tintenkate.');
  if (isNew && existsSync(file)) throw new Error(`${file} gibt es schon; ein Schlüssel wird nie überschrieben.`);
  if (isNew) {
    writeFileSync(file, generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
    console.log(`Neuer Schlüssel: ${file}\nBewahre ihn gut auf: Ohne ihn bekommt keine installierte Tintenkate mehr ein Update.`);
  }
  return createPrivateKey(readFileSync(file));
}

async function main() {
  const { values } = parseArgs({ options: { key: { type: 'string' }, feed: { type: 'string' }, 'new-key': { type: 'boolean' } } });
  if (!values.key || !values.feed) throw new Error(usage);
  const privateKey = readKey(path.resolve(values.key), values['new-key']);
  const { version } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'));
  setup();
  build();
  const folders = { program: path.join(root, 'dist'), out: path.join(root, 'release') };
  const { download, archive, feed } = await packRelease({ ...folders, version, feedUrl: values.feed, privateKey });
  console.log(`Zum Herunterladen: ${download}\nAuf den Server, zuerst: ${archive}\nDaneben, als ${values.feed}: ${feed}`);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  main().catch(error => {
    console.error(error.message);
    process.exitCode = 1;
  });
}
