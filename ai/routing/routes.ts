/** Which model each kind of work asks. The store is the truth and is read at every request. */
import { readJson, setAside, textOr, writeJson, writeText } from '../../lib/store/key-value';
import { RefusalNotice } from '../../lib/store/refusals';
import { studioKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import type { AiChoice, AiRoute, AiTask } from '../published';

export const GEMINI_DEFAULT = 'gemini-4-duriziva';
export const GEMINI_VALUE = `gemini:${GEMINI_DEFAULT}`;

export const aiTasks: readonly AiTask[] = ['novel', 'lektor', 'codex', 'continuity', 'drama', 'research', 'ghostwriter', 'chat'];

/** The routing map as it is stored: it may hold further keys, and values that are no routes. */
export type StoredRouting = Record<string, unknown>;

/** All eight tasks on one route. */
export const routingTo = (route: AiRoute): StoredRouting => Object.fromEntries(aiTasks.map(task => [task, route]));

export const DEFAULT_ROUTING = routingTo(GEMINI_VALUE);

export const isRelayRoute = (route: unknown): route is AiRoute => typeof route === 'string' && route.startsWith('gemini:');

/** Takes a route apart at its first colon; the model may hold further ones. */
export function choiceOf(route: AiRoute): AiChoice {
  const [provider = '', ...rest] = route.split(':');
  const model = rest.join(':');
  const place = provider.trim().toLowerCase() === 'ollama' ? 'local' : 'online';
  return { route, provider, model, place, label: `${provider.toUpperCase()}: ${model}` };
}

/** A stored setting; empty when there is none. */
export const setting = (key: { name: string }): string => textOr(key.name, '');

const readMap = () => readJson(studioKeys.aiRouting.name, isObject);

/** The map without the defaults. Throws when there is one that can't be read. */
export function storedRouting(): StoredRouting {
  const read = readMap();
  if (read.state === 'failed' && read.text !== '') throw read.error;
  return read.state === 'found' ? read.value : {};
}

/** The stored entries over the defaults; the defaults alone when the map can't be read. */
export function readRouting(): StoredRouting {
  const read = readMap();
  return { ...DEFAULT_ROUTING, ...(read.state === 'found' && read.value) };
}

/** Replaces the map, after putting an unreadable one aside. False when the store refuses. */
export function writeRouting(routing: StoredRouting): boolean {
  const before = readMap();
  if (before.state === 'found' && JSON.stringify(before.value) === JSON.stringify(routing)) return true;
  if (before.state === 'failed' && (before.text === null || !setAside(studioKeys.aiRouting.name, before.text || null))) return false;
  return writeJson(studioKeys.aiRouting.name, routing);
}

let isWithoutRelay = false;

/** Remembers that this build has no relay, so that no badge names a model of it. */
export function noteMissingRelay() {
  isWithoutRelay = true;
}

/** A task without a route of its own takes that of the chat. */
export function aiChoiceFor(task: AiTask): AiChoice {
  const routing = readRouting();
  const named = [routing[task], routing.chat].find((route): route is AiRoute => typeof route === 'string' && !!route);
  const choice = choiceOf(named ?? GEMINI_VALUE);
  return isWithoutRelay && isRelayRoute(choice.route) ? { ...choice, place: 'none', label: 'Noch kein Modell' } : choice;
}

/** Keeps the chat's provider and model for features that read a single choice. */
export function mirrorChatRoute(route: AiRoute): boolean {
  const { provider, model } = choiceOf(route);
  return writeText(studioKeys.aiProvider.name, provider) && writeText(studioKeys.aiModel.name, model);
}

const refusals = new RefusalNotice('die Wahl deiner KI-Modelle');

/** Stores what the author chose. When the store refuses she is told, because her text would go elsewhere than she thinks. */
export function chooseRouting(routing: StoredRouting): boolean {
  const chatBefore = readRouting().chat;
  if (!refusals.after(writeRouting(routing))) return false;
  if (typeof routing.chat === 'string' && routing.chat !== chatBefore) mirrorChatRoute(routing.chat);
  return true;
}
