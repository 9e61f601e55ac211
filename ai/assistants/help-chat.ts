/** Answers questions about the program, with a model that is chosen in the dialog itself. */

import { RequestGuard } from '../../lib/async/request-guard';
import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, el, hide, onEnter, setText, show } from '../../lib/ui/dom';
import { askToFill } from '../../lib/ui/missing';
import { openModal } from '../../lib/ui/modal';
import { choiceOf } from '../routing/routes';
import { helpRoute } from '../routing/selects';
import { helpSystemPrompt } from './help-facts';

/**
 * Shown in the chat for whatever goes wrong with a request; the actual error goes to the console.
 */
const FAILURE =
  'KI nicht erreichbar. Bitte prüfe das gewählte Modell unter „System“. Du kannst weiterhin die Menüs Datei, Ansicht, Gehe zu und Extras nutzen.';
/**
 * Has to equal the label of its preset button once askPreset() has taken off the leading sign.
 * Otherwise the question goes to the model instead of the prepared answer.
 */
const SETUP_QUESTION = 'Wie richte ich die KI ein?';

/**
 * These lookups run when the module is first imported, so the dialog must be in the page by then.
 * The listeners at the end are attached in that same single run, not at each opening.
 */
const modal = byId('helpAiModal')!;
const select = byId<HTMLSelectElement>('helpAiProviderSelect')!;
const input = byId<HTMLInputElement>('helpChatInput')!;
const messages = byId('helpChatMessages')!;
const status = byId('helpOllamaStatus')!;
/**
 * Lets a status check find out after its wait whether a later one has begun.
 */
const probes = new RequestGuard();

/**
 * The choice in the dialog comes first; helpRoute() steps in while the select has no value.
 */
const route = () => select.value || helpRoute();

/**
 * 'checking' removes both classes, so the result of the last check does not linger during a new
 * one.
 */
function setHelpOllamaStatus(state: 'online' | 'offline' | 'checking', text: string) {
  status.classList.toggle('is-ok', state === 'online');
  status.classList.toggle('is-bad', state === 'offline');
  setText('helpOllamaStatusText', text);
}

async function checkHelpOllamaStatus() {
  // Begun before the early return, so that switching to another provider also outdates a check
  // still under way, which could otherwise write its late result.
  const isCurrent = probes.begin();
  if (!route().startsWith('ollama:')) return hide(status);
  show(status);
  setHelpOllamaStatus('checking', 'Prüfe Ollama …');
  const readiness = await window.aiReadiness?.(route());
  if (!isCurrent()) return;
  // Anything but readiness or a missing model counts as offline, including no result at all.
  if (readiness?.isReady) setHelpOllamaStatus('online', 'Ollama bereit');
  else if (readiness?.cause === 'no model') setHelpOllamaStatus('online', 'Ollama läuft · Modell fehlt');
  else setHelpOllamaStatus('offline', 'Ollama nicht erreichbar');
}

const scrollToEnd = () => messages.scrollTo({ top: messages.scrollHeight });

function addExchange(question: string, answer: Node) {
  messages.append(el('div', { class: 'help-msg user' }, question), answer);
  scrollToEnd();
}

/**
 * Sends the question alone with the system prompt; earlier exchanges are not passed along. The
 * answer's element is added before the request, so replies that arrive out of order still land
 * below their own questions.
 */
async function askHelpAi(typed: string) {
  const question = typed.trim();
  if (!question) return askToFill(input, 'Bitte gib eine Frage ein.');
  const answer = el('div', { class: 'help-msg bot' }, 'Antwort wird geladen …');
  addExchange(question, answer);
  input.value = '';
  const { provider, model } = choiceOf(route());
  // The system prompt is built inside the try as well, so an error there also ends in the failure
  // message rather than in a lasting “wird geladen”.
  try {
    answer.textContent = (await window.callAiModel!(provider, model, question, helpSystemPrompt())).trim() || 'Keine Antwort erhalten.';
  } catch (error) {
    console.warn('[Hilfe-KI]', error);
    answer.textContent = FAILURE;
  }
  scrollToEnd();
}

function askPreset({ textContent }: Element) {
  // Cuts signs such as an emoji off the front of the label. The umlauts are listed because \w does
  // not cover them, and “Öffne” would lose its first letter.
  const question = textContent.replace(/^[^\wÄÖÜäöü]+/, '').trim();
  // This answer comes from a template in the page, so it can be read before any model is set up.
  // The clone leaves the template intact for the next time.
  if (question === SETUP_QUESTION) addExchange(question, byId<HTMLTemplateElement>('helpSetupAnswer')!.content.cloneNode(true));
  else void askHelpAi(question);
}

export function openHelpChat() {
  // The interval first fires after ten seconds, hence the separate check below. Closing the dialog
  // has to clear it, or the checks would go on and add up with each opening.
  const timer = setInterval(checkHelpOllamaStatus, 10_000);
  openModal(modal, { focus: input, onClose: () => clearInterval(timer) });
  void checkHelpOllamaStatus();
}

select.addEventListener('change', () => {
  writeText(studioKeys.helpAiModel.name, select.value);
  if (!modal.hidden) void checkHelpOllamaStatus();
});
onEnter(input, () => askHelpAi(input.value));
byId('helpChatSendBtn')?.addEventListener('click', () => askHelpAi(input.value));
for (const preset of modal.querySelectorAll('.help-preset-btn')) preset.addEventListener('click', () => askPreset(preset));
