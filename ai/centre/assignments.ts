/** Giving many tasks one model at once. */
import { byId, setText } from '../../lib/ui/dom';
import type { AiRoute } from '../published';
import { type InstalledModel, isOllamaModelInstalled, OLLAMA_CATALOG } from '../routing/catalogue';
import { log } from '../routing/news';
import { hasRelay } from '../routing/relay';
import {
  aiTasks,
  chooseRouting,
  GEMINI_DEFAULT,
  GEMINI_VALUE,
  isRelayRoute,
  mirrorChatRoute,
  readRouting,
  routingTo,
} from '../routing/routes';
import { chooseHelpRoute, helpRoute, loadRoutingConfig, selectFirstOf } from '../routing/selects';
import { offerTestOf } from './connection-test';

const relayModelSelect = () => byId<HTMLSelectElement>('tkGeminiModel')!;

/**
 * When chooseRouting refuses, nothing else is touched and the callers announce nothing.
 * loadRoutingConfig comes last, after the tasks, the chat and the help have their new route.
 */
function assignToAll(route: AiRoute): boolean {
  if (!chooseRouting(routingTo(route))) return false;
  mirrorChatRoute(route);
  chooseHelpRoute(route);
  loadRoutingConfig();
  return true;
}

export async function applyPresets() {
  if (!assignToAll(GEMINI_VALUE)) return;
  selectFirstOf(relayModelSelect(), GEMINI_DEFAULT);
  log('Gemini-Standardzuweisung geladen.');
  const message =
    '✓ Gemini-Standardzuweisung geladen!\n\n• Alle Aufgaben: Gemini 4 Duriziva\n• Weitere Modelle können je Aufgabe ausgewählt werden.';
  await window.customAlert?.('KI-Routing', message, '🎯', 'ROUTING');
}

export function useRelayModelForAll() {
  // A select without a value, for instance one with no options yet, falls back to the default.
  const model = relayModelSelect().value || GEMINI_DEFAULT;
  if (assignToAll(`gemini:${model}`)) setText('tkGeminiStatus', `Auswahl für alle Schreibwerkzeuge gespeichert: ${model}`);
}

/** Moves what stands on some routes to a local model. False when nothing did. */
function move(isStranded: (route: unknown) => boolean, model: string): boolean {
  const route: AiRoute = `ollama:${model}`;
  // The help route isn't one of the tasks and doesn't count for the result: if it alone was
  // stranded, it is moved and the answer is still false.
  if (isStranded(helpRoute())) chooseHelpRoute(route);
  const routing = readRouting();
  const stranded = aiTasks.filter(task => isStranded(routing[task]));
  // Only stranded tasks are overwritten; the routing is then stored as a whole, so the others keep
  // their route.
  for (const task of stranded) routing[task] = route;
  if (!stranded.length || !chooseRouting(routing)) return false;
  loadRoutingConfig();
  offerTestOf('ollama', model);
  return true;
}

/** What stood on a model that is gone gets another one that is there. */
export function replaceDeletedModel(name: string, installed: InstalledModel[]) {
  // The order of the catalogue decides, not that of the installed list. Without a match nothing is
  // moved.
  const model = OLLAMA_CATALOG.find(each => isOllamaModelInstalled(each.name, installed))?.name;
  // Looks at every local route and not just at the deleted name. Only the first "ollama:" is cut
  // off, so a name that has a colon itself stays whole: "ollama:a:7b" is looked up as "a:7b".
  const isGone = (route: unknown) =>
    typeof route === 'string' && route.startsWith('ollama:') && !isOllamaModelInstalled(route.replace('ollama:', ''), installed);
  if (model && move(isGone, model)) log(`✓ Aufgaben mit dem gelöschten Modell ${name} nutzen jetzt ${model}.`);
}

/** Where there is no relay, whatever still stands on it gets the first model of the catalogue that is installed. */
export async function adoptLocalModel(installed: InstalledModel[]) {
  const model = OLLAMA_CATALOG.find(({ name }) => isOllamaModelInstalled(name, installed));
  // The relay is asked about only when there is a local model to move to.
  if (!model || (await hasRelay())) return;
  if (move(isRelayRoute, model.name)) log(`✓ Aufgaben ohne erreichbares Modell nutzen jetzt ${model.name}.`);
}
