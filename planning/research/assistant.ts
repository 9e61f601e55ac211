import { busy } from '../../lib/ui/busy';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { emptyFields, enterPresses, lines, onClick, part, toolOfWork, typed } from '../controls';
import { mayChangePlans, onWorkLeft } from '../shown-work';
import { addResearchItems } from './research-list';

const researcher = toolOfWork();
let lastAnswer = '';

const promptFor = (topic: string) => `Du bist ein erfahrener Fachrechercheur und historischer Berater für Romanautoren.
Recherchiere präzise, faszinierende und historisch bzw. fachlich korrekte Fakten zum folgenden Thema für einen Roman.

THEMA: "${topic}"

STRUKTUR:
1. Die wichtigsten Fakten mit ihrem historischen bzw. fachlichen Kontext
2. Sinneseindrücke und Alltagsdetails (Wie sah es aus, wie roch es, wie klang es?)
3. Typische Fachbegriffe und Vokabular
4. Drei Ideen, wie sich das Detail spannend in die Handlung einweben lässt`;

/** Shows a text in the result box, or hides the box. Only the `answer` in it can be saved. */
function showResult(text: string, answer = '') {
  lastAnswer = answer;
  part('rechercheAiResultWrap').textContent = text;
  part('rechercheAiResultWrap').hidden = !text;
  part('rechercheAiActionsRow').hidden = !answer;
}

function startResearch() {
  const topic = typed('rechercheAiPromptInput');
  if (!topic) return nativeAlert('Bitte gib eine Frage oder ein Thema ein.');
  return researcher.run({
    wait: () => showResult('Recherchiere historische Fakten, Details und Hintergründe …'),
    ask: ask => ask('research', promptFor(topic)),
    show: (reply, cutOff) => showResult(lines(reply.trim() || 'Keine Ergebnisse.', cutOff()), reply.trim()),
    fail: message => showResult(`❌ Fehler: ${message}`),
    drop: () => showResult(''),
  });
}

async function saveAnswer() {
  if (!lastAnswer || !mayChangePlans()) return;
  const title = `Recherche: ${typed('rechercheAiPromptInput') || 'KI-Recherche'}`;
  const save = () => addResearchItems([{ type: 'note', title, text: lastAnswer }]);
  if (!(await busy(part<HTMLButtonElement>('saveAiRechercheBtn'), null, save))) return;
  closeModal(part('rechercheAiModal'));
  await nativeAlert('✓ Recherche-Ergebnis wurde erfolgreich in deinen Notizen gespeichert!');
}

/** Lets a model look up a topic; its answer can be kept as a note. */
export function installAssistant() {
  const dialog = part('rechercheAiModal');
  onClick({ rechercheAiBtn: () => openModal(dialog), startRechercheAiBtn: startResearch, saveAiRechercheBtn: saveAnswer });
  enterPresses('startRechercheAiBtn', dialog);
  onWorkLeft(() => {
    closeModal(dialog);
    emptyFields('rechercheAiPromptInput');
    showResult('');
  });
}
