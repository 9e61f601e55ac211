/** The local road: straight from the window to the Ollama server on this machine. */
import { localChatBody, localChatFailure, localChatReply, OLLAMA_FALLBACK_MODEL, OLLAMA_NATIVE_URL } from '../../lib/ollama';
import { type InstalledModel, isCatalogLocalModel, isLocalInstalledModel } from './catalogue';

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

/** Asks a model of the catalogue and waits up to ten minutes, which a long text can take on a small machine. */
export async function callDirectOllama(name: string, prompt: string, systemPrompt: string): Promise<string> {
  const model = name.replace(/^ollama:/, '') || OLLAMA_FALLBACK_MODEL;
  if (!isCatalogLocalModel(model)) throw new Error(NOT_IN_CATALOGUE);
  const body = localChatBody(model, [
    { role: 'system', content: systemPrompt || 'Du bist ein erfahrener Romanautor und Lektor.' },
    { role: 'user', content: prompt },
  ]);
  const waiting = new AbortController();
  const timer = setTimeout(() => waiting.abort(), 600_000);
  try {
    const answer = await sendToOllama('POST', '/api/chat', body, waiting.signal);
    if (!answer.ok) throw new Error(localChatFailure(answer.status, await answer.text().catch(() => '')));
    const content = await answer.json().catch(cause => {
      throw new Error('Die Antwort des lokalen Servers kam nicht lesbar an. Versuche es noch einmal.', { cause });
    });
    return localChatReply(content, model);
  } catch (error) {
    if (!waiting.signal.aborted) throw error;
    throw new Error(
      'Das lokale Modell hat in zehn Minuten nicht geantwortet. Versuche es mit einem kürzeren Abschnitt oder wähle unter „System“ ein kleineres Modell.',
    );
  } finally {
    clearTimeout(timer);
  }
}
