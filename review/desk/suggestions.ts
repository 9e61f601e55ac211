import { type JobResult, openPassage, selectedPassage } from '../../ai/published';
import { asUndoStep, type EditorView, type SheetNode } from '../../core/editor/published';
import { saveChange } from '../../frame/published';
import { activeWorkId } from '../../lib/store/key-value';
import { counted, germanNumber } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import type { ChangePlan, ChangeSuggestion } from '../published';
import { deskJob } from './desk-jobs';
import { tellNoText } from './notices';
import { connectedEditor } from './sheet-text';
import { suggestionList } from './suggestion-list';
import { proposedChanges, SUGGESTION_ROLE, suggestionPrompt } from './suggestion-request';
import { getKnownCharacterNames } from './work-facts';

const LIMIT = 7000;
const TITLE = 'KI-Korrekturvorschläge';
const BUTTON = 'checkDudenBtn';

/** One request: what was examined, what the model proposed, and what the author has ticked of it. */
interface Examination {
  workId: string;
  doc: SheetNode;
  scope: string;
  changes: ChangeSuggestion[];
  selected: Set<string>;
}

/** Also when the author has looked at another chapter meanwhile: coming back builds the sheet anew, from the same text. */
function isUnchanged({ workId, doc }: Examination): boolean {
  const present = connectedEditor()?.state.doc;
  if (!present || activeWorkId() !== workId) return false;
  return present === doc || (present.nodeSize === doc.nodeSize && JSON.stringify(present) === JSON.stringify(doc));
}

/** Asks the model for corrections and lists them, none ticked. */
export async function requestSuggestions() {
  const job = deskJob(BUTTON);
  if (job.reopen()) return;
  // Only what is on the sheet can be corrected there.
  const passage = selectedPassage() ?? openPassage();
  const { text } = passage;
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

  const excerpt = passage.excerpt(LIMIT);
  const scope = excerpt.truncated
    ? `Nur Auszug analysiert: ${germanNumber(excerpt.text.length)} von ${germanNumber(text.length)} Zeichen.`
    : `Analysierter Text: ${germanNumber(text.length)} Zeichen.`;
  const examination: Examination = { workId, doc, scope, changes: [], selected: new Set() };
  await job.start({
    title: TITLE,
    waiting: '✨ KI prüft Textauszug auf mögliche Fehler – keine Duden-Zertifizierung …',
    meanwhile: 'Ändere den Text erst wieder, wenn du die Vorschläge übernommen hast. Sonst passen sie nicht mehr.',
    async work({ ask }) {
      const reply = await ask(suggestionPrompt(excerpt, getKnownCharacterNames(workId)), SUGGESTION_ROLE);
      if (!isUnchanged(examination)) {
        throw new Error('Das Manuskript wurde während der KI-Prüfung geändert oder gewechselt. Bitte Prüfung neu starten.');
      }
      examination.changes = quality.sanitize(proposedChanges(reply), excerpt.text);
      return { ...suggestionsOf(examination), notes: [passage.readNote(excerpt)] };
    },
    failure: message => `Prüfung fehlgeschlagen: ${message}`,
  });
}

function suggestionsOf(examination: Examination): JobResult {
  const { changes, scope, selected } = examination;
  const title = `${TITLE} · ungeprüft`;
  const nothing = 'Keine auswertbaren Vorschläge gefunden. Das bedeutet NICHT, dass der Text fehlerfrei ist.';
  if (!changes.length) return { title, content: [nothing], actions: [] };
  const onclick = () => applySelectedDudenChanges(examination);
  const attributes = { type: 'button', id: 'applyDudenSelectedBtn', class: 'btn-drama-main tk-primary', onclick };
  const button = el('button', attributes, '✓ Manuell ausgewählte Vorschläge übernehmen');
  return { title, content: suggestionList(changes, scope, selected), actions: [button] };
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
  const leftOut = skipped.length
    ? `${counted(skipped.length, 'mehrdeutige oder nicht auffindbare Stelle wird', 'mehrdeutige oder nicht auffindbare Stellen werden')} ausgelassen. `
    : '';
  const lost = chosen.length === examination.changes.length ? '' : 'Die nicht ausgewählten Vorschläge verfallen damit. ';
  const agreed = await nativeConfirm(
    `${counted(accepted.length, 'KI-Vorschlag', 'KI-Vorschläge')} tatsächlich ins Manuskript übernehmen?\n\n${leftOut}${lost}Du kannst die Übernahme mit Strg+Z rückgängig machen.`,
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
  const done = 'Diese Prüfung ist abgeschlossen. Für weitere Vorschläge starte bitte eine neue Prüfung.';
  deskJob(BUTTON).replace({ title: TITLE, content: [done], actions: [] });
  const isSaved = await saveChange();
  const passedOver = skipped.length ? ` ${counted(skipped.length, 'unsicherer Vorschlag', 'unsichere Vorschläge')} ausgelassen.` : '';
  const warning = isSaved ? '' : '\n⚠️ Die Speicherung konnte nicht bestätigt werden. Bitte manuell sichern.';
  await nativeAlert(`${counted(accepted.length, 'KI-Vorschlag', 'KI-Vorschläge')} übernommen.${passedOver}${warning}`);
}
