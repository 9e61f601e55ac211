/** Questions to language models and the one request for a picture, with the keys of the request or of the settings. */
import { type ChatMessage, localChatBody, localChatReply, withoutThoughts } from '../lib/ollama';
import { ask, pathSegment, type Servers } from './outside';
import { type Fields, isRecord, storedKey } from './settings';

/** A request that lacks something; it is answered with 400. */
export class BadRequest extends Error {}

interface Asking {
  settings: Fields;
  servers: Servers;
  signal: AbortSignal;
}

interface Question extends Asking {
  key: string;
  model: string;
  prompt: string;
  system: string;
  messages: ChatMessage[];
}

interface Provider {
  name: string;
  request(question: Question): { address: string; headers: Record<string, string>; body: object };
  reply(answer: unknown): string;
  /** Why the provider has written nothing, where it says so. */
  reason(answer: unknown): unknown;
  /** For a failure that comes without a text. */
  failure(status: number): string;
}

/** What lies at this path in an answer of any shape. */
const at = (value: unknown, ...path: (string | number)[]) => path.reduce((inner, step) => (inner as Fields | null)?.[step], value);
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const errorOf = (answer: unknown) => textOf(at(answer, 'error', 'message')) || textOf(at(answer, 'error'));

function joinedParts(parts: unknown, isSaid: (part: Fields) => boolean): string {
  const said = Array.isArray(parts) ? parts.filter(isRecord).filter(isSaid) : [];
  return said.map(part => textOf(part.text)).join('');
}

const firstChoice = {
  reply: (answer: unknown) => textOf(at(answer, 'choices', 0, 'message', 'content')),
  reason: () => null,
};

const providers: Record<string, Provider> = {
  gemini: {
    name: 'Gemini',
    request: ({ servers, key, model, prompt, system }) => ({
      address: `${servers.gemini}/v1beta/models/${pathSegment(model)}:generateContent`,
      headers: { 'x-goog-api-key': key },
      body: {
        contents: [{ role: 'user', parts: [{ text: prompt }] }],
        ...(system && { systemInstruction: { parts: [{ text: system }] } }),
      },
    }),
    reply: answer => joinedParts(at(answer, 'candidates', 0, 'content', 'parts'), part => !part.thought),
    reason: answer => at(answer, 'promptFeedback', 'blockReason') ?? at(answer, 'candidates', 0, 'finishReason'),
    failure: () => 'Gemini Fehler',
  },
  openai: {
    name: 'OpenAI',
    request({ settings, model, messages }) {
      const address = textOf(settings.openaiProxyUrl);
      if (!address) throw new Error('Für OpenAI fehlt in den Einstellungen die Adresse des Proxys (openaiProxyUrl).');
      return { address, headers: { 'X-Tintenkate-Token': storedKey(settings, 'openaiProxyToken') }, body: { model, messages } };
    },
    ...firstChoice,
    failure: () => 'Der Proxy hat von OpenAI keine Antwort bekommen.',
  },
  claude: {
    name: 'Claude',
    request: ({ servers, key, model, prompt, system }) => ({
      address: `${servers.claude}/v1/messages`,
      headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
      body: { model, max_tokens: 4096, ...(system && { system }), messages: [{ role: 'user', content: prompt }] },
    }),
    reply: answer => joinedParts(at(answer, 'content'), block => block.type === 'text'),
    reason: answer => at(answer, 'stop_reason'),
    failure: () => 'Claude Fehler',
  },
  deepseek: {
    name: 'DeepSeek',
    request: ({ servers, key, model, messages }) => ({
      address: `${servers.deepseek}/chat/completions`,
      headers: { Authorization: `Bearer ${key}` },
      body: { model: model || 'deepseek-chat', messages, stream: false },
    }),
    ...firstChoice,
    failure: status => `DeepSeek Fehler (HTTP ${status})`,
  },
};

async function askProvider(provider: Provider, question: Question): Promise<string> {
  const { address, ...request } = provider.request(question);
  const { ok, status, text } = await ask(address, { ...request, signal: question.signal });
  const answer = JSON.parse(text);
  if (!ok || at(answer, 'error')) throw new Error(errorOf(answer) || provider.failure(status));
  const reply = withoutThoughts(provider.reply(answer));
  if (reply) return reply;
  const reason = textOf(provider.reason(answer));
  throw new Error(`Keine Textantwort von ${provider.name} erhalten${reason && ` (${reason})`}.`);
}

async function askLocalModel({ servers, model, messages, signal }: Question): Promise<string> {
  const { ok, text } = await ask(`${servers.ollama}/api/chat`, { body: localChatBody(model, messages), signal });
  const answer = JSON.parse(text);
  if (!ok) throw new Error(errorOf(answer) || 'Ollama Fehler');
  return localChatReply(answer, model);
}

/** The reply of the model that the request names. An empty or blocked one is a failure. */
export async function handleChat(request: Fields, asking: Asking): Promise<string> {
  const [name, prompt, system] = [textOf(request.provider), textOf(request.prompt), textOf(request.systemPrompt)];
  const messages = [...(system ? [{ role: 'system', content: system }] : []), { role: 'user', content: prompt }];
  const key = textOf(request.apiKey) || storedKey(asking.settings, name);
  const question = { ...asking, key, model: textOf(request.model), prompt, system, messages };
  if (name === 'ollama') return askLocalModel(question);
  if (!key) throw new Error(`Kein API-Schlüssel für ${name.toUpperCase() || 'Provider'} gefunden.`);
  if (!Object.hasOwn(providers, name)) throw new Error(`Unbekannter Provider: ${name}`);
  return askProvider(providers[name]!, question);
}

/** The picture for the request's prompt, as a data URL. */
export async function handleImage(request: Fields, { settings, servers, signal }: Asking): Promise<string> {
  if (request.provider !== 'cloudflare') throw new BadRequest(`Unbekannter Bild-Provider: ${textOf(request.provider)}`);
  const token = textOf(request.apiToken) || storedKey(settings, 'cloudflareToken');
  if (!token) throw new BadRequest('Kein Cloudflare Workers AI API-Token gefunden.');
  const account = textOf(request.accountId) || storedKey(settings, 'cloudflareAccountId');
  if (!account) throw new BadRequest('Keine Cloudflare Account ID gefunden.');
  const model = (textOf(request.model) || '@cf/black-forest-labs/flux-1-schnell').split('/').map(pathSegment).join('/');

  const { ok, status, text } = await ask(`${servers.cloudflare}/client/v4/accounts/${pathSegment(account)}/ai/run/${model}`, {
    headers: { Authorization: `Bearer ${token}` },
    body: { prompt: request.prompt, steps: 8 }, // the model refuses a `seed`
    signal,
  });
  const answer = JSON.parse(text);
  if (!ok || at(answer, 'success') === false)
    throw new Error(textOf(at(answer, 'errors', 0, 'message')) || errorOf(answer) || `Cloudflare Bild-KI: HTTP ${status}`);
  const image = textOf(at(answer, 'result', 'image')) || textOf(at(answer, 'image'));
  if (!image) throw new Error('Cloudflare hat keine Bilddaten zurückgegeben.');
  return `data:image/jpeg;base64,${image}`;
}
