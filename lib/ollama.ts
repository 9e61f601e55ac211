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
    throw new Error('Die Antwort des lokalen Modells wurde zu lang und ist abgebrochen. Versuche es mit einem kürzeren Abschnitt.');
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

export const PULL_UNCONFIRMED = 'Ollama hat den Download nicht als erfolgreich bestätigt.';
export const PULL_BROKEN = 'Die Verbindung zu Ollama ist während des Downloads abgerissen.';

/** Why a download failed, in the server's own words: the disk that it speaks of is not that of the books. */
export const pullFailure = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** What the author can do after a model's download has failed for this reason. */
export function pullAdvice(reason: string): string {
  if (/no space|not enough space|disk full/i.test(reason)) return 'Schaffe Platz auf der Festplatte und starte den Download erneut.';
  if (/newer version/i.test(reason)) return 'Dieses Modell braucht ein neueres Ollama. Aktualisiere Ollama oder wähle ein anderes Modell.';
  return 'Prüfe deine Internetverbindung und starte den Download erneut; er setzt dort fort, wo er stand.';
}
