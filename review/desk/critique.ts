import { countRuns, type JobSteps, readNote, selectedPassage } from '../../ai/published';
import { yieldToBrowser } from '../../lib/async/pause';
import { activeWorkId } from '../../lib/store/key-value';
import { counted, inWords } from '../../lib/text';
import { condenseCritiqueNotes, splitManuscriptForCritique } from './critique-pieces';
import { condensingRequest, finalRequest, pieceRequest } from './critique-prompts';
import { deskJob } from './desk-jobs';
import { tellNoText } from './notices';
import { sheetText } from './sheet-text';
import { getWorkMetaForLektor } from './work-facts';

const TITLE = 'Lektorats-Gutachten';
/** A selection up to this length was hardly meant to be reviewed. */
const SELECTION_THRESHOLD = 20;
/** Above so many parts the author is asked first. */
const MANY_PARTS = 12;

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

/** A local model on an author's machine takes about a minute for each part. */
function confirmDuration(parts: number): Promise<boolean> | undefined {
  const hours = Math.round(parts / 60);
  const duration = hours > 1 ? `${hours} Stunden` : `${parts} Minuten`;
  const message =
    `Das Gutachten liest dein Manuskript in ${parts} Teilen und stellt für jeden eine Anfrage. Mit einem lokalen Modell dauert das etwa ` +
    `${duration}, mit einem Online-Modell kann es Kosten verursachen. Du kannst dabei weiterschreiben und es jederzeit beenden.`;
  return window.customConfirm?.('Langes Gutachten', message, 'Gutachten beginnen', 'Abbrechen', false, 'GUTACHTEN');
}

/** Has the selection or the whole book read piece by piece and the notes turned into one critique. It outlasts a change of the work. */
export async function requestCritique() {
  const job = deskJob('requestCritiqueBtn');
  if (job.reopen()) return;
  const selection = selectedPassage()?.text ?? '';
  const isSelection = selection.length > SELECTION_THRESHOLD;
  const text = isSelection ? selection : getCompleteManuscriptTextForCritique();
  if (!text) return tellNoText('GUTACHTEN');
  const workId = activeWorkId();
  const meta = getWorkMetaForLektor(workId);
  const today = new Date();
  // Taking, counting and cutting a novel are one turn each.
  await yieldToBrowser();
  const words = inWords(countRuns(text));
  await yieldToBrowser();
  const pieces = splitManuscriptForCritique(text);
  const total = pieces.length;
  if (total > MANY_PARTS && !(await confirmDuration(total))) return;
  if (activeWorkId() !== workId) return;

  const parts = pieces.map((piece, index) => {
    const [prompt, systemPrompt] = pieceRequest(piece, index, total, meta);
    const place = isSelection ? 'Analysiere Auswahl – Teil' : 'Gesamtanalyse: Manuskriptteil';
    return { name: `Teil ${index + 1}`, progress: `${place} ${index + 1} von ${total} …`, prompt, systemPrompt };
  });
  const scopeOf = (read: number) => {
    if (isSelection && read === total) return `Ausgewählter Textabschnitt (${words}; vollständig analysiert)`;
    const extent = read < total ? `${read} von ${total} Teilen` : `in ${counted(total, 'Teil', 'Teilen')} vollständig`;
    return `${isSelection ? 'Ausgewählter Textabschnitt' : 'Gesamter vorliegender Manuskripttext'} (${words}; ${extent} analysiert)`;
  };
  await job.start({
    title: TITLE,
    waiting: isSelection ? 'Analysiere ausgewählten Textabschnitt …' : `Analysiere vollständiges Manuskript (${words}) …`,
    async work({ say, ask, askAll }: JobSteps) {
      const notes = await askAll(parts);
      if (!isSelection) say('Führe alle Teilanalysen zum Gesamtgutachten zusammen …');
      const evidence = await condenseCritiqueNotes(
        notes.map(({ answer }) => answer),
        batch => ask(...condensingRequest(batch, meta)),
      );
      const critique = await ask(...finalRequest(evidence, scopeOf(notes.length), today, meta));
      const read = readNote(text.length, text.length, isSelection ? ' deiner Auswahl' : '');
      return { title: `${TITLE}: „${meta.title}“`, content: [critique], notes: [read] };
    },
    failure: message => `Fehler beim Erstellen des Gutachtens: ${message}`,
  });
}
