/** Brings the choices of earlier versions up to date. What can't be read is left as it is and never stops the start. */
import { DEFAULT_LOCAL_OLLAMA_MODEL, OLLAMA_FALLBACK_MODEL } from '../../lib/ollama';
import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { isCatalogLocalModel, isRemovedOllamaChoice } from './catalogue';
import { aiTasks, DEFAULT_ROUTING, GEMINI_VALUE, mirrorChatRoute, setting, storedRouting, writeRouting } from './routes';

/**
 * storedRouting throws when the map can't be read, which ends the whole migration in
 * migrateChoices before anything is written.
 */
function migrateRemovedOllamaChoices() {
  const routing = storedRouting();
  const removed = Object.keys(routing).filter(task => isRemovedOllamaChoice(routing[task]));
  for (const task of removed) routing[task] = GEMINI_VALUE;
  if (removed.length) writeRouting(routing);

  const model = setting(studioKeys.aiModel);
  // An empty model doesn't count as unknown here; switchToRelayDefault deals with it. With
  // provider "ollama" and model "weg", which is not in the catalogue, the chat's single choice
  // goes to Gemini.
  const isUnknownLocal = setting(studioKeys.aiProvider) === 'ollama' && model && !isCatalogLocalModel(model);
  if (isUnknownLocal || isRemovedOllamaChoice(model)) mirrorChatRoute(GEMINI_VALUE);
  if (isRemovedOllamaChoice(setting(studioKeys.helpAiModel))) writeText(studioKeys.helpAiModel.name, GEMINI_VALUE);
}

const earlierModels = [DEFAULT_LOCAL_OLLAMA_MODEL, OLLAMA_FALLBACK_MODEL];
/**
 * Typed as unknown because includes() is asked about stored values, which may be no strings.
 */
const earlierRoutes: unknown[] = earlierModels.map(model => `ollama:${model}`);

/** Once: what still stands on an earlier default goes to the relay's standard model. */
function switchToRelayDefault() {
  if (setting(studioKeys.relayDefaultSet)) return;
  const routing = { ...DEFAULT_ROUTING, ...storedRouting() };
  for (const task of aiTasks) if (!routing[task] || earlierRoutes.includes(routing[task])) routing[task] = GEMINI_VALUE;
  // A refused write leaves the mark unset, so the next start tries again.
  if (!writeRouting(routing)) return;

  const provider = setting(studioKeys.aiProvider);
  const isEarlierModel = ['', ...earlierModels, ...earlierRoutes].includes(setting(studioKeys.aiModel));
  if (!provider || (provider === 'ollama' && isEarlierModel)) mirrorChatRoute(GEMINI_VALUE);
  if (!setting(studioKeys.aiFallback)) writeText(studioKeys.aiFallback.name, 'false');
  // Set last. From then on an author who picks one of the earlier defaults again keeps it.
  writeText(studioKeys.relayDefaultSet.name, '1');
}

/**
 * Removed models go first, so the second step already sees the provider and model that the first
 * has mirrored. A throw in the first skips the second and leaves its mark unset.
 */
export function migrateChoices() {
  try {
    migrateRemovedOllamaChoices();
    switchToRelayDefault();
  } catch (error) {
    console.warn('[Tintenkate] Modellmigration:', error);
  }
}
