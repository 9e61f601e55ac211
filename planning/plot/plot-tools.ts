import { bookPassage, type Job, passageOf } from '../../ai/published';
import { readPlainText } from '../../io/published';
import { germanNumber, reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { enterPresses, keepDraftWithWork, onClick, part, tell, typed } from '../controls';
import { onAsk, report, reportOnText } from './drama-result';
import { subplots } from './plot-data';
import { dramaturgyQuestion, logicQuestion, planQuestion, sequelQuestion, threadsQuestion } from './prompts';

const checkDramaturgy = (job: Job) =>
  reportOnText(job, 'DRAMATURGIE', 8000, text => {
    const model = typed('dramaturgyModelSelect');
    const [, name] = part<HTMLSelectElement>('dramaturgyModelSelect').selectedOptions[0]!.text.split(/^\S+ /);
    return {
      title: 'Dramaturgie-Check',
      waiting: 'Analysiere Manuskript auf Dramaturgie und Wendepunkte …',
      resultTitle: `Dramaturgie: ${name}`,
      question: dramaturgyQuestion(model, text),
    };
  });

function generatePlan(job: Job) {
  const idea = typed('plotFahrplanInput');
  if (!idea) return tell('Eingabe fehlt', 'Bitte gib eine 1-Satz-Idee ein.', '💡', 'PLOT-FAHRPLAN');
  return report(job, {
    title: '12-Schritte Plot-Fahrplan',
    waiting: 'Erstelle detaillierten 12-Kapitel-Fahrplan …',
    question: planQuestion(idea),
  });
}

function checkLogicGaps(job: Job) {
  const around = { title: 'Logik-Lücken', waiting: 'Prüfe Text auf Widersprüche …', resultTitle: 'Logik-Lücken & Konsistenz' };
  const about = (text: string) => ({ ...around, question: logicQuestion(text) });
  return reportOnText(job, 'LOGIK-CHECK', 7000, about, 'Kein Text vorhanden.');
}

function checkThreads(job: Job) {
  const strands = subplots.read();
  if (!strands.length) {
    return tell('Keine Stränge angelegt', 'Bitte lege zuerst über „＋ Strang“ mindestens einen Handlungsstrang an.', '⚠️', 'SUBPLOTS');
  }
  return reportOnText(job, 'SUBPLOTS', 8000, text => ({
    title: 'Subplot-Fäden-Check',
    waiting: 'Prüfe, welche Handlungsstränge offen oder unvollständig sind …',
    question: threadsQuestion(strands, text),
  }));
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

const usualCauses = `Typische Ursachen:
• Ollama läuft nicht, oder das gewählte Modell ist nicht installiert
• Für ein Online-Modell fehlt die Verbindung oder das Kontingent
Beides zeigt dir „Verbindung testen“ unter „System“.`;

function forgeSequel(job: Job) {
  const passage = book1Text ? passageOf(book1Text, book1Text.length, ' aus Band 1') : bookPassage();
  if (!passage.text) {
    return tellOfSequel('Kein Text', 'Lade zuerst Band 1 mit „📁 Band 1 laden“ oder schreibe Text ins aktuelle Manuskript.', '⚠️');
  }
  const excerpt = passage.excerpt(12_000);
  return report(job, {
    title: 'Sequel-Planer',
    waiting: 'Schmiede Plot für Teil 2 …\n\n(Das kann 20–60 Sekunden dauern.)',
    resultTitle: 'Sequel-Plot (Band 2)',
    question: sequelQuestion(excerpt.text),
    read: passage.readNote(excerpt),
    failure: message => `❌ ${message}\n\n${usualCauses}`,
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
  onClick({ loadBook1Btn: () => picker.click() });
  onAsk({
    checkDramaturgyBtn: checkDramaturgy,
    generateFahrplanBtn: generatePlan,
    checkLogicGapsBtn: checkLogicGaps,
    checkSubplotsConsistencyBtn: checkThreads,
    forgeSequelBtn: forgeSequel,
  });
  enterPresses('generateFahrplanBtn', part('plotFahrplanInput'));
  keepDraftWithWork(part('plotFahrplanInput').parentElement!);
}
