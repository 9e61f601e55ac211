import { asUndoStep, type EditorView, type SheetNode } from '../../core/editor/published';
import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { byId, el, show } from '../../lib/ui/dom';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import type { ChangePlan, ChangeSuggestion } from '../published';
import { callAi } from './ai-queue';
import { truncateTextForPrompt } from './excerpt';
import { tellNoText } from './notices';
import { showLektorModal, showSuggestionMode } from './result-dialog';
import { connectedEditor, getSelectedOrFullText } from './sheet-text';
import { suggestionList } from './suggestion-list';
import { proposedChanges, SUGGESTION_ROLE, suggestionPrompt } from './suggestion-request';
import { getKnownCharacterNames } from './work-facts';

const LIMIT = 7000;
const TITLE = 'KI-Korrekturvorschläge';

/** One request: what was examined, what the model proposed, and what the author has ticked of it. */
interface Examination {
  workId: string;
  /** Every change of the sheet makes a new document, so this very object stands for "unchanged". */
  doc: SheetNode;
  scope: string;
  changes: ChangeSuggestion[];
  selected: Set<string>;
}

const isUnchanged = ({ workId, doc }: Examination) => activeWorkId() === workId && connectedEditor()?.state.doc === doc;

/** Asks the model for corrections and lists them, none ticked. */
export async function requestSuggestions() {
  const text = getSelectedOrFullText();
  const workId = activeWorkId();
  const doc = connectedEditor()?.state.doc;
  const quality = window.TintenkateLektorQuality;
  if (!text.trim()) return tellNoText('KI-KORREKTUR');
  if (!quality) return nativeAlert('Die sichere Lektoratskomponente fehlt. Bitte starte die Tintenkate neu.');
  const agreed = await nativeConfirm(
    'KI-Korrektur starten?\n\nDer Textauszug wird an das unter System gewählte KI-Modell übermittelt. Bei einem Cloudmodell verlässt der Text dein Gerät. KI-Vorschläge sind ungeprüft und werden nicht automatisch übernommen.',
  );
  if (!agreed) return;
  if (!doc) return nativeAlert('Sichere Übernahme nicht möglich: Der Editor ist nicht bereit.');

  showSuggestionMode(TITLE, 'waiting', '✨ KI prüft Textauszug auf mögliche Fehler – keine Duden-Zertifizierung …');
  const excerpt = truncateTextForPrompt(text, LIMIT);
  const scope = excerpt.truncated
    ? `Nur Auszug analysiert: ${excerpt.text.length} von ${text.length} Zeichen.`
    : `Analysierter Text: ${text.length} Zeichen.`;
  const examination: Examination = { workId, doc, scope, changes: [], selected: new Set() };
  try {
    const reply = await callAi(suggestionPrompt(excerpt, getKnownCharacterNames(workId)), SUGGESTION_ROLE);
    if (!isUnchanged(examination)) {
      throw new Error('Das Manuskript wurde während der KI-Prüfung geändert oder gewechselt. Bitte Prüfung neu starten.');
    }
    examination.changes = quality.sanitize(proposedChanges(reply), excerpt.text);
    renderDudenModal(examination);
  } catch (error) {
    showLektorModal('Fehler', `Prüfung fehlgeschlagen: ${reasonOf(error)}`, 'failed');
  }
}

function ensureDudenApplyBtn(): HTMLElement {
  const button =
    byId('applyDudenSelectedBtn') ??
    el(
      'button',
      { type: 'button', id: 'applyDudenSelectedBtn', class: 'btn-drama-main tk-primary' },
      '✓ Manuell ausgewählte Vorschläge übernehmen',
    );
  byId('insertDramaResultBtn')?.before(button);
  return button;
}

function renderDudenModal(examination: Examination) {
  const { changes, scope, selected } = examination;
  const content = changes.length
    ? suggestionList(changes, scope, selected)
    : ['Keine auswertbaren Vorschläge gefunden. Das bedeutet NICHT, dass der Text fehlerfrei ist.'];
  showSuggestionMode(`${TITLE} · ungeprüft`, false, ...content);
  if (!changes.length) return;
  const button = ensureDudenApplyBtn();
  button.onclick = () => applySelectedDudenChanges(examination);
  show(button);
}

/** Why the suggestions can't be applied now, or null. */
function obstacleTo(examination: Examination): string | null {
  if (!window.TintenkateLektorQuality || !connectedEditor() || !window.TintenkateSession?.mayCapture()) {
    return 'Der Editor ist nicht bereit. Es wurde nichts verändert.';
  }
  if (isUnchanged(examination)) return null;
  return 'Das Manuskript wurde seit der KI-Prüfung verändert oder ein anderes Buch geöffnet. Bitte zuerst neu prüfen. Es wurde nichts verändert.';
}

function replaceAll(view: EditorView, accepted: ChangePlan<ChangeSuggestion>['accepted']) {
  asUndoStep(() => {
    const { tr, doc, schema } = view.state;
    for (const { from, to, change } of accepted) {
      // With the passage's own marks: `insertText` would drop a link or a comment's anchor that ends where the passage does.
      tr.replaceWith(from, to, schema.text(change.correction.replace(/\s*\n\s*/g, ' '), doc.nodeAt(from)?.marks));
    }
    view.dispatch(tr);
  });
}

async function applySelectedDudenChanges(examination: Examination) {
  const chosen = examination.changes.filter(({ id }) => examination.selected.has(id));
  if (!chosen.length)
    return nativeAlert('Bitte wähle die KI-Vorschläge ausdrücklich aus, die du nach eigener Prüfung übernehmen möchtest.');
  let obstacle = obstacleTo(examination);
  if (obstacle) return nativeAlert(obstacle);
  const { accepted, skipped } = window.TintenkateLektorQuality!.plan(examination.doc, chosen);
  if (!accepted.length) {
    return nativeAlert(
      'Keine Textstelle konnte eindeutig zugeordnet werden. Bei mehrfach vorkommenden oder formatierten Textstellen bitte manuell korrigieren.',
    );
  }
  const agreed = await nativeConfirm(
    `${accepted.length} KI-Vorschlag/Vorschläge tatsächlich ins Manuskript übernehmen?\n\n${skipped.length} mehrdeutige oder nicht auffindbare Stellen werden ausgelassen. Du kannst die Übernahme im Editor rückgängig machen.`,
  );
  if (!agreed) return;
  obstacle = obstacleTo(examination);
  if (obstacle) return nativeAlert(obstacle);
  try {
    replaceAll(connectedEditor()!, accepted);
  } catch (error) {
    console.error('[Lektor] Vorschläge nicht übernommen:', error);
    return nativeAlert('Änderungen konnten nicht sicher angewendet werden. Bitte den aktuellen Manuskriptstand prüfen.');
  }
  showSuggestionMode(TITLE, false, 'Diese Prüfung ist abgeschlossen. Für weitere Vorschläge starte bitte eine neue Prüfung.');
  const isSaved = (await window.saveLocal?.()) === true;
  window.stats?.();
  const warning = isSaved ? '' : '\n⚠️ Die Speicherung konnte nicht bestätigt werden. Bitte manuell sichern.';
  await nativeAlert(
    `${accepted.length} KI-Vorschläge über den Editor übernommen. ${skipped.length} unsichere Vorschläge ausgelassen.${warning}`,
  );
}
