/** The online road: through the host to the maker's relay, and only after the author has agreed. */
import { removeKey, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { setText } from '../../lib/ui/dom';
import { refreshGeminiBudget } from './budget-box';
import { announceChange } from './news';
import { acceptCatalogue, relayModels } from './relay-models';
import { choiceOf, GEMINI_DEFAULT, GEMINI_VALUE, isRelayRoute, noteMissingRelay, setting, storedRouting, writeRouting } from './routes';
import { loadRoutingConfig, syncGeminiOptions } from './selects';

const NO_RELAY = 'Diese Ausgabe der Tintenkate hat keinen Online-Dienst; richte unter „System“ ein lokales Modell ein.';
const NO_BRIDGE =
  'Online-Modelle erreicht nur die aktuelle Desktop-App. Öffne oder aktualisiere sie, oder wähle unter „System“ ein lokales Modell.';

/** Whether this window can reach a relay at all: it has a host, and the build has an address. */
export const hasRelay = async () => !!(await window.tintenkateGemini?.domain());

/** The host's relay with the name that it stands under. Rejects with the reason when there is none. */
export async function theRelay() {
  const relay = window.tintenkateGemini;
  if (!relay?.generate) throw new Error(NO_BRIDGE);
  const domain = await relay.domain();
  if (!domain) throw new Error(NO_RELAY);
  return { relay, domain };
}

async function askConsent(domain: string): Promise<boolean> {
  const message =
    `Bei Verwendung von Google Gemini werden die angefragten Texte und Kontextdaten über ${domain} an Google übertragen. ` +
    'Die lokale Ollama-KI ist eine Alternative. Möchtest du Gemini verwenden?';
  const agrees = (await window.customConfirm?.('Online-KI verwenden', message, 'Gemini verwenden', 'Abbrechen', 'consent')) === true;
  if (agrees) writeText(studioKeys.relayConsent.name, 'yes');
  return agrees;
}

let openQuestion: Promise<boolean> | null = null;

/** Requests that come while the question is open wait for the same answer. */
async function hasConsent(domain: string): Promise<boolean> {
  if (setting(studioKeys.relayConsent) === 'yes') return true;
  return (openQuestion ??= askConsent(domain).finally(() => (openQuestion = null)));
}

/** Has the next online request ask again. */
export function resetConsent() {
  removeKey(studioKeys.relayConsent.name);
  setText('tkGeminiStatus', 'Online-Hinweis zurückgesetzt. Vor der nächsten Gemini-Anfrage wird erneut gefragt.');
}

/** Asks a model of the relay. Its failures reach the caller as they are. */
export async function callManagedGemini(model: string, prompt = '', systemPrompt = ''): Promise<string> {
  const { relay, domain } = await theRelay();
  if (!(await hasConsent(domain))) throw new Error('Online-KI-Anfrage abgebrochen.');
  try {
    return await relay.generate(model || GEMINI_DEFAULT, prompt, systemPrompt);
  } finally {
    void refreshGeminiBudget(true);
  }
}

function dropWithdrawnRoutes() {
  const routing = storedRouting();
  for (const [task, route] of Object.entries(routing))
    if (isRelayRoute(route) && !relayModels.geminiModels.some(({ id }) => id === choiceOf(route).model)) routing[task] = GEMINI_VALUE;
  writeRouting(routing);
}

async function loadCatalogue(): Promise<string> {
  const relay = window.tintenkateGemini;
  if (!relay?.models) throw new Error('Online-Modelle erreicht nur die Desktop-App.');
  if (!(await hasRelay())) {
    noteMissingRelay();
    announceChange();
    return 'Diese Ausgabe der Tintenkate hat keinen Online-Dienst. Alle Aufgaben übernimmt ein lokales Modell.';
  }
  acceptCatalogue(await relay.models());
  dropWithdrawnRoutes();
  syncGeminiOptions();
  loadRoutingConfig();
  return 'Modellkatalog geladen. Verbindung separat testen.';
}

let loading: Promise<void> | null = null;

/** Loads the relay's models, one load at a time, and says how it went in the relay card. Never rejects. */
export function refreshGeminiCatalog(): Promise<void> {
  return (loading ??= loadCatalogue()
    .catch(error => `Modellkatalog nicht erreichbar. Letzte Auswahl bleibt erhalten. ${reasonOf(error)}`)
    .then(status => {
      loading = null;
      setText('tkGeminiStatus', status);
    }));
}
