import { quoted, readList, replyText, withoutMarks } from '../../ai/published';
import { isObject } from '../../lib/store/work-record';
import { randomTail } from '../plan';
import type { Question } from '../plot/prompts';
import type { TimelineEvent } from '../published';
import { soundEvents } from './timeline-data';

const sample = {
  title: 'Ereignis-Titel',
  type: 'present',
  date: 'Datum/Zeit (z. B. Montag, 14. Okt 1894, 23:00 Uhr)',
  year: 1894,
  chapter: 'Kapitelangabe',
  chars: 'Beteiligte Figuren kommagetrennt',
  desc: 'Kurzbeschreibung was passiert',
};

export const scanQuestion = (text: string): Question => [
  `Scanne den folgenden Romantext und extrahiere alle chronologischen Ereignisse, Tage, Daten, Uhrzeiten und Rückblenden.

TEXT:
${quoted(text)}

Antworte STRENG als valides JSON-Array in diesem Format ("type" ist present, flashback, backstory oder future):
${JSON.stringify([sample], null, 2)}

Verwende innerhalb der Texte KEINE doppelten Anführungszeichen, sondern einfache.`,
  'Du bist ein präziser Timeline- und Chronologie-Experte für Romane.',
];

/** What a model may have copied; the year of the sample is none of it for a book that names that year. */
const formFor = (text: string) => (text.includes(String(sample.year)) ? { ...sample, date: 'Datum/Zeit', year: 0 } : sample);

/** New events of a model's reply about this text, in its order. Throws `UnreadableReply`. */
export function readEvents(reply: string, text: string): TimelineEvent[] {
  const found = readList(
    reply,
    value => {
      if (!isObject(value)) return null;
      const texts = Object.fromEntries(Object.keys(sample).map(member => [member, withoutMarks(replyText(value[member]))]));
      if (!Object.values(texts).some(Boolean)) return null;
      return { id: `tl_${Date.now()}_${randomTail(3)}`, ...texts };
    },
    formFor(text),
  );
  // Three characters are too few to tell dozens of events of one millisecond apart for certain.
  for (const event of found) while (found.some(other => other !== event && other.id === event.id)) event.id += randomTail(1);
  return soundEvents(found);
}

export function timeLogicQuestion(events: readonly TimelineEvent[], text: string): Question {
  const lines = events.map(
    ({ date, year, type, title, desc, chars }) => `- [${date || year || 'Zeit'}] (${type}) "${title}": ${desc} (Figuren: ${chars})`,
  );
  const prompt = `Du bist ein strenger, aber fairer Kontinuitätsprüfer für Romane. Du prüfst NUR die zeitliche Logik und gibst kein Feedback zu Stil, Pacing, Lektorat oder Dramaturgie.

TIMELINE (falls hinterlegt):
${quoted(lines.join('\n') || 'Keine Timeline hinterlegt.')}

MANUSKRIPTTEXT:
${quoted(text)}

AUFGABE: Finde nur echte Zeitprobleme dieser vier Arten:
1. Harte Widersprüche bei Daten oder Wochentagen.
2. Unmögliche Reisezeiten oder physisch unmögliche Zeitspannen.
3. Unstimmigkeiten bei Altersangaben und Rückblenden.
4. Relative Zeitwörter ("gestern", "heute", "vorgestern", "letztes Wochenende", "vor drei Tagen", "nächste Woche"). Sie hängen vom Sprechzeitpunkt der jeweiligen Szene ab. Melde sie nur, wenn sie unter jeder plausiblen Annahme von Wochentag und Datum unmöglich sind.
   Kein Fehler: Eine Figur nennt dasselbe Fest "gestern" und "letztes Wochenende", denn die Szene kann an einem Montag spielen.
   Fehler: In derselben Szene ist dieselbe Ankunft erst "gestern" und dann "vor drei Tagen" geschehen.

AUSGABEFORMAT (auf Deutsch):
Kritische Zeitfehler
Nur harte Widersprüche, jeweils mit zitierten Textstellen und kurzer Begründung. Leer, wenn es keine gibt.

Mögliche Unschärfen
Optional. Als "unklar / prüfenswert" kennzeichnen, nicht als kritisch.

Fazit
Ein Satz.

REGELN:
- Kein Feedback zu Pacing, Stil, Dialogen oder Lektorat.
- Melde lieber zu wenig, als zu streng zu urteilen.
- Gibt es keinen echten Widerspruch, schreibe: "Keine kritischen Zeitfehler gefunden."`;
  return [
    prompt,
    'Du bist ein fairer Kontinuitäts- und Zeitprüfer für Romane. Du meldest nur echte zeitliche Widersprüche und mischst kein Pacing- oder Lektoratsfeedback ein.',
  ];
}
