import { yieldToBrowser } from '../../lib/async/pause';
import { activeWorkId } from '../../lib/store/key-value';
import { inWords, reasonOf } from '../../lib/text';
import { callAi } from './ai-queue';
import { condenseCritiqueNotes, splitManuscriptForCritique } from './critique-pieces';
import { condensingRequest, finalRequest, pieceRequest } from './critique-prompts';
import { countRuns } from './excerpt';
import { tellNoText } from './notices';
import { showLektorModal } from './result-dialog';
import { selectedText, sheetText } from './sheet-text';
import { getWorkMetaForLektor } from './work-facts';

const TITLE = 'Lektorats-Gutachten';
/** A selection up to this length was hardly meant to be reviewed. */
const SELECTION_THRESHOLD = 20;

/** The whole book, with what was typed since the last save. */
function getCompleteManuscriptTextForCritique(): string {
  const core = window.ManuscriptCore;
  try {
    core?.syncFromEditor();
  } catch (error) {
    console.warn('[Lektor] Das Gutachten liest den zuletzt gespeicherten Stand:', error);
  }
  return core?.getPlainText().trim() || sheetText().trim();
}

/** Has the selection or the whole book read piece by piece and the notes turned into one critique. It outlasts a change of the work. */
export async function requestCritique() {
  const selection = selectedText();
  const isSelection = selection.length > SELECTION_THRESHOLD;
  const text = isSelection ? selection : getCompleteManuscriptTextForCritique();
  if (!text) return tellNoText('GUTACHTEN');
  const workId = activeWorkId();
  const meta = getWorkMetaForLektor(workId);
  const today = new Date();
  // Taking, counting and cutting a novel are one turn each.
  await yieldToBrowser();
  const words = inWords(countRuns(text));
  const status = (line: string) => showLektorModal(TITLE, line, 'waiting');
  try {
    status(isSelection ? 'Analysiere ausgewählten Textabschnitt …' : `Analysiere vollständiges Manuskript (${words}) …`);
    await yieldToBrowser();
    const pieces = splitManuscriptForCritique(text);
    const total = pieces.length;
    const notes: string[] = [];
    for (const [index, piece] of pieces.entries()) {
      status(`${isSelection ? 'Analysiere Auswahl – Teil' : 'Gesamtanalyse: Manuskriptteil'} ${index + 1} von ${total} …`);
      notes.push(await callAi(...pieceRequest(piece, index, total, meta)));
    }
    if (!isSelection) status('Führe alle Teilanalysen zum Gesamtgutachten zusammen …');
    const evidence = await condenseCritiqueNotes(notes, batch => callAi(...condensingRequest(batch, meta)));
    const scope = isSelection
      ? `Ausgewählter Textabschnitt (${words}; vollständig analysiert)`
      : `Gesamter vorliegender Manuskripttext (${words}; in ${total} ${total === 1 ? 'Teil' : 'Teilen'} vollständig analysiert)`;
    showLektorModal(`${TITLE}: „${meta.title}“`, await callAi(...finalRequest(evidence, scope, today, meta)), true, workId);
  } catch (error) {
    showLektorModal('Fehler', `Fehler beim Erstellen des Gutachtens: ${reasonOf(error)}`, 'failed');
  }
}
