/** The AI centre's cards and buttons, as one table. */
import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId } from '../../lib/ui/dom';
import { wireHelp } from '../../lib/ui/modal';
import { refreshGeminiBudget } from '../routing/budget-box';
import { hasRelay, refreshGeminiCatalog, resetConsent } from '../routing/relay';
import { setting } from '../routing/routes';
import { loadRoutingConfig } from '../routing/selects';
import { applyPresets, useRelayModelForAll } from './assignments';
import { offerTestOf, testConnection, updateTestModelDropdown } from './connection-test';
import { initializeWineSafeSelects } from './dropdown';
import { loadHardwareInfo } from './hardware';
import { refreshModels } from './models';
import { checkOllamaStatus, followSetup, installServer, startServer, stopServer, tellDesktopOnly } from './server';

/**
 * The keys are element ids. Each function is handed its button, and those without a parameter
 * ignore it.
 */
const buttons: Record<string, (button: HTMLButtonElement) => unknown> = {
  btnApplyAiPresets: applyPresets,
  btnTestSpecificModel: testConnection,
  tkGeminiUseAll: useRelayModelForAll,
  tkGeminiRefresh: refreshGeminiCatalog,
  tkGeminiResetConsent: resetConsent,
  // The arrow keeps the button from arriving as an argument.
  tkGeminiBudgetRefresh: () => refreshGeminiBudget(),
  installOllamaBtn: installServer,
  startOllamaBtn: startServer,
  stopOllamaBtn: stopServer,
  refreshOllamaBtn: checkOllamaStatus,
  // Without a host loadHardwareInfo would return silently, so a press gets an explanation instead.
  refreshHardwareBtn: () => (window.desktopSystem ? loadHardwareInfo() : tellDesktopOnly()),
  refreshModelsBtn: refreshModels,
};

const autoStart = () => byId<HTMLInputElement>('autoStartOllama')!;

/** Without a relay the centre offers nothing that would lead to one. */
async function showWhetherOnline() {
  if (await hasRelay()) return;
  byId('systemPanel')?.classList.add('without-relay');
  offerTestOf('ollama');
}

let isWired = false;

function wire() {
  // Set first, so that a second refreshAll can't attach the listeners again, even if a later step
  // here throws.
  isWired = true;
  // An id that isn't on the page is skipped.
  for (const [id, press] of Object.entries(buttons)) byId(id)?.addEventListener('click', () => press(byId<HTMLButtonElement>(id)!));
  // Stored as "true" or "false"; refreshAll ticks the box only for "true".
  autoStart().addEventListener('change', () => writeText(studioKeys.autoStartOllama.name, String(autoStart().checked)));
  // The arrow matters: passed directly, the function would take the event as the wanted model in
  // place of its default, the current choice.
  byId('testProviderSelect')?.addEventListener('change', () => updateTestModelDropdown());
  window.addEventListener('tintenkate:ai-changed', () => updateTestModelDropdown());
  wireHelp('openAiSetupHelpBtn', 'aiSetupGuideModal');
  initializeWineSafeSelects();
  followSetup();
  void showWhetherOnline();
}

/** Brings every card up to date. None waits for another, and each shows its own failure. */
export function refreshAll() {
  // Wiring comes before the refreshes, so the listener for changes and the drawn dropdowns are
  // there when results arrive.
  if (!isWired) wire();
  loadRoutingConfig();
  // Started one after the other without awaiting, so a slow server doesn't hold up the other
  // cards.
  for (const refresh of [refreshGeminiCatalog, refreshGeminiBudget, checkOllamaStatus, refreshModels, loadHardwareInfo]) void refresh();
  autoStart().checked = setting(studioKeys.autoStartOllama) === 'true';
}
