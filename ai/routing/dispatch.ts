/** Takes a request to its model. Relay and local server never answer for each other. */
import { untilAborted } from '../../lib/async/abortable';
import { OLLAMA_FALLBACK_MODEL } from '../../lib/ollama';
import { publish } from '../../lib/publish';
import { studioKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { byId } from '../../lib/ui/dom';
import type { AiRequest, AiTask } from '../published';
import { callDirectOllama, type LocalRequest } from './local';
import { log, updateCoachBadge } from './news';
import { callManagedGemini } from './relay';
import { aiChoiceFor, GEMINI_DEFAULT, setting } from './routes';

const DEFAULT_SYSTEM_PROMPT = 'Du bist ein erfahrener Romanlektor und Co-Autor.';

/** The provider as the roads are named; none means the local server. */
export const plainProvider = (provider: string) => provider.trim().toLowerCase() || 'ollama';

export const unsupported = (provider: string) => `Nicht unterstützter KI-Anbieter: ${provider}`;

/** The most tokens that an answer of a local model may have: far more than its task needs, and the end of one that finds none itself. */
const answerLimits: Record<AiTask, number> = {
  novel: 6000,
  lektor: 6000,
  codex: 2500,
  continuity: 4000,
  drama: 4000,
  research: 4000,
  ghostwriter: 500,
  chat: 4000,
};

/** Models answer a German text in English now and then, so every request with a role asks for German. */
const inGerman = (role: string) => (!role || /auf deutsch/i.test(role) ? role : `${role.trim()}\nAntworte auf Deutsch.`);

/** One request to the relay or the local server, without any fallback. */
export async function executeAiRequest(
  named: string,
  namedModel: string,
  prompt: string,
  systemPrompt: string,
  request: LocalRequest = { limit: answerLimits.chat },
): Promise<string> {
  const provider = plainProvider(named);
  const given = namedModel.trim() || (provider === 'gemini' ? GEMINI_DEFAULT : OLLAMA_FALLBACK_MODEL);
  const model = given.startsWith(`${provider}:`) ? given.slice(provider.length + 1) : given;
  console.info(`[KI] Anfrage an ${provider} / ${model}`);
  if (provider === 'gemini') return untilAborted(request.signal, callManagedGemini(model, prompt, inGerman(systemPrompt)));
  if (provider === 'ollama') return callDirectOllama(model, prompt, inGerman(systemPrompt), request);
  throw new Error(unsupported(provider));
}

const mayFallBack = () => byId<HTMLInputElement>('checkEnableOllamaFallback')?.checked ?? setting(studioKeys.aiFallback) !== 'false';

async function fallBack(
  provider: string,
  model: string,
  failure: string,
  prompt: string,
  systemPrompt: string,
  request: LocalRequest,
): Promise<string> {
  const name = provider.toUpperCase();
  const reason = `${name} / ${model}: ${failure}`;
  console.warn('[KI-Fallback]', reason);
  log(`⚠️ ${name} nicht erreichbar (${failure}) ➔ Springe auf lokales Mistral (Ollama) ein!`);
  publish({ lastAiFallbackReason: reason });
  const reply = await executeAiRequest('ollama', OLLAMA_FALLBACK_MODEL, prompt, systemPrompt, request).catch(error => {
    throw new Error(
      `Online-KI (${name}: ${failure}) und lokaler Mistral-Fallback (${reasonOf(error)}) fehlgeschlagen. Bitte prüfe unter 'System', ob Ollama gestartet ist.`,
    );
  });
  console.info(`[KI] Antwort von ollama / ${OLLAMA_FALLBACK_MODEL} (Fallback)`);
  updateCoachBadge({ label: 'OLLAMA: mistral:latest · Fallback', place: 'local' }, `Online-KI fehlgeschlagen: ${reason}`);
  return reply;
}

/** Only a provider that older settings name may be answered by the local fallback model. */
async function executeWithMistralFallback(
  provider: string,
  model: string,
  prompt: string,
  systemPrompt: string,
  request: LocalRequest,
): Promise<string> {
  if (provider === 'gemini') publish({ lastAiFallbackReason: '' });
  if (provider === 'gemini' || provider === 'ollama') return executeAiRequest(provider, model, prompt, systemPrompt, request);
  const isFallbackOn = mayFallBack();
  try {
    const reply = await executeAiRequest(provider, model, prompt, systemPrompt, request);
    console.info(`[KI] Antwort von ${provider} / ${model}`);
    publish({ lastAiFallbackReason: '' });
    updateCoachBadge();
    return reply;
  } catch (error) {
    if (!isFallbackOn || request.signal?.aborted) throw error;
    return fallBack(provider, model, reasonOf(error), prompt, systemPrompt, request);
  }
}

export async function callAiTask(
  task: AiTask,
  prompt: string,
  systemPrompt = DEFAULT_SYSTEM_PROMPT,
  request: AiRequest = {},
): Promise<string> {
  const { provider, model } = aiChoiceFor(task);
  return executeWithMistralFallback(provider, model, prompt, systemPrompt, { ...request, limit: answerLimits[task] });
}

export async function callAiModel(
  provider: string,
  model: string,
  prompt: string,
  systemPrompt = DEFAULT_SYSTEM_PROMPT,
  request: AiRequest = {},
): Promise<string> {
  let note = '';
  const addNote = (said: string) => {
    note = `\n\n${said}`;
  };
  const asked = { onCutOff: addNote, ...request, limit: answerLimits.chat };
  const reply = await executeWithMistralFallback(plainProvider(provider), model.trim(), prompt, systemPrompt, asked);
  return reply + note;
}
