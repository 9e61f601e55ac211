/** Carries the page's requests to the maker's relay: one address, no redirects, no cache, every exchange bounded in time and size. */
import type { BuildSettings } from './build-settings';
import type { RelayBudget } from './published';

type Fields = Record<string, unknown>;

interface Exchange {
  body?: unknown;
  headers?: Record<string, string>;
  /** Milliseconds from the request to the answer's last byte. */
  timeLimit: number;
  /**
   * The message of the error thrown when `timeLimit` has run out.
   */
  tooLate: string;
}

/**
 * In bytes, as they come from `fetch`; exactly this many are still accepted.
 */
const MAX_ANSWER = 1_000_000;
/**
 * In UTF-8 bytes, for the prompt and the system prompt together.
 */
const MAX_TEXT = 120_000;

/**
 * Reads the body piece by piece so that an oversized or endless answer is dropped as soon as it
 * passes the limit, instead of being collected first. An answer without a body gives an empty
 * string.
 */
async function readAnswer(answer: Response): Promise<string> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of (answer.body ?? []) as AsyncIterable<Uint8Array>) {
    size += piece.length;
    if (size > MAX_ANSWER) throw new Error('Serverantwort zu groß.');
    pieces.push(piece);
  }
  return Buffer.concat(pieces).toString();
}

async function exchange(address: string, { body, headers, timeLimit, tooLate }: Exchange) {
  // Comes before the request, so nothing is sent when the build has an empty address or one with
  // plain HTTP.
  if (!address.startsWith('https://')) throw new Error('Diese Ausgabe der Tintenkate hat keinen Online-Dienst.');
  const waiting = new AbortController();
  const timer = setTimeout(() => waiting.abort(), timeLimit);
  try {
    const answer = await fetch(address, {
      method: body ? 'POST' : 'GET',
      headers: { ...headers, ...(body ? { 'Content-Type': 'application/json' } : {}) },
      body: body ? JSON.stringify(body) : undefined,
      redirect: 'error',
      cache: 'no-store',
      signal: waiting.signal,
    });
    // The body is read inside the `try`, so the timer still runs meanwhile and a connection that
    // breaks halfway gets the same message as one that never came about.
    return { ok: answer.ok, status: answer.status, text: await readAnswer(answer) };
  } catch (error) {
    // Asked first, because an abort also surfaces as an error from `fetch` or from the reading;
    // the signal tells that the time limit was the reason.
    if (waiting.signal.aborted) throw new Error(tooLate);
    // `fetch` says only "fetch failed" or "terminated"; the reason is in the cause.
    if (!(error instanceof TypeError)) throw error;
    const { code, message } = (error.cause ?? error) as NodeJS.ErrnoException;
    throw new Error(`Der Online-Dienst ist nicht erreichbar (${code ?? message}). Prüfe deine Internetverbindung.`);
  } finally {
    // A timer left behind would keep the process alive until it was due, up to 155 seconds.
    clearTimeout(timer);
  }
}

/**
 * Replaces the parser's error with the caller's message. The text `null` is valid JSON and gives
 * null, hence the `?.` and `?? {}` in the callers.
 */
function parsed(text: string, failure: string): Fields | null {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(failure);
  }
}

const counts = 'limitMicros spentMicros reservedMicros remainingMicros requests inputTokens outputTokens thinkingTokens legacyMicros';

/**
 * Checks every field, since the answer comes from the network as unknown data. The counts must be
 * whole and not negative, and the limit must also not be zero.
 */
function isBudget(value: unknown): value is RelayBudget {
  const budget = (value ?? {}) as Fields;
  return (
    budget.currency === 'EUR' &&
    budget.estimate === true &&
    typeof budget.month === 'string' &&
    typeof budget.resetAt === 'string' &&
    !Number.isNaN(Date.parse(budget.resetAt)) &&
    typeof budget.globalBlocked === 'boolean' &&
    typeof budget.paused === 'boolean' &&
    counts.split(' ').every(name => Number.isSafeInteger(budget[name]) && (budget[name] as number) >= 0) &&
    budget.limitMicros !== 0
  );
}

/**
 * Bytes are counted, not characters, so 60,000 umlauts already fill the limit. The model name
 * needs 1 to 100 small letters, digits, points or hyphens after `gemini-`; a prompt of blanks
 * alone is refused.
 */
function isSendable(model: unknown, prompt: unknown, systemPrompt: unknown): boolean {
  if (typeof model !== 'string' || typeof prompt !== 'string' || typeof systemPrompt !== 'string') return false;
  return /^gemini-[a-z0-9.-]{1,100}$/.test(model) && !!prompt.trim() && Buffer.byteLength(prompt + systemPrompt) <= MAX_TEXT;
}

/** The requests of `tintenkateGemini`. */
export function relayRequests({ TK_GEMINI_URL }: Pick<BuildSettings, 'TK_GEMINI_URL'>) {
  // Without a body this is a GET for the catalogue. The catalogue and the budget get 15 seconds, a
  // generated text 155.
  async function tkGeminiHttp(body?: Fields) {
    const { ok, status, text } = await exchange(TK_GEMINI_URL, {
      body,
      headers: { Accept: 'application/json' },
      timeLimit: !body || body.action === 'budget' ? 15_000 : 155_000,
      tooLate: 'Zeitlimit der Dazorurerev-KI erreicht.',
    });
    if (!text) throw new Error('Leere Serverantwort.');
    // Parsed before the status is looked at, because a failed request may carry its reason in
    // `error`. An HTML page with status 502 therefore ends here, with the 502 in the message.
    const answer = parsed(text, `Ungültige Serverantwort (HTTP ${status}).`);
    if (!ok) throw new Error((typeof answer?.error === 'string' && answer.error.slice(0, 400)) || `KI-Server HTTP ${status}`);
    return answer;
  }

  return {
    domain: () => (TK_GEMINI_URL ? new URL(TK_GEMINI_URL).hostname : null),
    models: () => tkGeminiHttp(),
    async budget() {
      const budget = (await tkGeminiHttp({ action: 'budget' }))?.budget;
      if (!isBudget(budget)) throw new Error('Ungültige Verbrauchsdaten vom Server.');
      return budget;
    },
    async generate(model: unknown, prompt: unknown, systemPrompt: unknown = '') {
      if (!isSendable(model, prompt, systemPrompt))
        throw new Error(
          'Der Text ist zu lang für die Online-KI (höchstens 120 KB), oder das Modell gibt es nicht mehr. ' +
            'Nimm einen kürzeren Abschnitt oder wähle unter „System“ ein anderes Modell.',
        );
      const answer = await tkGeminiHttp({ model, prompt, systemPrompt });
      // The relay must name the very model that was asked for; a reply from another one is
      // refused. The blanks around a reply are only ignored for this check and stay in the result.
      if (typeof answer?.reply !== 'string' || !answer.reply.trim() || answer.model !== model)
        throw new Error('Gemini hat keine gültige Antwort geliefert.');
      return answer.reply;
    },
  };
}

/** The request of `desktopAI`. `token` is empty in every run but a developer's. */
export function proxyRequests({ OPENAI_PROXY_URL }: Pick<BuildSettings, 'OPENAI_PROXY_URL'>, token: string) {
  async function askChatGPT(named: unknown, prompt: unknown, systemPrompt: unknown) {
    if (!token)
      throw new Error(
        'Cloud-KI derzeit nicht freigeschaltet. Für die Verkaufsversion ist eine serverseitige Benutzer-Authentifizierung erforderlich; im Entwicklungsmodus TINTENKATE_DEV_PROXY_TOKEN setzen.',
      );
    // An empty name falls back as well, not just a missing one.
    const model = named || 'gpt-4o';
    console.log(`[KI-Anfrage] Sende an Proxy: Modell=${model}`);
    const messages = [
      { role: 'system', content: systemPrompt || 'Du bist ein erfahrener Romanlektor und Co-Autor.' },
      { role: 'user', content: prompt },
    ];
    const { ok, status, text } = await exchange(OPENAI_PROXY_URL, {
      body: { model, messages, temperature: 0.7 },
      headers: { 'User-Agent': 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) TintenkateApp/2.0', 'X-Tintenkate-Token': token },
      timeLimit: 45_000,
      tooLate: 'Zeitüberschreitung: Nach 45 Sekunden keine Antwort.',
    });
    // The status comes before the parsing here, unlike in `tkGeminiHttp`, so an error page that
    // isn't JSON is still quoted with its first 150 characters.
    if (!ok) throw new Error(`Server antwortet mit Fehler ${status}: ${text.slice(0, 150)}`);
    const { error, choices } = parsed(text, `PHP-Fehler auf Webserver: ${text.slice(0, 150)}`) ?? {};
    // An object gives its `message`, or its whole JSON when that is missing or empty; a plain
    // string is shown as it is.
    if (error) throw new Error(String(typeof error === 'object' ? (error as Fields).message || JSON.stringify(error) : error));
    // Missing steps on this path end in undefined, which the next line turns into the error for an
    // answer without text.
    const content = (choices as { message?: Fields }[] | undefined)?.[0]?.message?.content;
    if (typeof content !== 'string' || !content.trim()) throw new Error('Keine Textantwort von ChatGPT erhalten.');
    return content.trim();
  }
  return { askChatGPT };
}
