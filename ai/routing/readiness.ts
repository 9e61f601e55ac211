/*
 * Tells whether a route could be answered at this moment, without sending a prompt. aiReadiness
 * takes the route apart and hands it to the local or the relay check; other providers are
 * unsupported. A failed check becomes an answer with a cause for code and a reason for the reader.
 */
import { OLLAMA_FALLBACK_MODEL } from '../../lib/ollama';
import { reasonOf } from '../../lib/text';
import type { AiReadiness, AiRoute } from '../published';
import { budgetBlock } from './budget';
import { isCatalogLocalModel, isOllamaModelInstalled } from './catalogue';
import { plainProvider, unsupported } from './dispatch';
import { installedLocalModels, NO_SERVER, NOT_IN_CATALOGUE } from './local';
import { theRelay } from './relay';
import { choiceOf } from './routes';

async function localReadiness(model: string): Promise<AiReadiness> {
  if (!isCatalogLocalModel(model)) return { isReady: false, cause: 'unsupported', reason: NOT_IN_CATALOGUE };
  // Null stands for every failure, be it a timeout, an HTTP error or an unreadable answer. An
  // empty list is no failure and goes on to the installed check.
  const installed = await installedLocalModels(2500).catch(() => null);
  if (!installed) return { isReady: false, cause: 'no server', reason: NO_SERVER };
  if (isOllamaModelInstalled(model, installed)) return { isReady: true };
  return { isReady: false, cause: 'no model', reason: `Das Modell ${model} ist noch nicht installiert. Lade es unter „System“ herunter.` };
}

/**
 * A missing bridge, a missing domain and a failed budget call all end as "no relay".
 */
async function relayReadiness(): Promise<AiReadiness> {
  try {
    const { relay } = await theRelay();
    const reason = budgetBlock(await relay.budget());
    return reason ? { isReady: false, cause: 'no budget', reason } : { isReady: true };
  } catch (error) {
    return { isReady: false, cause: 'no relay', reason: reasonOf(error) };
  }
}

/** Whether a request on this route could succeed now. A consent that is still to be given doesn't count against it. */
export async function aiReadiness(route: AiRoute): Promise<AiReadiness> {
  const choice = choiceOf(route);
  // choiceOf keeps the provider's case and spaces, so the comparisons use plainProvider's result.
  const provider = plainProvider(choice.provider);
  if (provider === 'ollama') return localReadiness(choice.model || OLLAMA_FALLBACK_MODEL);
  return provider === 'gemini' ? relayReadiness() : { isReady: false, cause: 'unsupported', reason: unsupported(provider) };
}
