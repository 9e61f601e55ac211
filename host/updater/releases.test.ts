/*
 * Runs updates against a real installation in a temporary folder, with a feed that is fetched over
 * HTTP and a starter that runs as a process of its own. Each test begins with version 1.9.0
 * installed. The tests publish or damage something, pass it through check, download and install as
 * needed, and then look at the folders in `versions` and at what the starter prints. As the built
 * program prints its own version, that output tells which one was started.
 */
import { spawn, spawnSync } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { zipSync } from 'fflate';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { packRelease } from '../../scripts/release.mjs';
import { startMaker, writeFiles } from '../../tests/support/releases';
import { buildSettings } from '../build-settings';
import { findInstallation } from './installation';
import { releasesFor } from './updater';

let folder: string;
let maker: Awaited<ReturnType<typeof startMaker>>;
let root: string;

const inRoot = (name: string) => path.join(root, name);
/**
 * Sorted, because the order of `readdirSync` is not guaranteed. The order is that of strings, so
 * 1.10.0 comes before 1.9.0.
 */
const versions = () => readdirSync(inRoot('versions')).sort();
const started = () => spawnSync(process.execPath, [inRoot('start.mjs')], { encoding: 'utf8' }).stdout;

/** A built program that says its version. */
function program(version: string) {
  writeFiles(path.join(folder, 'dist'), {
    'host.mjs': `process.stdout.write('${version}')`,
    'index.html': 'Seite',
    'Start_Tintenkate.sh': '',
    'speech-runtime/package-lock.json': version,
    'local-service/settings.json': '{"keys":{"gemini":"des Herstellers"}}',
    'local-service/settings.json.unlesbar-1': 'des Herstellers',
  });
  return path.join(folder, 'dist');
}

const publish = (version: string) => maker.publish(program(version), version);

/**
 * Every call builds the releases anew, as a fresh start of that version would. Nothing is
 * remembered between check, download and install except the release that is handed on.
 */
function releases({ version = '1.9.0', platform = 'linux', env = { TINTENKATE_INSTALLATION: root } as NodeJS.ProcessEnv } = {}) {
  const running = inRoot(`versions/${version}`);
  return releasesFor(running, buildSettings(running), { platform, env })!;
}

beforeEach(async () => {
  folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'Ausgabe ä-')));
  maker = await startMaker(folder);
  root = await maker.install(program('1.9.0'), '1.9.0');
});

afterEach(async () => {
  // One test has already stopped the maker itself, so `stop` has to bear a second call.
  await maker.stop();
  rmSync(folder, { recursive: true });
});

test('a new version starts only after it was installed, whole, with the author’s keys and none of the maker’s', async () => {
  // The build contained the maker's key in two files. After the installation the second file is
  // gone and the first has no keys left.
  expect(readdirSync(inRoot('versions/1.9.0/local-service'))).toEqual(['settings.json']);
  expect(readdirSync(root).filter(name => /^(Liesmich|Tintenkate)/.test(name))).toHaveLength(4);
  expect(JSON.parse(readFileSync(inRoot('versions/1.9.0/local-service/settings.json'), 'utf8')).keys).toEqual({});
  // An older version and the leftover of a broken download, both of which the next unpacking has
  // to clear away.
  writeFiles(inRoot('versions'), {
    '1.9.0/local-service/settings.json': 'der Autorin',
    '1.8.0/host.mjs': '',
    '1.10.0.tmp/halb': 'von einem Absturz',
  });
  await publish('1.10.0');

  const release = (await releases().check())!;
  const heard: number[] = [];
  await releases().download(release, percent => heard.push(percent));
  // The 0 is told before the first byte arrives, the 100 when the bytes received equal the size in
  // the feed.
  expect([heard[0], heard.at(-1)]).toEqual([0, 100]);
  expect(versions()).toEqual(['1.10.0', '1.9.0']);
  // Downloading has only laid the new folder beside the old one. `current` still names 1.9.0 until
  // `install` changes it.
  expect(started()).toBe('1.9.0');

  await releases().install(release);
  expect(started()).toBe('1.10.0');
  const now = (name: string) => inRoot(`versions/1.10.0/${name}`);
  // The draft folder has the same name as the leftover. Had that not been removed first, this file
  // would have moved into the new version with it.
  expect(existsSync(now('halb'))).toBe(false);
  expect(readFileSync(now('speech-runtime/package-lock.json'), 'utf8')).toBe('1.10.0');
  expect(readFileSync(now('local-service/settings.json'), 'utf8')).toBe('der Autorin');
  // `writeFile` applies a mode only to a file that it creates, so this holds only because the
  // shipped settings are deleted before the author's are written.
  expect(statSync(now('local-service/settings.json')).mode & 0o777).toBe(0o600);
  expect(statSync(now('Start_Tintenkate.sh')).mode & 0o100).toBeTruthy();
  expect(await releases({ version: '1.10.0' }).check()).toBeNull();
});

test('an older release is not offered, however well it is signed', async () => {
  // The numbers are compared one after the other: 8 is less than 9, so the 12 no longer counts.
  await publish('1.8.12');
  expect(await releases().check()).toBeNull();
});

test('a feed that was changed or signed by someone else is refused', async () => {
  const { feed } = await publish('2.0.0');
  // Complete and well formed, but with a key pair of its own. Packing it into the folder of the
  // maker's feed is refused; packed into another folder, it yields the foreign feed used below.
  const stranger = { program: program('2.0.0'), version: '2.0.0', feedUrl: maker.feedUrl, ...generateKeyPairSync('ed25519') };
  await expect(packRelease({ ...stranger, out: path.dirname(feed) })).rejects.toThrow('mit einem anderen Schlüssel');
  const genuine = readFileSync(feed, 'utf8');
  // In turn: a version changed after signing, no signature, a foreign signature, and a page that
  // isn't JSON. The last text would still parse, as JSON allows trailing spaces, but it exceeds
  // the 100,000 bytes allowed for a feed and is dropped unread.
  for (const text of [
    genuine.replace('2.0.0', '3.0.0'),
    JSON.stringify({ release: JSON.parse(genuine).release }),
    readFileSync((await packRelease({ ...stranger, out: path.join(folder, 'fremd') })).feed),
    '<html>Bitte im WLAN anmelden</html>',
    genuine + ' '.repeat(200_000),
  ]) {
    writeFileSync(feed, text);
    await expect(releases().check()).rejects.toThrow('keine gültige Signatur');
  }
});

test('of an archive that was changed, or doesn’t arrive, nothing reaches the disk', async () => {
  const { archive } = await publish('2.0.0');
  const release = (await releases().check())!;
  const download = () => releases().download(release, () => {});
  const genuine = readFileSync(archive);
  const flipped = genuine.map((byte, index) => (index === 10 ? byte ^ 1 : byte)); // only a file's time: it would still unpack
  // The flipped archive has the right length and the shortened one is a byte too small, so the
  // hash refuses both. The doubled one is given up as soon as it exceeds the size in the feed.
  for (const bytes of [flipped, genuine.subarray(0, -1), Buffer.concat([genuine, genuine])]) {
    writeFileSync(archive, bytes);
    await expect(download()).rejects.toThrow('beschädigt oder wurde verändert');
  }
  rmSync(archive);
  await expect(download()).rejects.toThrow('HTTP 404');
  // With no server listening, `fetch` itself fails with a TypeError, which becomes the sentence
  // about the connection. The 404 before was an answer and keeps its number.
  await maker.stop();
  await expect(download()).rejects.toThrow('Prüfe deine Internetverbindung');
  // Nothing was unpacked, so there is no `host.mjs` to switch to, and `current` stays as it was.
  await expect(releases().install(release)).rejects.toThrow('nicht mehr vorhanden');
  expect(versions()).toEqual(['1.9.0']);
  expect(started()).toBe('1.9.0');
});

test('an archive without a program, or one that reaches out of its folder, never becomes a version', async () => {
  const installation = findInstallation(inRoot('versions/1.9.0'), { TINTENKATE_INSTALLATION: root })!;
  // The first archive lacks `host.mjs`. The second has both required files, but its third name
  // leads from the draft folder into the running version. All names are checked before the first
  // file is written, so 1.9.0 stays intact.
  for (const names of [['index.html'], ['index.html', 'host.mjs', '../1.9.0/host.mjs']]) {
    const archive = zipSync(Object.fromEntries(names.map(name => [name, new Uint8Array(1)])));
    await expect(installation.unpack('2.0.0', archive)).rejects.toThrow('keine vollständige');
  }
  expect(versions()).toEqual(['1.9.0']);
  expect(started()).toBe('1.9.0');
});

test('only a program that its starter has run, on Windows or Linux, looks for updates', () => {
  expect(releases({ platform: 'win32' })).not.toBeNull();
  expect(releases({ platform: 'darwin' })).toBeNull();
  expect(releases({ env: { APPIMAGE: '/opt/tintenkate' } })).toBeNull();
  // The variable is set, but the program doesn't lie in `versions/1.9.0` below that folder.
  expect(releases({ env: { TINTENKATE_INSTALLATION: folder } })).toBeNull();
  const system = { platform: 'linux', env: { TINTENKATE_INSTALLATION: root } };
  // The environment and the build settings are right here, but a folder called `dist` is not named
  // like a version.
  expect(releasesFor(program('1.9.0'), buildSettings(inRoot('versions/1.9.0')), system)).toBeNull();
  // The installation is still found without this file; what is lacking now is the feed's address
  // and key.
  rmSync(inRoot('versions/1.9.0/build-settings.json'));
  expect(releases()).toBeNull();
});

test('the starter finds a whole version when `current` is damaged', () => {
  // None of these may be chosen: the first is older than 1.9.0, the second has a draft's name, and
  // the third lacks `host.mjs`.
  writeFiles(inRoot('versions'), { '1.8.0/host.mjs': '', '2.0.0.tmp/host.mjs': '', '3.0.0/index.html': '' });
  for (const current of ['', '3.0.0', '2.0.0.tmp', '../../dist']) {
    writeFileSync(inRoot('current'), current);
    expect(started(), current).toBe('1.9.0');
  }
  rmSync(inRoot('current'));
  expect(started()).toBe('1.9.0');
});

test('a starter that is told to end lets the program save first', async () => {
  // The handler is set before anything is printed, and the timer keeps the process alive until the
  // signal comes.
  const host = "process.on('SIGTERM', () => process.exit(7)); console.log('offen'); setTimeout(() => {}, 30000)";
  writeFileSync(inRoot('versions/1.9.0/host.mjs'), host);
  const starter = spawn(process.execPath, [inRoot('start.mjs')]);
  // The first output proves that the host's handler is in place. A signal sent earlier could end
  // the host before it had one.
  await once(starter.stdout, 'data');
  starter.kill();
  // Exit code and signal: the starter waited and passed on the host's 7. Ended by the signal
  // itself, it would give null and 'SIGTERM'.
  expect(await once(starter, 'exit')).toEqual([7, null]);
});
