/** The local road: straight from the window to the Ollama server on this machine. */
import { untilAborted } from '../../lib/async/abortable';
import { Queue } from '../../lib/async/queue';
import {
  type ChatLine,
  growingChatBody,
  linesOf,
  localChatFailure,
  OLLAMA_FALLBACK_MODEL,
  OLLAMA_NATIVE_URL,
  parseLine,
  withoutThoughts,
} from '../../lib/ollama';
import type { AiRequest } from '../published';
import { type InstalledModel, isCatalogLocalModel, isLocalInstalledModel } from './catalogue';
import { repetitionStart } from './repetition';

/** After so many new characters an answer is searched for a loop. */
const LOOK_EVERY = 600;
/** A shorter prompt is not what a model needs ten minutes for. */
const LONG_PROMPT = 4000;

export interface LocalRequest extends AiRequest {
  /** The most tokens that the answer may have. */
  limit: number;
}

export const NO_SERVER =
  'Der lokale Ollama-Server ist nicht erreichbar. Klicke unter „System“ auf „Server starten“, beim ersten Mal auf „Ollama installieren“.';
export const NOT_IN_CATALOGUE = 'Dieses Ollama-Modell ist nicht im lokalen Dazorurerev-Katalog freigegeben.';

/** Sends JSON to the server. Rejects in German when nobody answers. */
export function sendToOllama(method: string, path: string, body: unknown, signal?: AbortSignal): Promise<Response> {
  const headers = { 'Content-Type': 'application/json' };
  return fetch(OLLAMA_NATIVE_URL + path, { method, headers, body: JSON.stringify(body), signal }).catch(cause => {
    throw new Error(NO_SERVER, { cause });
  });
}

/** The models that lie on this machine, in the server's order. Rejects in German when the server doesn't name them in time. */
export async function installedLocalModels(timeLimit = 5000): Promise<InstalledModel[]> {
  const signal = AbortSignal.timeout(timeLimit);
  const answer = await fetch(`${OLLAMA_NATIVE_URL}/api/tags`, { cache: 'no-store', signal }).catch(cause => {
    throw new Error('Der Server antwortet nicht.', { cause });
  });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const list = await answer.json().catch(cause => {
    throw new Error('Die Antwort des Servers ist nicht lesbar.', { cause });
  });
  return Array.isArray(list?.models) ? list.models.filter(isLocalInstalledModel) : [];
}

/** A local model answers one question at a time. Those that wait here can be taken back, and their ten minutes haven't begun. */
const turns = new Queue();

/** Why an answer is not the whole one. */
const causes = {
  endless: 'Die KI hat kein Ende gefunden.',
  gone: 'Das lokale Modell wurde mittendrin beendet.',
  late: 'Sie war nach zehn Minuten noch nicht fertig.',
};

/** What a model has written so far. */
interface Growing {
  text: string;
  /** Null once it is whole. */
  cutBy: keyof typeof causes | null;
}

/** Reads until the model has ended, or has begun to repeat itself; leaving the stream makes the server stop it. */
async function receive(answer: Response, reply: Growing) {
  let lookedAt = 0;
  for await (const line of linesOf(answer.body!)) {
    const part = parseLine<ChatLine>(line);
    if (part?.error) throw new Error(localChatFailure(500, line));
    if (typeof part?.message?.content === 'string') reply.text += part.message.content;
    if (part?.done && part.done_reason !== 'length') reply.cutBy = null;
    if (part?.done) return;
    if (reply.text.length < lookedAt + LOOK_EVERY) continue;
    lookedAt = reply.text.length;
    if (repetitionStart(reply.text) < lookedAt) return;
  }
}

function whyNoneInTime(prompt: string): string {
  const shorter = prompt.length > LONG_PROMPT ? 'Versuche es mit einem kürzeren Abschnitt oder wähle' : 'Wähle';
  return `Das lokale Modell hat in zehn Minuten nicht geantwortet. ${shorter} unter „System“ ein kleineres Modell.`;
}

/**
 * Asks a model of the catalogue and waits up to ten minutes, which a long text can take on a small machine. Of an answer that finds no end
 * or breaks off, what has come counts, up to its first repetition.
 */
export async function callDirectOllama(name: string, prompt: string, systemPrompt: string, request: LocalRequest): Promise<string> {
  const model = name.replace(/^ollama:/, '') || OLLAMA_FALLBACK_MODEL;
  if (!isCatalogLocalModel(model)) throw new Error(NOT_IN_CATALOGUE);
  const messages = [
    { role: 'system', content: systemPrompt || 'Du bist ein erfahrener Romanautor und Lektor.' },
    { role: 'user', content: prompt },
  ];
  const turn = turns.add(() => (request.signal?.aborted ? '' : ask(growingChatBody(model, messages, request.limit), request)));
  return untilAborted(request.signal, turn);
}

async function ask(body: ReturnType<typeof growingChatBody>, { signal, onCutOff }: LocalRequest): Promise<string> {
  const time = new AbortController();
  const timer = setTimeout(() => time.abort(), 600_000);
  const reply: Growing = { text: '', cutBy: 'endless' };
  try {
    const answer = await sendToOllama('POST', '/api/chat', body, AbortSignal.any([time.signal, ...(signal ? [signal] : [])]));
    if (!answer.ok) throw new Error(localChatFailure(answer.status, await answer.text().catch(() => '')));
    await receive(answer, reply);
  } catch (error) {
    if (!withoutThoughts(reply.text)) {
      if (time.signal.aborted) throw new Error(whyNoneInTime(body.messages[1]!.content));
      // The connection broke, and the browser says so in English.
      throw error instanceof TypeError ? new Error(`${causes.gone} Versuche es noch einmal.`, { cause: error }) : error;
    }
    reply.cutBy = time.signal.aborted ? 'late' : 'gone';
    console.warn('[KI] Die Antwort ist abgebrochen:', error);
  } finally {
    clearTimeout(timer);
  }
  const text = withoutThoughts(reply.cutBy ? reply.text.slice(0, repetitionStart(reply.text)) : reply.text);
  if (!text) throw new Error(`Keine Antwort von Ollama-Modell ${body.model} erhalten.`);
  if (reply.cutBy) onCutOff?.(`✂ Hier bricht die Antwort ab: ${causes[reply.cutBy]}`);
  return text;
}
