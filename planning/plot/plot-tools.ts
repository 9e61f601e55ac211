import { readPlainText } from '../../io/published';
import { germanNumber, reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { enterPresses, keepDraftWithWork, onClick, part, tell, typed } from '../controls';
import { neededText, report, sheetText } from './drama-result';
import { subplots } from './plot-data';
import { dramaturgyQuestion, logicQuestion, planQuestion, sequelQuestion, threadsQuestion } from './prompts';

function checkDramaturgy() {
  const text = neededText('DRAMATURGIE');
  if (!text) return;
  const model = typed('dramaturgyModelSelect');
  return report({
    waiting: ['Dramaturgie-Check', 'Analysiere Manuskript auf Dramaturgie und Wendepunkte …'],
    question: dramaturgyQuestion(model, text),
    result: reply => [`Dramaturgie (${model})`, reply, true],
  });
}

function generatePlan() {
  const idea = typed('plotFahrplanInput');
  if (!idea) return tell('Eingabe fehlt', 'Bitte gib eine 1-Satz-Idee ein.', '💡', 'PLOT-FAHRPLAN');
  return report({
    waiting: ['12-Schritte Plot-Fahrplan', 'Erstelle detaillierten 12-Kapitel-Fahrplan …'],
    question: planQuestion(idea),
    result: reply => ['12-Schritte Plot-Fahrplan', reply, true],
  });
}

function checkLogicGaps() {
  const text = neededText('LOGIK-CHECK', 'Kein Text vorhanden.');
  if (!text) return;
  return report({
    waiting: ['Logik-Lücken', 'Prüfe Text auf Widersprüche …'],
    question: logicQuestion(text),
    result: reply => ['Logik-Lücken & Konsistenz', reply, true],
  });
}

function checkThreads() {
  const strands = subplots.read();
  if (!strands.length) {
    return tell('Keine Stränge angelegt', 'Bitte lege zuerst über „＋ Strang“ mindestens einen Handlungsstrang an.', '⚠️', 'SUBPLOTS');
  }
  const text = neededText('SUBPLOTS');
  if (!text) return;
  return report({
    waiting: ['Subplot-Fäden-Check', 'Prüfe, welche Handlungsstränge offen oder unvollständig sind …'],
    question: threadsQuestion(strands, text),
    result: reply => ['Subplot-Fäden-Check', reply, true],
  });
}

/** The text of the first volume. It belongs to no work: the author loads it in one and plans the sequel in another. */
let book1Text = '';

const tellOfSequel = (title: string, message: string, icon: string) => void tell(title, message, icon, 'SEQUEL-PLANER');

async function loadBook1(file: File) {
  const name = file.name || 'Band1';
  try {
    const text = (await readPlainText(file)).trim();
    if (text.length < 80) {
      const advice = 'Bitte .txt, .md, .docx oder .pdf mit echtem Romantext verwenden.';
      return tellOfSequel('Zu wenig Text', `Aus „${name}“ konnte kaum lesbarer Text gelesen werden.\n${advice}`, '⚠️');
    }
    book1Text = text;
    const length = `${germanNumber(text.length)} Zeichen bereit für den Sequel-Planer.`;
    tellOfSequel('Band 1 geladen', `✓ Band 1 („${name}“) geladen!\n${length}`, '📁');
  } catch (error) {
    tellOfSequel('Fehler', `Band 1 konnte nicht gelesen werden: ${reasonOf(error)}`, '❌');
  }
}

const emptyReply = `❌ Die KI hat eine leere Antwort geliefert.

Versuche es noch einmal oder wähle unter „System“ für „Subplots, Timeline & Plot“ ein anderes Modell.`;

const usualCauses = `Typische Ursachen:
• Ollama läuft nicht, oder das gewählte Modell ist nicht installiert
• Für ein Online-Modell fehlt die Verbindung oder das Kontingent
Beides zeigt dir „Verbindung testen“ unter „System“.`;

function forgeSequel() {
  const text = book1Text || sheetText();
  if (!text) {
    return tellOfSequel('Kein Text', 'Lade zuerst Band 1 hoch (Button „Band 1 laden“) oder schreibe Text ins aktuelle Manuskript.', '⚠️');
  }
  return report({
    waiting: ['Sequel-Planer', 'Schmiede Plot für Teil 2 …\n\n(Das kann 20–60 Sekunden dauern.)'],
    question: sequelQuestion(text),
    result: reply => (reply.trim() ? ['Sequel-Plot (Band 2)', reply.trim(), true] : ['Sequel-Planer', emptyReply, 'failed']),
    failure: message => ['Sequel-Planer – Fehler', `❌ ${message}\n\n${usualCauses}`, 'failed'],
  });
}

/** The five questions about the plot that the panel puts to a model. */
export function installPlotTools() {
  const picker = part<HTMLInputElement>('book1FileInput');
  picker.addEventListener('change', () => {
    const file = picker.files?.[0];
    picker.value = '';
    if (file) void busy(part<HTMLButtonElement>('loadBook1Btn'), '⏳ Liest …', () => loadBook1(file));
  });
  onClick({
    checkDramaturgyBtn: checkDramaturgy,
    generateFahrplanBtn: generatePlan,
    checkLogicGapsBtn: checkLogicGaps,
    checkSubplotsConsistencyBtn: checkThreads,
    loadBook1Btn: () => picker.click(),
    forgeSequelBtn: forgeSequel,
  });
  enterPresses('generateFahrplanBtn', part('plotFahrplanInput'));
  keepDraftWithWork(part('plotFahrplanInput').parentElement!);
}
