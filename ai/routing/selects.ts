/** The selects in which the author gives each task, and the help chat, a model. */
import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId } from '../../lib/ui/dom';
import type { AiRoute } from '../published';
import { isRemovedOllamaChoice, OLLAMA_CATALOG } from './catalogue';
import { announceChange } from './news';
import { type RelayModelEntry, relayModels } from './relay-models';
import { chooseRouting, GEMINI_DEFAULT, GEMINI_VALUE, isRelayRoute, readRouting, setting, writeRouting } from './routes';

export const routingSelects = () => [...document.querySelectorAll<HTMLSelectElement>('select.routing-select')];
const helpSelect = () => byId<HTMLSelectElement>('helpAiProviderSelect');
const routeSelects = () => [...routingSelects(), helpSelect()].filter(select => select !== null);
const fallbackSwitch = () => byId<HTMLInputElement>('checkEnableOllamaFallback');

/** Has the dropdown that is drawn for a select say what is chosen. Setting a value in code raises no event that would. */
export function showChoice(select: HTMLSelectElement) {
  const text = select.nextElementSibling?.querySelector('.wine-safe-select-text');
  if (text) text.textContent = select.selectedOptions[0]?.textContent ?? 'Auswählen';
}

/** Selects the first of these values that is offered and answers it. */
export function selectFirstOf(select: HTMLSelectElement, ...values: unknown[]): string | undefined {
  const offered = [...select.options].map(option => option.value);
  const value = values.find((value): value is string => offered.includes(value as string));
  if (value !== undefined) select.value = value;
  showChoice(select);
  return value;
}

function removeOptions(select: HTMLSelectElement, isGone: (option: HTMLOptionElement) => boolean) {
  for (const option of [...select.options].filter(isGone)) option.remove();
}

function removeChatGptSelectionOptions(select: HTMLSelectElement) {
  removeOptions(select, ({ value, text }) => /^openai($|:gpt-)/i.test(value) || /chatgpt/i.test(text));
}

function injectOllamaRoutingOptions(select: HTMLSelectElement) {
  removeOptions(select, ({ value }) => isRemovedOllamaChoice(value));
  const offered = [...select.options].map(({ value }) => value);
  const missing = OLLAMA_CATALOG.filter(({ name }) => !offered.includes(`ollama:${name}`));
  (select.querySelector('optgroup') ?? select).append(
    ...missing.map(({ name, label }) => new Option(`🦙 Ollama (${label})`, `ollama:${name}`)),
  );
}

const relayLabel = ({ id, label }: RelayModelEntry) => (id === GEMINI_DEFAULT ? `${label} · Standard` : label);

/** Puts the relay's models at the top of every select and keeps what was chosen, where it is still offered. */
export function syncGeminiOptions() {
  const { geminiModels, geminiCatalogConfirmed } = relayModels;
  for (const select of routeSelects()) {
    const isHelp = select === helpSelect();
    const wanted = (isHelp && setting(studioKeys.helpAiModel)) || select.value;
    removeOptions(select, ({ value }) => isRelayRoute(value));
    select.prepend(...geminiModels.map(entry => new Option(`✨ ${relayLabel(entry)}`, `gemini:${entry.id}`)));
    const isWithdrawn = selectFirstOf(select, wanted, GEMINI_VALUE) !== wanted && isRelayRoute(wanted);
    if (isHelp && isWithdrawn && geminiCatalogConfirmed) writeText(studioKeys.helpAiModel.name, GEMINI_VALUE);
  }
  const models = byId<HTMLSelectElement>('tkGeminiModel');
  if (!models) return;
  const wanted = models.value || setting(studioKeys.aiModel);
  models.replaceChildren(...geminiModels.map(entry => new Option(relayLabel(entry), entry.id)));
  selectFirstOf(models, wanted, GEMINI_DEFAULT);
}

/** Shows the stored routes. One that no select offers gives way to the first option, unless the relay may yet name it. */
export function loadRoutingConfig() {
  const routing = readRouting();
  for (const select of routingSelects()) {
    const task = select.dataset.task!;
    const shown = selectFirstOf(select, routing[task], select.options[0]?.value);
    if (relayModels.geminiCatalogConfirmed || !isRelayRoute(routing[task])) routing[task] = shown;
  }
  writeRouting(routing);
  const fallback = fallbackSwitch();
  if (fallback) fallback.checked = setting(studioKeys.aiFallback) !== 'false';
  announceChange();
}

/** Stores the one task of this select. Another select may show its first option for a route that has to stay. */
function saveRoutingConfig(select: HTMLSelectElement) {
  if (chooseRouting({ ...readRouting(), [select.dataset.task!]: select.value })) announceChange();
  else loadRoutingConfig();
}

/** The route that the help chat asks. */
export const helpRoute = (): AiRoute => setting(studioKeys.helpAiModel) || GEMINI_VALUE;

/** Gives the help chat a model, as if the author had chosen it there. */
export function chooseHelpRoute(route: AiRoute) {
  writeText(studioKeys.helpAiModel.name, route);
  const select = helpSelect();
  if (select && selectFirstOf(select, route)) select.dispatchEvent(new Event('change', { bubbles: true }));
}

/** Fills the selects, shows the stored routes in them and stores every change at once. */
export function installSelects() {
  for (const select of routeSelects()) {
    removeChatGptSelectionOptions(select);
    injectOllamaRoutingOptions(select);
  }
  syncGeminiOptions();
  for (const select of routingSelects()) select.addEventListener('change', () => saveRoutingConfig(select));
  const fallback = fallbackSwitch();
  fallback?.addEventListener('change', () => writeText(studioKeys.aiFallback.name, String(fallback.checked)));
  loadRoutingConfig();
}
