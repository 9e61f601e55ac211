import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import https from 'node:https';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ModelServer } from '../../tests/support/model-server';
import { freePort, ollamaArchive, ollamaProgram, startOllamaSite } from '../../tests/support/ollama-site';
import { getVerifiedOllamaConfig } from './discovery';
import { type Machine, thisMachine } from './machine';
import { localModel } from './requests';

let folder: string;
let models: ModelServer;
let site: Awaited<ReturnType<typeof startOllamaSite>>;
let machine: Machine;
let host: ReturnType<typeof localModel>;
/** What the page was told, the native questions that were asked, the answers they get, and what was opened in the browser. */
let events: { event: string; msg?: string; pct?: number; status?: string }[];
let asked: string[];
let agrees: boolean;
let opened: string[];

const inFolder = (name: string) => path.join(folder, name);
const own = (name: string) => inFolder(`.local/share/tintenkate/ollama/${name}`);
const servers = () => (existsSync(inFolder('servers')) ? readFileSync(inFolder('servers'), 'utf8').trim().split('\n') : []);
const said = () => events.flatMap(({ msg }) => msg ?? []);
const failure = (pattern: RegExp) => ({ ok: false, error: expect.stringMatching(pattern) });

function put(file: string, content: string) {
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, content, { mode: 0o755 });
}

/** Lets the seconds between two looks fly, where nothing is going to come. */
function hurry() {
  machine.pause = () => sleep(1);
}

/** Of a model's weights, as the stand-in names them. */
const digestOf = (model: string) => createHash('sha256').update(`${model}0`).digest('hex');

/** A server that the studio has not started. */
async function foreignServer(installed?: string[]) {
  const server = await new ModelServer(installed).start(machine.port);
  onTestFinished(async () => void (await server.stop()));
  return server;
}

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  folder = mkdtempSync(path.join(tmpdir(), 'tintenkate-ki ä-'));
  mkdirSync(inFolder('tmp'));
  for (const tool of ['pkill', 'taskkill']) put(inFolder(`bin/${tool}`), `#!/bin/sh\necho "$@" > '${inFolder('ended')}'`);
  models = await new ModelServer([]).start();
  site = await startOllamaSite(ollamaArchive(ollamaProgram(models)));
  https.globalAgent.options.ca = readFileSync(site.certificate);
  machine = {
    ...thisMachine({ OLLAMA_PORT: await freePort(), OLLAMA_SITE_URL: site.url }),
    platform: 'linux',
    arch: 'x64',
    home: folder,
    temp: inFolder('tmp'),
    env: { PATH: `${inFolder('bin')}:${process.env.PATH}`, SERVERS: inFolder('servers'), OLLAMA_HOST: '0.0.0.0:9' },
    exists: file => file.startsWith(folder) && existsSync(file),
  };
  [events, asked, agrees, opened] = [[], [], true, []];
  const window = {
    push: async (name: string, payload?: unknown) => void events.push({ event: name.split('.')[1]!, ...(payload as object) }),
    warn: async ({ title }: { title: string }) => asked.push(title) > 0 && agrees,
  };
  host = localModel({ machine, window: () => window, dataFolder: inFolder('daten'), open: async address => void opened.push(address) });
});

afterEach(async () => {
  host.quit();
  await Promise.all([models.stop(), site.stop()]);
  rmSync(folder, { recursive: true, force: true });
});

describe('the set-up', () => {
  it('gets past a broken and a hanging Ollama to its own, a running server and both models', async () => {
    put(inFolder('.local/bin/ollama'), '#!/bin/sh\necho 0.1; exit 1');
    put(inFolder('bin/ollama'), '#!/bin/sh\n[ -e "$0.seen" ] && exit 2; touch "$0.seen"; exec sleep 60');
    put(own('lib/ollama/alt.so'), 'alt');
    machine.limits.version = 3000;
    models.models.add('mistral-nemo:latest');
    const modes: number[] = [];
    site.fault = () => void modes.push(...readdirSync(machine.temp).map(name => statSync(path.join(machine.temp, name)).mode & 0o777));

    expect(await Promise.all([host.requests.install(), host.requests.install()])).toEqual([{ ok: true }, { ok: true }]);
    expect(said()).toEqual([
      'Alte oder beschädigte Ollama-Reste wurden gefunden. Ollama wird repariert bzw. neu installiert...',
      'Lade Ollama für Linux herunter...',
      'Entpacke Ollama...',
      'Starte Ollama-Server...',
      'Ollama ist installiert und der Server läuft.',
      'Lade Qwen 3.5 9B über Ollama herunter...',
      'Qwen 3.5 9B wurde erfolgreich installiert.',
      'Installiere Mistral...',
    ]);
    expect(events.filter(({ status }) => status === 'Lade qwen3.5:9b...').map(({ pct }) => pct)).toEqual([10, 50, 97, 100]);
    expect(events.at(-1)).toEqual({ event: 'onFinished' });
    expect([...models.models]).toEqual(['mistral-nemo:latest', 'qwen3.5:9b', 'mistral:latest']);
    expect([readdirSync(own('lib/ollama')), readdirSync(machine.temp), new Set(modes)]).toEqual([['libggml.so'], [], new Set([0o700])]);
    expect(await host.requests.status()).toEqual({ installed: true, running: true });
  });

  type Fault = (response: ServerResponse, request: IncomingMessage) => unknown;
  const begin = (response: ServerResponse, then?: () => void) => response.writeHead(200, { 'Content-Length': 999 }).write('halb', then);
  it.each<[string, string, Fault, RegExp]>([
    ['no network', '/download/', response => response.destroy(), /Verbindung zur Ollama-Webseite.*ECONNRESET/],
    ['a missing file', '/store/', response => response.writeHead(404).end(), /HTTP-Status: 404/],
    ['another file than was published', '/store/', response => response.end('böse'), /Prüfsumme .* stimmt nicht/],
    ['no list of checksums', '/releases/v1/sha', response => response.writeHead(404).end(), /keine Prüfsumme/],
    ['a broken stream', '/store/', response => begin(response, () => response.destroy()), /Verbindung zur Ollama-Webseite/],
    ['a silent stream', '/store/', response => begin(response), /Zeitüberschreitung beim Download/],
    ['a redirect to plain HTTP', '/download/', response => response.writeHead(302, { Location: 'http://127.0.0.1:9/' }).end(), /Ungültige/],
    ['redirects without end', '/download/', (response, { url }) => response.writeHead(302, { Location: url }).end(), /Zu viele/],
  ])('installs nothing after %s, and says what to do', async (what, address, fault, reason) => {
    if (what === 'a silent stream') machine.limits.silence = 1500;
    site.fault = (request, response) => request.url!.startsWith(address) && [fault(response, request)];
    const answer = await host.requests.install();
    expect(answer).toEqual(failure(reason));
    expect(answer).toEqual(failure(/erneut auf „Ollama installieren“\.$/));
    expect(events.at(-1)).toEqual({ event: 'onError', error: !answer.ok && answer.error });
    expect([existsSync(own('')), readdirSync(machine.temp)]).toEqual([false, []]);
  });

  it('leaves no half installation that would later pass for a whole one', async () => {
    put(inFolder('bin/tar'), `#!/bin/sh\nmkdir "$5/bin"; cp /bin/true "$5/bin/ollama"; echo 'No space left' >&2; exit 2`);
    expect(await host.requests.install()).toEqual(failure(/kein Platz mehr für Ollama/));
    expect(await host.requests.status()).toEqual({ installed: false, running: false });
  });

  it('asks for the standard model only until it is put off, for Mistral every time', async () => {
    await foreignServer(['qwen3.5:9b-q8']);
    agrees = false;
    expect([await host.requests.install(), await host.requests.install()]).toEqual([{ ok: true }, { ok: true }]);
    expect(asked).toEqual(['Lokales Standardmodell einrichten', 'Zweites lokales Modell', 'Zweites lokales Modell']);
    expect(existsSync(own(''))).toBe(false);
  });

  it.each([
    [{ after: 3, error: 'max retries exceeded: unexpected EOF' }, /abgerissen/],
    [{ after: 3, error: 'dial tcp: lookup registry.ollama.ai: no such host' }, /erreicht seinen Server im Internet nicht/],
    [{ after: 3, repeats: true as const }, /Zeitüberschreitung/],
    [{ after: 3, breaks: true as const }, /abgerissen/],
    [{ after: 10 }, /nicht als erfolgreich bestätigt/],
    [{ after: 3, until: new Promise(() => {}) }, /Zeitüberschreitung/],
  ])('never calls a model installed whose download ends in %j', async (fault, reason) => {
    const server = await foreignServer([]);
    if ('until' in fault || 'repeats' in fault) machine.limits.silence = 1000;
    server.pullFault = name => (name === 'mistral' ? null : fault);
    expect(await host.requests.install()).toEqual({ ok: true, notice: expect.stringMatching(reason) });
    server.models.clear();
    server.pullFault = () => fault;
    expect(await host.requests.install()).toEqual(failure(new RegExp(`${reason.source}.*\n.*Download erneut`)));
  });

  it('leaves room for the books, and takes away what a full disk has stopped', async () => {
    const server = await foreignServer(['mistral']);
    machine.free = async () => 8e9;
    const blobs = inFolder('.ollama/models/blobs');
    server.pullFault = () => {
      for (const hash of [digestOf('qwen3.5:9b'), digestOf('anderes')]) put(path.join(blobs, `sha256-${hash}-partial-0`), '');
      return null;
    };
    expect(await host.requests.install()).toEqual({
      ok: true,
      notice: expect.stringMatching(/braucht noch 4,4 GB, frei sind 8 GB.*\nSchaffe Platz/),
    });
    expect(readdirSync(blobs)).toEqual([`sha256-${digestOf('anderes')}-partial-0`]);
    expect(server.models.has('qwen3.5:9b')).toBe(false);
  });

  it('renews an Ollama that is too old for a model, and starts the new one from then on', async () => {
    put(inFolder('bin/ollama'), ollamaProgram(models).replace('0.32.15', '0.9.0'));
    models.models.add('mistral:latest');
    models.pullFault = () =>
      existsSync(own('bin/ollama')) ? null : { after: 1, error: 'pull model manifest: 412: requires a newer version of Ollama' };
    expect(await host.requests.install()).toEqual({ ok: true });
    expect(models.models.has('qwen3.5:9b')).toBe(true);
    expect((await getVerifiedOllamaConfig(machine)).binary).toBe(own('bin/ollama'));
  });

  it('waits through the silence in which the server checks a model', async () => {
    const server = await foreignServer(['mistral']);
    machine.limits.silence = 1000;
    server.pullFault = () => ({ after: 10, until: sleep(2500) });
    expect(await host.requests.install()).toEqual({ ok: true });
  });

  it('on Windows runs the installer only when it is whole', async () => {
    // The search path ends in folders of this system, so that the executable's name with its backslashes is found as a file there.
    const executable = 'L\\Programs\\Ollama\\ollama.exe';
    Object.assign(machine.env, { LOCALAPPDATA: 'L', PATH: `:${machine.env.PATH}` });
    Object.assign(machine, { platform: 'win32', exists: (file: string) => existsSync(inFolder(`bin/${file}`)) });
    put(inFolder('quelle'), ollamaProgram(models));
    const installer = `#!/bin/sh\ncp '${inFolder('quelle')}' '${inFolder(`bin/${executable}`)}'; exit 3\n`;
    site.file = Buffer.from(installer);
    expect(await host.requests.install()).toEqual(failure(/ungewöhnlich klein/));
    site.file = Buffer.from(installer.padEnd(1_048_576, '#'));
    expect(await host.requests.install()).toEqual({ ok: true });
    expect(said()).toContain('Ollama wurde erfolgreich installiert und geprüft.');
  });

  it('on a Mac downloads nothing and leads to Ollama’s page', async () => {
    machine.platform = 'darwin';
    expect(await host.requests.install()).toEqual({ ok: true, notice: expect.stringContaining('noch nicht eingerichtet') });
    expect(opened).toEqual([`${site.url}/download/mac`]);
    expect(await host.requests.stop()).toEqual(failure(/Ollama\.app/));
  });
});

describe('the server', () => {
  beforeEach(() => put(inFolder('bin/ollama'), ollamaProgram(models)));

  it('is one process however slowly it starts, and that process is the one that is stopped', async () => {
    machine.env.GATE = inFolder('tor');
    hurry();
    const tooSlow = failure(/nicht rechtzeitig geantwortet.*Status prüfen/);
    expect(await Promise.all([host.requests.start(), host.requests.start()])).toEqual([tooSlow, tooSlow]);
    machine.pause = sleep;
    const again = host.requests.start();
    put(inFolder('tor'), '');
    expect(await again).toMatchObject({ ok: true });
    expect(await host.requests.start()).toEqual({ ok: true, alreadyRunning: true });
    expect(await host.requests.stop()).toEqual({ ok: true });
    expect([servers().length, existsSync(inFolder('ended')), (await host.requests.status()).running]).toEqual([1, false, false]);
  });

  it('is taken over after a crash of the studio, keeps its downloads, and asks nobody until the author signs in', async () => {
    put(inFolder('bin/ollama'), ollamaProgram(models).replace('echo $$ >>', 'echo "$$ $OLLAMA_NOPRUNE$OLLAMA_NO_CLOUD" >>'));
    await host.requests.start();
    const later = localModel({
      machine,
      window: () => ({ push: async () => {}, warn: async () => true }),
      dataFolder: inFolder('daten'),
      open: async () => {},
    });
    Object.assign(machine.env, { SIGNIN_SAYS: '', SIGNIN_CODE: '0' });
    expect(await later.requests.signin()).toEqual({ ok: true });
    expect(servers().map(line => line.split(' ')[1])).toEqual(['11', '1']);
    await later.leave();
    await vi.waitFor(async () => expect((await later.requests.status()).running).toBe(false), 20_000);
    expect(existsSync(inFolder('ended'))).toBe(false);
  });

  it('says at once why it can’t start', async () => {
    put(
      inFolder('bin/ollama'),
      '#!/bin/sh\n[ "$1" = serve ] || exit 0\necho "Error: mkdir /home/ilse/.ollama: permission denied" >&2; exit 1',
    );
    expect(await host.requests.start()).toEqual(failure(/„\.ollama“ nicht schreiben/));
  });

  it('is started anew after it has died', async () => {
    await host.requests.start();
    const pid = Number(servers()[0]);
    process.kill(pid, 'SIGKILL');
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), 20_000);
    expect([await host.requests.start(), servers().length]).toEqual([{ ok: true }, 2]);
  });

  it('is named when it hangs, without a new download', async () => {
    (await foreignServer()).hangs = true;
    machine.limits.reach = 20;
    hurry();
    expect(await host.requests.install()).toEqual(failure(/nicht mehr antwortet.*„Server stoppen“/));
    expect(existsSync(own(''))).toBe(false);
  });

  it('is not called stopped while it belongs to the system or comes back by itself', async () => {
    const server = await foreignServer();
    hurry();
    expect(await host.requests.stop()).toEqual(failure(/gehört dem System.*systemctl/));
    expect(readFileSync(inFolder('ended'), 'utf8')).toBe('-f ollama serve\n');
    const seconds: (() => unknown)[] = [() => server.stop(), () => {}, () => server.start(), () => server.stop()];
    machine.pause = async () => seconds.shift()?.();
    expect(await host.requests.stop()).toEqual(failure(/startet von selbst neu/));
    expect(await host.requests.stop()).toEqual({ ok: true });
  });

  it.each([
    ["You are already signed in as user 'ilse'", 0, { ok: true, alreadySignedIn: true, user: 'ilse' }, []],
    ['If your browser did not open, navigate to:\n  https://cloud.invalid/a', 0, { ok: true }, []],
    ['Navigate to (https://cloud.invalid/a).\nhttps://cloud.invalid/b', 0, { ok: true }, ['https://cloud.invalid/a']],
    ['Error: Post https://cloud.invalid/me failed', 1, failure(/^Error: Post/), []],
  ])('signs in with one browser page at most when it says %j', async (words, code, answer, addresses) => {
    await foreignServer();
    Object.assign(machine.env, { SIGNIN_SAYS: words, SIGNIN_CODE: String(code) });
    machine.pause = () => new Promise(() => {});
    expect([await host.requests.signin(), opened]).toEqual([answer, addresses]);
  });
});
