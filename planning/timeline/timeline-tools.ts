import { type Job, UnreadableReply } from '../../ai/published';
import { counted } from '../../lib/text';
import { lines, onClick, part, tell, toolOfWork } from '../controls';
import { storyFacts } from '../examples';
import { neededText, onAsk, reportOnText } from '../plot/drama-result';
import type { TimelineEvent } from '../published';
import { shownWork } from '../shown-work';
import { addNewEvents } from './chronology';
import { timeline } from './timeline-data';
import { readEvents, scanQuestion, timeLogicQuestion } from './timeline-prompts';

const LIMIT = 8000;
const scanner = toolOfWork();

const mistyped =
  "Die KI hat die Daten leicht fehlerhaft formatiert. Das passiert bei lokalen KIs manchmal.\n\nBitte klicke einfach noch einmal auf 'KI-Scan'!";

function scanManuscript() {
  const passage = neededText('KI-SCAN', 'Bitte schreibe zuerst Text in dein Manuskript.');
  if (!passage) return;
  const excerpt = passage.excerpt(LIMIT);
  let reply = '';
  return scanner.run({
    button: part<HTMLButtonElement>('scanTimelineAiBtn'),
    busyText: '⏳ Scannt …',
    ask: async ask => readEvents((reply = await ask('drama', ...scanQuestion(excerpt.text))), excerpt.text),
    show(found, cutOff) {
      let added = 0;
      const add = (events: TimelineEvent[]) => {
        added = addNewEvents(events, found);
      };
      if (!found.length || !timeline.change(add)) return;
      const done = `✓ ${counted(added, 'Ereignis', 'Ereignisse')} erfolgreich aus dem Text auf die Timeline übertragen!`;
      const known = found.length - added;
      const rest = `${counted(known, 'gefundenes Ereignis steht', 'gefundene Ereignisse stehen')} schon auf der Timeline.`;
      const message = lines(added && done, known && rest, cutOff(), passage.readNote(excerpt));
      void tell('Scan abgeschlossen', message, '✨', 'TIMELINE');
    },
    fail(message, error) {
      if (!(error instanceof UnreadableReply)) return tell('Fehler', `Fehler beim KI-Scan: ${message}`, '❌', 'FEHLER');
      if (/\[.*\]/s.test(reply)) return tell('KI hat sich vertippt', mistyped, '⚠️', 'FEHLER');
      return tell('Fehler', 'Die KI hat keine verwertbaren Daten geliefert. Bitte versuche es noch einmal.', '❌', 'FEHLER');
    },
  });
}

const checkTimeLogic = (job: Job) =>
  reportOnText(job, 'ZEITPRÜFUNG', LIMIT, text => ({
    title: 'Zeit- & Logikprüfung',
    waiting: 'KI prüft Manuskript und Timeline auf echte Zeitwidersprüche …',
    resultTitle: 'Zeitlogik- & Chronologie-Bericht',
    question: timeLogicQuestion(storyFacts(shownWork()).timeline, text),
  }));

/** Lets a model fill the timeline from the text, and check the text's times against it. */
export function installTimelineTools() {
  onClick({ scanTimelineAiBtn: scanManuscript });
  onAsk({ checkTimelineLogicBtn: checkTimeLogic });
}
