/** The host's requests to a running server. They use `node:http`, because `fetch` gives up after five silent minutes. */
import http from 'node:http';
import { text } from 'node:stream/consumers';
import { failureDetail, followPull, PULL_BROKEN } from '../../lib/ollama';
import type { Machine, Report } from './machine';
import { forgetUnfinished, freeForModels } from './model-files';

class Silence extends Error {}

/** Sends a request, as POST when it has a body. After `limit` silent milliseconds it, or the reading of its answer, fails with `tooSilent`. */
function request({ port }: Machine, path: string, limit: number, tooSilent: string, body?: unknown): Promise<http.IncomingMessage> {
  return new Promise((resolve, reject) => {
    const post = body ? { method: 'POST', headers: { 'Content-Type': 'application/json' } } : {};
    let answer: http.IncomingMessage | undefined;
    const sent = http.request({ host: '127.0.0.1', port, path, agent: false, timeout: limit, ...post }, got => resolve((answer = got)));
    sent.on('timeout', () => (answer ?? sent).destroy(new Silence(tooSilent)));
    sent.on('error', reject).end(body ? JSON.stringify(body) : undefined);
  });
}

/** `stuck`: something holds the port, but no model list comes from it. */
export async function serverState(machine: Machine): Promise<'running' | 'stuck' | 'absent'> {
  try {
    const answer = await request(machine, '/api/tags', machine.limits.reach, '');
    answer.destroy();
    return answer.statusCode === 200 ? 'running' : 'stuck';
  } catch (error) {
    return error instanceof Silence ? 'stuck' : 'absent';
  }
}

export const isOllamaRunning = async (machine: Machine) => (await serverState(machine)) === 'running';

/** The names of the installed models, in the server's order. */
export async function getInstalledOllamaModels(machine: Machine): Promise<string[]> {
  const answer = await request(machine, '/api/tags', machine.limits.list, 'Zeitüberschreitung beim Abrufen der Ollama-Modellliste.');
  const list = await text(answer);
  if (answer.statusCode !== 200) throw new Error(`Ollama-Modellliste antwortet mit HTTP ${answer.statusCode}.`);
  const { models } = JSON.parse(list);
  return Array.isArray(models) ? models.map(model => String(model?.name ?? '')) : [];
}

const downloads = new Set<http.IncomingMessage>();

/** Ends the host's own downloads. Their server may only end a moment later: it may damage what it has loaded. */
export function endPulls() {
  for (const download of downloads) download.destroy();
}

/** Has the server download a model. Resolves only when the server has said "success". */
export async function pullOllamaModel(machine: Machine, name: string, report: Report) {
  const broken = (error: unknown) => Promise.reject(error instanceof Silence ? error : new Error(PULL_BROKEN, { cause: error }));
  const tooSilent = 'Zeitüberschreitung beim Laden des Ollama-Modells.';
  const answer = await request(machine, '/api/pull', machine.limits.silence, tooSilent, { model: name, name }).catch(broken);
  if (Math.floor(answer.statusCode! / 100) !== 2)
    throw new Error(failureDetail(await text(answer).catch(broken)) || `HTTP ${answer.statusCode}`);
  async function* pieces() {
    try {
      yield* answer;
    } catch (error) {
      await broken(error);
    }
  }
  downloads.add(answer);
  try {
    await followPull(pieces(), {
      line({ status, total, completed }) {
        if (total && completed) report.progress(Math.round((completed / total) * 100), `Lade ${name}...`);
        if (!status?.startsWith('verifying')) return;
        // No byte comes while the server hashes gigabytes.
        answer.socket?.setTimeout(0);
        report.progress(100, `Prüfe ${name}...`);
      },
      room: () => freeForModels(machine),
      forget: digest => forgetUnfinished(machine, digest),
      patience: machine.limits.silence,
    });
  } finally {
    downloads.delete(answer);
  }
}
