import { isObject } from '../../lib/store/work-record';
import type { FeedbackRecord } from '../published';
import type { BookPart } from './book-parts';

export const systemPrompt =
  'Du bist ein sorgfältiger Lektor. Erfinde keine Kapitel, Belege oder Textstellen. Trenne Lesermeinung von belegtem Textbefund.';

const partBrief =
  'Vergleiche nur den Buchabschnitt, der vollständig in dieser Anfrage enthalten ist, mit dem Testleser-Feedback. ' +
  'Antworte mit maximal 1.800 Zeichen: belegte Beobachtungen, jeweils mit der genauen Textstelle als kurzem Zitat, dem zugehörigen ' +
  'Feedback und einer konkreten Überarbeitung. Wo sich im Text nichts nachweisen lässt, antworte „Nicht belegt“. ' +
  'Erfinde keine Handlung über den vorliegenden Abschnitt hinaus.';

const condenseBrief = 'Fasse die belegten Kapitelbefunde präzise zusammen. Kapitel- und Teilnummern behalten, nichts hinzuerfinden:';

const planBrief =
  'Erstelle aus den belegten Befunden einen chronologischen, kapitelbezogenen To-Do-Plan. Berücksichtige den Konsens der Testleser, ' +
  'die konkreten Kapitelbefunde, die Unsicherheiten und 3 Quick Wins. Benenne ausdrücklich die Punkte, die der Text nicht bestätigt. ' +
  'Erfinde kein Kapitel und keine Textstelle.';

/** The findings that the last request may carry, in characters, and how many of them are condensed in one request. */
const mostFindings = 24_000;
const groupSize = 8;

/** Shows what is being done and asks the model. Rejects when the comparison is no longer wanted. */
export type AskStep = (progress: string, prompt: string) => Promise<unknown>;

/** An answer's text, also where a model wraps it in an object. */
function aiText(reply: unknown): string {
  if (!isObject(reply)) return typeof reply === 'string' ? reply.trim() : '';
  return String(reply.content || reply.response || (isObject(reply.message) && reply.message.content) || '').trim();
}

async function needText(reply: Promise<unknown>, failure: string): Promise<string> {
  const text = aiText(await reply);
  if (!text) throw new Error(failure);
  return text;
}

const joined = (entries: readonly string[]) => entries.join('\n\n');

async function condense(entries: readonly string[], ask: AskStep): Promise<readonly string[]> {
  if (joined(entries).length <= mostFindings) return entries;
  const next: string[] = [];
  for (let start = 0; start < entries.length; start += groupSize) {
    const group = entries.slice(start, start + groupSize);
    const progress = `Fasse Befunde zusammen (${start + 1}–${start + group.length} von ${entries.length}) …`;
    next.push(await needText(ask(progress, `${condenseBrief}\n${joined(group)}`), 'Zusammenfassung unvollständig.'));
  }
  if (next.length >= entries.length) throw new Error('Befunde konnten nicht weiter verdichtet werden.');
  return condense(next, ask);
}

/** Holds every part of the book against the feedback, one request after the other, and resolves with the plan for the revision. */
export async function compareWithBook(feedback: readonly FeedbackRecord[], parts: readonly BookPart[], ask: AskStep): Promise<string> {
  const summary = joined(
    feedback.map(({ name, chapter, text }, index) => `[Feedback ${index + 1} – ${name}, Bereich: ${chapter}]: ${text}`),
  );
  const findings: string[] = [];
  for (const [index, { title, part, text }] of parts.entries()) {
    const place = `${title}, Teil ${part}`;
    const prompt = `${partBrief}\n\nFeedback:\n${summary}\n\nKapitel: ${place}\nTEXT:\n${text}`;
    const reply = ask(`Prüfe Manuskript – Abschnitt ${index + 1} von ${parts.length} …`, prompt);
    findings.push(`[${place}]\n${await needText(reply, `Kein KI-Ergebnis für ${place}.`)}`);
  }
  const condensed = joined(await condense(findings, ask));
  const prompt = `${planBrief}\n\nFEEDBACK:\n${summary}\n\nBEFUNDE ALLER UNTERSUCHTEN ABSCHNITTE (${parts.length}):\n${condensed}`;
  const reply = ask('Erstelle den Überarbeitungsplan aus allen Kapitelbefunden …', prompt);
  return needText(reply, 'Die KI hat keinen Überarbeitungsplan zurückgegeben.');
}
