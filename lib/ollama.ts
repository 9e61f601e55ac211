/** How one speaks with Ollama, the local model server. Page, host and browser service all do, each over its own connection. */

export const OLLAMA_PORT = 11434;
export const OLLAMA_NATIVE_URL = `http://127.0.0.1:${OLLAMA_PORT}`;

/** The model that the set-up offers first. */
export const DEFAULT_LOCAL_OLLAMA_MODEL = 'qwen3.5:9b';
/** The model of a request that names none, and of the fallback. */
export const OLLAMA_FALLBACK_MODEL = 'mistral:latest';

export interface ChatMessage {
  role: string;
  content: string;
}

/**
 * The body for `/api/chat`. Without these options the server keeps only the end of a long prompt and says nothing of it.
 * The context has one size for all requests, because every change makes the server load the model anew.
 */
export function localChatBody(model: string, messages: ChatMessage[]) {
  return { model, messages, stream: false, think: false, truncate: false, shift: false, options: { num_ctx: 16384 } };
}

/** The same for an answer that comes line by line and ends after `limit` tokens, about three characters each. */
export function growingChatBody(model: string, messages: ChatMessage[], limit: number) {
  const body = localChatBody(model, messages);
  return { ...body, stream: true, options: { ...body.options, num_predict: limit } };
}

/** One line of such an answer. */
export interface ChatLine {
  message?: { content?: unknown };
  done?: boolean;
  done_reason?: string;
  error?: unknown;
}

/** A model's text without its `<think>` blocks, also one that never ends or whose beginning the server has swallowed. */
export function withoutThoughts(text: string): string {
  return text
    .replace(/<think>.*?(<\/think>|$)/gis, '')
    .replace(/^.*<\/think>/is, '')
    .trim();
}

/** The reply in a successful answer of `/api/chat`. Throws a sentence for the author when it is empty or not whole. */
export function localChatReply(answer: unknown, model: string): string {
  const { message, done, done_reason } = (answer ?? {}) as { message?: { content?: unknown }; done?: unknown; done_reason?: unknown };
  if (done_reason === 'length')
    throw new Error(
      'Die Antwort des lokalen Modells fand kein Ende und ist abgebrochen. Versuche es noch einmal oder wähle ein anderes Modell.',
    );
  if (done === false)
    throw new Error(
      'Das lokale Modell hat seine Antwort abgebrochen. Versuche es noch einmal oder wähle unter „System“ ein anderes Modell.',
    );
  const reply = typeof message?.content === 'string' ? withoutThoughts(message.content) : '';
  if (!reply) throw new Error(`Keine Antwort von Ollama-Modell ${model} erhalten.`);
  return reply;
}

/** What the body of a failed answer says: its `error`, else its `message`, else the text itself. */
export function failureDetail(body: string): string {
  try {
    const { error, message } = JSON.parse(body);
    const detail = error || message || body;
    return typeof detail === 'string' ? detail : JSON.stringify(detail);
  } catch {
    return body.trim();
  }
}

const chatAdvice: [RegExp, string][] = [
  [/model .* not found/i, 'Das Modell ist noch nicht installiert. Lade es unter „System“ herunter oder wähle dort ein anderes.'],
  [
    /memory|terminated|unexpectedly stopped/i,
    'Vermutlich reicht der Arbeitsspeicher nicht. Schließe andere Programme oder wähle unter „System“ ein kleineres Modell.',
  ],
  [/busy|too many/i, 'Der Server ist ausgelastet. Versuche es gleich noch einmal.'],
];

/** A failed answer of `/api/chat` as a sentence for the author. It keeps status and detail, from which callers tell a busy server. */
export function localChatFailure(status: number, body: string): string {
  const detail = failureDetail(body);
  if (status === 400 && /context/i.test(detail))
    return 'Der Text ist zu lang für das lokale Modell. Versuche es mit einem kürzeren Abschnitt.';
  const advice = chatAdvice.find(([sign]) => sign.test(detail))?.[1];
  return `Ollama Server meldet HTTP ${status}${detail && `: ${detail}`}${advice ? `\n${advice}` : ''}`;
}

/** One line of the answer of `/api/pull`. Only the status "success" means that the model is installed. */
export interface PullLine {
  status?: string;
  digest?: string;
  total?: number;
  completed?: number;
  error?: string;
}

/** Null for a line that is no JSON object. */
export function parseLine<Line = PullLine>(line: string): Line | null {
  try {
    const value = JSON.parse(line);
    return typeof value === 'object' ? value : null;
  } catch {
    return null;
  }
}

/** The lines of a stream that are not blank, wherever its pieces end: in a line or inside a character. */
export async function* linesOf(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let rest = '';
  for await (const piece of pieces) {
    const lines = (rest + decoder.decode(piece, { stream: true })).split('\n');
    rest = lines.pop()!;
    yield* lines.filter(line => line.trim());
  }
  rest += decoder.decode();
  if (rest.trim()) yield rest;
}

const PULL_UNCONFIRMED = 'Ollama hat den Download nicht als erfolgreich bestätigt.';
export const PULL_BROKEN = 'Die Verbindung zu Ollama ist während des Downloads abgerissen.';
const PULL_HANGS = 'Zeitüberschreitung beim Laden des Ollama-Modells: Es kommt nichts mehr an.';

/** So much stays free for the author's books. */
const reserve = 5e9;
const gigabytes = (bytes: number) => `${(bytes / 1e9).toLocaleString('de-DE', { maximumFractionDigits: 1 })} GB`;

export interface PullWatcher {
  /** Every line, once it is known that the download may go on. */
  line(line: PullLine): void;
  /** Free bytes where models lie; null when nobody knows. */
  room(): Promise<number | null>;
  /** Has the unfinished file of a layer removed, which would keep the disk full. */
  forget(digest: string): unknown;
  /** Milliseconds without anything new after which a download hangs. The server goes on sending lines all the while. */
  patience?: number;
}

/** Reads the answer of `/api/pull` to its end. Resolves only when the server has said "success"; leaving early ends the download. */
export async function followPull(pieces: AsyncIterable<Uint8Array>, watcher: PullWatcher) {
  const layer = { digest: '', completed: -1 };
  try {
    await readPull(pieces, watcher, layer);
  } catch (error) {
    // By now the server no longer writes.
    if (layer.digest && noRoom.test(String(error))) await watcher.forget(layer.digest);
    throw error;
  }
}

async function readPull(
  pieces: AsyncIterable<Uint8Array>,
  { line: tell, room, patience = 120_000 }: PullWatcher,
  layer: { digest: string; completed: number },
) {
  let movedAt = Date.now();
  let isConfirmed = false;
  /** What has been said of the layer since it was at its highest. */
  const said = new Set<number>();
  for await (const text of linesOf(pieces)) {
    const line = parseLine(text);
    if (!line) throw new Error('Ungültige Antwort im Ollama-Download-Stream.');
    const { error, status, digest = '', total = 0, completed = 0 } = line;
    if (error) throw new Error(error);
    isConfirmed ||= status === 'success';
    const isNext = digest !== layer.digest;
    if (!total || isNext || completed > layer.completed) {
      Object.assign(layer, { digest, completed });
      said.clear();
    }
    // After broken connections the server takes back what they had loaded: `completed` falls, and the download goes on from there.
    if (!said.has(completed)) movedAt = Date.now();
    else if (Date.now() - movedAt > patience) throw new Error(PULL_HANGS);
    said.add(completed);
    const free = isNext && total ? await room() : null;
    if (free !== null && free - (total - completed) < reserve) throw new Error(tooLittleRoom(total - completed, free));
    tell(line);
  }
  if (!isConfirmed) throw new Error(PULL_UNCONFIRMED);
}

const tooLittleRoom = (needed: number, free: number) =>
  `Zu wenig Platz: Das Modell braucht noch ${gigabytes(needed)}, frei sind ${gigabytes(free)}, und ${gigabytes(reserve)} bleiben für deine Bücher.`;

const noRoom = /no space|not enough space|disk full|Zu wenig Platz/i;
/** What a failed download says, in the server's own words: the disk that it speaks of is not that of the books. */
export const wordsOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
export const isTooOld = (error: unknown) => /newer version|zu alt/i.test(wordsOf(error));
const again = 'Prüfe deine Internetverbindung und starte den Download erneut; er setzt dort fort, wo er stand.';

/** What the server says about a failed download, what that means, and what the author can do. */
const pullFailures: [sign: RegExp, reason: string | null, advice: string][] = [
  [/Zu wenig Platz/, null, 'Schaffe Platz auf der Festplatte und starte den Download erneut.'],
  // A sentence of our own; the server's have no full stop.
  [/\.$/, null, again],
  [noRoom, 'Auf der Festplatte ist kein Platz mehr für das Modell.', 'Schaffe Platz und starte den Download erneut.'],
  [/newer version/i, 'Dein Ollama ist für dieses Modell zu alt.', 'Klicke auf „Ollama installieren“: Das holt die neueste Version.'],
  [/file does not exist|not found|invalid model name/i, 'Dieses Modell gibt es bei Ollama nicht mehr.', 'Wähle ein anderes Modell.'],
  [
    /permission denied|operation not permitted/i,
    'Ollama darf in seinen Ordner für Modelle nicht schreiben.',
    'Vermutlich gehört er einem anderen Benutzer dieses Rechners.',
  ],
  [/dial tcp|lookup|no such host|unreachable|refused|certificate|tls/i, 'Ollama erreicht seinen Server im Internet nicht.', again],
  [/max retries|EOF|reset|timeout|stalled/i, 'Der Download ist abgerissen.', again],
];

/** A failed download in one sentence for the author, and her next step. */
export function explainPull(error: unknown): { reason: string; advice: string } {
  const reason = wordsOf(error);
  const [, known, advice] = pullFailures.find(([sign]) => sign.test(reason)) ?? [null, 'Ollama hat den Download abgebrochen.', again];
  return { reason: known ?? reason, advice };
}
