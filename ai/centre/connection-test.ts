import { DEFAULT_LOCAL_OLLAMA_MODEL } from '../../lib/ollama';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { OLLAMA_CATALOG } from '../routing/catalogue';
import { executeAiRequest } from '../routing/dispatch';
import { log } from '../routing/news';
import { relayModels } from '../routing/relay-models';
import { GEMINI_DEFAULT } from '../routing/routes';
import { selectFirstOf } from '../routing/selects';

const providerSelect = () => byId<HTMLSelectElement>('testProviderSelect')!;
const modelSelect = () => byId<HTMLSelectElement>('testModelSelect')!;

/** Lists the chosen provider's models and keeps the chosen one where it is among them. */
export function updateTestModelDropdown(wanted = modelSelect().value) {
  const options =
    providerSelect().value === 'gemini'
      ? relayModels.geminiModels.map(({ id, label }) => new Option(label, id))
      : OLLAMA_CATALOG.map(({ name }) => new Option(name, name));
  modelSelect().replaceChildren(...options);
  selectFirstOf(modelSelect(), wanted, GEMINI_DEFAULT, DEFAULT_LOCAL_OLLAMA_MODEL);
}

/** Sets the test's two selects, so that the author only has to press the button. */
export function offerTestOf(provider: string, model?: string) {
  selectFirstOf(providerSelect(), provider);
  updateTestModelDropdown(model);
}

function showResult(text: string, tone = '') {
  Object.assign(byId('modelTestResultText')!, { textContent: text, className: `tk-status ${tone}` });
}

/** Asks the chosen model itself, without any fallback. Whatever it answers, it is there. */
export function testConnection(button: HTMLButtonElement) {
  const [provider, model] = [providerSelect().value, modelSelect().value];
  const name = provider.toUpperCase();
  return busy(button, null, async () => {
    showResult(`Teste Verbindung zu ${name} (${model}) …`);
    try {
      await executeAiRequest(provider, model, 'Antworte exakt mit: OK', '');
      showResult(`✓ Erfolgreich! ${name} und ${model} sind erreichbar.`, 'is-ok');
      log(`Verbindungstest mit ${name} (${model}) erfolgreich.`);
    } catch (error) {
      showResult(`✗ Verbindung fehlgeschlagen: ${reasonOf(error)}`, 'is-bad');
      log(`Verbindungstest fehlgeschlagen: ${reasonOf(error)}`);
    }
  });
}
