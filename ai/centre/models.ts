/** The local models: those that are recommended and those that are there, with download and deletion. */
import { RequestGuard } from '../../lib/async/request-guard';
import { endsWithWindow } from '../../lib/long-work';
import { explainPull, isTooOld, wordsOf } from '../../lib/ollama';
import { reasonOf } from '../../lib/text';
import { byId, el, fill, hide, setText, show } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { type InstalledModel, isOllamaModelInstalled, OLLAMA_CATALOG } from '../routing/catalogue';
import { installedLocalModels, NO_SERVER, sendToOllama } from '../routing/local';
import { announceChange, log } from '../routing/news';
import { adoptLocalModel, replaceDeletedModel } from './assignments';
import { gigabytes } from './hardware';
import { ModelCard } from './model-card';
import { pullModel } from './pull';

/**
 * Built once when the module loads. Refreshing and endLogProgress use these same cards, so their
 * loading state outlasts every redraw of the lists.
 */
const cards = new Map(OLLAMA_CATALOG.map(model => [model.name, new ModelCard(model, card => pullOllamaModel(model.name, card))]));
const refreshes = new RequestGuard();

/** The one bar above the log, which every download shares. */
export function showLogProgress(percent: number, text: string) {
  // When two downloads run at once, the bar shows whichever reported last.
  show(byId('ollamaProgressWrap'));
  byId('ollamaProgressBar')?.style.setProperty('width', `${percent}%`);
  setText('ollamaProgressText', text);
}

/** Takes the bar away unless a card is still loading. */
export function endLogProgress() {
  if (![...cards.values()].some(({ isLoading }) => isLoading)) hide(byId('ollamaProgressWrap'));
}

/** A model was refused because the server is too old: the button for installing then gets the newest. */
let needsNewest = false;

/**
 * Reading the need also clears it, so it takes effect once.
 */
export function takeNeedForNewest(): boolean {
  const need = needsNewest;
  needsNewest = false;
  return need;
}

/** The reason why the download failed, or null. */
async function download(name: string, card: ModelCard): Promise<string | null> {
  // Kept outside the callbacks because the text given to endsWithWindow is a function that reads
  // the current value.
  let percent = 0;
  const hasEnded = endsWithWindow(() => `Download des Modells ${name} (${percent} %)`);
  // Runs before the first await, so the button is disabled before a second click could start the
  // same download.
  card.showProgress('⬇ Download wird gestartet …', 4);
  log(`Starte Download für Modell: ${name} (Das kann je nach Internetleitung einige Minuten dauern)...`);
  showLogProgress(5, '0 %');
  try {
    await pullModel(name, {
      // The two numbers differ: shown moves the bars, while layer is the percentage written in the
      // texts.
      progress(shown, layer) {
        percent = layer;
        showLogProgress(shown, `Teil des Modells: ${layer} %`);
        card.showProgress(`⬇ Download · Teil des Modells: ${layer} %`, shown);
      },
      status(status) {
        log(`Ollama: ${status}`);
        card.showProgress(`⏳ ${status}`);
      },
    });
    return null;
  } catch (error) {
    console.warn('[Ollama] Download:', error);
    // The error is handed back as words and not thrown, so the caller handles success and failure
    // in one line of steps.
    return wordsOf(error);
  } finally {
    hasEnded();
  }
}

async function pullOllamaModel(name: string, card: ModelCard) {
  const cause = await download(name, card);
  // An earlier need survives a later download that succeeds; only takeNeedForNewest resets it.
  needsNewest ||= isTooOld(cause ?? '');
  // Success and a missing server need no explaining and pass through as null or NO_SERVER, without
  // advice. Other causes are turned into a reason and, where there is some, advice.
  const { reason: failure, advice } = cause === null || cause === NO_SERVER ? { reason: cause, advice: '' } : explainPull(cause);
  // Has to come before endLogProgress and refreshModels. Both check whether the card is loading:
  // the shared bar would stay, and the card would not change to installed.
  card.showEnd(failure === null ? '✓ Installation abgeschlossen' : `❌ Fehlgeschlagen: ${failure}`, failure !== null);
  endLogProgress();
  if (failure === null) {
    log(`✓ Modell ${name} erfolgreich heruntergeladen und einsatzbereit!`);
    // Not awaited, so the lists are refreshed while the message is still open.
    void window.customAlert?.('Modell installiert', `✓ ${name} wurde erfolgreich heruntergeladen und steht nun bereit!`, '🎉', 'OLLAMA');
    return refreshModels();
  }
  log(`❌ Download von ${name} fehlgeschlagen: ${failure}`);
  const message = advice ? `${failure}\n\n${advice}` : failure;
  await window.customAlert?.('Fehler beim Download', message, '❌', 'OLLAMA');
}

async function deleteOllamaModel(name: string) {
  const question = `Möchtest du das lokale Modell „${name}“ wirklich von deiner Festplatte löschen?`;
  // Without a dialog function the answer is undefined, and nothing is deleted.
  if (!(await window.customConfirm?.('Modell löschen', question, '🗑️ Löschen', 'Abbrechen', true, 'OLLAMA'))) return;
  log(`Lösche Modell ${name}…`);
  try {
    if (!(await sendToOllama('DELETE', '/api/delete', { model: name, name })).ok) throw new Error('Fehler beim Löschen des Modells.');
    log(`✓ Modell ${name} erfolgreich gelöscht.`);
    await refreshModels();
    // The server is asked again, because refreshModels doesn't return its list. Routes are moved
    // only after the deletion has succeeded, judged by what is still there.
    replaceDeletedModel(name, await installedLocalModels());
  } catch (error) {
    log(`❌ Fehler beim Löschen: ${reasonOf(error)}`);
    await nativeAlert(`Fehler beim Löschen: ${reasonOf(error)}`);
  }
}

/**
 * A size of 4294967296 bytes is shown as "4,00 GB"; a size that is 0 or absent reads "Unbekannt".
 */
function installedRow({ name, size }: InstalledModel) {
  const remove = { type: 'button', class: 'delete-model-btn quiet tk-quiet tk-small', 'data-model': name };
  return el(
    'div',
    { class: 'tk-row' },
    el('span', { class: 'tk-grow' }, el('b', {}, `🦙 ${name}`), el('small', {}, `Größe: ${size ? gigabytes(size, 2) : 'Unbekannt'}`)),
    el('button', { ...remove, onclick: () => deleteOllamaModel(name) }, '🗑️ Entfernen'),
  );
}

/** Asks the server for its models and shows both lists. The recommended ones stand there also while it doesn't answer. */
export async function refreshModels() {
  const recommended = byId('recommendedModels')!;
  // The cards are inserted once; later refreshes only change their state, so a running bar isn't
  // torn out.
  if (!recommended.children.length) fill(recommended, ...[...cards.values()].map(card => card.element));
  const isNewest = refreshes.begin();
  // A failed request counts as an empty list: the cards offer installing, and adoptLocalModel
  // finds no model to move tasks to.
  const installedOllama = await installedLocalModels().catch(error => {
    log(`⚠️ Modellliste konnte nicht von Ollama geladen werden: ${reasonOf(error)}`);
    return [];
  });
  // If a later refresh has begun during the wait, this older list is dropped and can't overwrite
  // the newer one.
  if (!isNewest()) return;
  for (const [name, card] of cards) card.showInstalled(isOllamaModelInstalled(name, installedOllama));
  fill(byId('installedModels')!, ...installedOllama.map(installedRow));
  byId('installedModelsEmpty')!.hidden = installedOllama.length > 0;
  // Awaited before the announcement, so that whoever reacts to it finds the routes already moved.
  await adoptLocalModel(installedOllama);
  announceChange();
}
