/** Has the local server download a model, and follows it. */
import { failureDetail, followPull, PULL_BROKEN } from '../../lib/ollama';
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

const downloads = new Set<AbortController>();

/** Ends all downloads, which must happen before their server ends: it may damage what it has loaded. */
export function endPulls() {
  for (const download of downloads) download.abort();
}

/** Resolves only when the server has said "success". It has no time limit but that for a download that hangs. */
export async function pullModel(name: string, watcher: PullWatcher) {
  const download = new AbortController();
  downloads.add(download);
  try {
    const answer = await sendToOllama('POST', '/api/pull', { model: name, name, stream: true }, download.signal);
    if (!answer.ok) throw new Error(failureDetail(await answer.text().catch(() => '')) || `HTTP ${answer.status}`);
    if (!answer.body) throw new Error('Ollama hat keinen Download-Stream geliefert.');
    let shown = 5;
    let lastStatus = '';
    await followPull(piecesOf(answer.body), {
      line({ status, total = 0, completed = 0 }) {
        if (total > 0 && Number.isFinite(completed)) {
          const layer = Math.min(100, Math.max(0, Math.round((completed / total) * 100)));
          shown = Math.max(shown, Math.floor(layer * 0.9));
          watcher.progress(shown, layer);
        } else if (status && status !== lastStatus) watcher.status((lastStatus = status));
      },
      room: async () => (await window.desktopSystem?.getHardwareInfo().catch(() => null))?.disk.free || null,
      forget: digest => window.desktopOllama?.forget(digest),
    });
  } finally {
    downloads.delete(download);
  }
}
