/** Has the local server download a model, and follows it. */
import { failureDetail, linesOf, PULL_BROKEN, PULL_UNCONFIRMED, parseLine } from '../../lib/ollama';
import { sendToOllama } from '../routing/local';

export interface PullWatcher {
  /** `layer` is the percentage of the piece that is loading; `shown` that of the bar, which never falls and stays below the end. */
  progress(shown: number, layer: number): void;
  /** A step without a measure, in the server's words. */
  status(status: string): void;
}

async function* piecesOf(body: ReadableStream<Uint8Array>) {
  const reader = body.getReader();
  try {
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) yield piece.value;
  } catch (cause) {
    throw new Error(PULL_BROKEN, { cause });
  } finally {
    reader.cancel().catch(() => {});
  }
}

/** Resolves only when the server has said "success". It has no time limit. */
export async function pullModel(name: string, watcher: PullWatcher) {
  const answer = await sendToOllama('POST', '/api/pull', { model: name, name, stream: true });
  if (!answer.ok) {
    const detail = failureDetail(await answer.text().catch(() => ''));
    throw new Error(`Ollama Download fehlgeschlagen (HTTP ${answer.status})${detail && `: ${detail}`}`);
  }
  if (!answer.body) throw new Error('Ollama hat keinen Download-Stream geliefert.');
  let isConfirmed = false;
  let shown = 5;
  let lastStatus = '';
  for await (const text of linesOf(piecesOf(answer.body))) {
    const line = parseLine(text);
    if (!line) throw new Error('Ungültige Antwort im Ollama-Download-Stream.');
    const { error, status, total = 0, completed = 0 } = line;
    if (error) throw new Error(error);
    isConfirmed ||= status === 'success';
    if (total > 0 && Number.isFinite(completed)) {
      const layer = Math.min(100, Math.max(0, Math.round((completed / total) * 100)));
      shown = Math.max(shown, Math.floor(layer * 0.9));
      watcher.progress(shown, layer);
    } else if (status && status !== lastStatus) watcher.status((lastStatus = status));
  }
  if (!isConfirmed) throw new Error(PULL_UNCONFIRMED);
}
