/** The host's requests to a running server. They use `node:http`, because `fetch` gives up after five silent minutes. */
import http from 'node:http';
import { text } from 'node:stream/consumers';
import { failureDetail, linesOf, PULL_BROKEN, PULL_UNCONFIRMED, type PullLine, parseLine } from '../../lib/ollama';
import type { Machine, Report } from './machine';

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

async function lastWordOfPull(answer: http.IncomingMessage, name: string, report: Report): Promise<PullLine> {
  let outcome: PullLine = {};
  for await (const received of linesOf(answer)) {
    const line = parseLine(received) ?? {};
    if (line.error || (line.status === 'success' && !outcome.error)) outcome = line;
    if (line.total && line.completed) report.progress(Math.round((line.completed / line.total) * 100), `Lade ${name}...`);
    if (line.status?.startsWith('verifying')) {
      // No byte comes while the server hashes gigabytes.
      answer.socket?.setTimeout(0);
      report.progress(100, `Prüfe ${name}...`);
    }
  }
  return outcome;
}

/** Has the server download a model. Resolves only when the server has said "success". */
export async function pullOllamaModel(machine: Machine, name: string, report: Report) {
  const broken = (error: unknown) => Promise.reject(error instanceof Silence ? error : new Error(PULL_BROKEN, { cause: error }));
  const tooSilent = 'Zeitüberschreitung beim Laden des Ollama-Modells.';
  const answer = await request(machine, '/api/pull', machine.limits.silence, tooSilent, { model: name, name }).catch(broken);
  if (Math.floor(answer.statusCode! / 100) !== 2)
    throw new Error(`Ollama antwortet mit HTTP ${answer.statusCode}: ${failureDetail(await text(answer).catch(broken)).slice(0, 250)}`);
  const { status, error } = await lastWordOfPull(answer, name, report).catch(broken);
  if (error || status !== 'success') throw new Error(error || PULL_UNCONFIRMED);
}
