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
  const model = relayModelSelect().value || GEMINI_DEFAULT;
  if (assignToAll(`gemini:${model}`)) setText('tkGeminiStatus', `Auswahl für alle Schreibwerkzeuge gespeichert: ${model}`);
}

/** Where there is no relay, whatever still stands on it gets the first model of the catalogue that is installed. */
export async function adoptLocalModel(installed: InstalledModel[]) {
  const model = OLLAMA_CATALOG.find(({ name }) => isOllamaModelInstalled(name, installed));
  if (!model || (await hasRelay())) return;
  const route = `ollama:${model.name}`;
  if (isRelayRoute(helpRoute())) chooseHelpRoute(route);
  const routing = readRouting();
  const stranded = aiTasks.filter(task => isRelayRoute(routing[task]));
  for (const task of stranded) routing[task] = route;
  if (!stranded.length || !chooseRouting(routing)) return;
  loadRoutingConfig();
  offerTestOf('ollama', model.name);
  log(`✓ Aufgaben ohne erreichbares Modell nutzen jetzt ${model.name}.`);
}
