import type { JobSteps } from '../../ai/published';
import type { FeedbackRecord } from '../published';
import type { BookPart } from './book-parts';

const systemPrompt =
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
/** Feedback and findings together leave a local model room for its answer. */
const mostOfBoth = 36_000;

const joined = (entries: readonly string[]) => entries.join('\n\n');

async function condense(entries: readonly string[], most: number, steps: JobSteps): Promise<readonly string[]> {
  if (joined(entries).length <= most) return entries;
  const next: string[] = [];
  for (let start = 0; start < entries.length; start += groupSize) {
    const group = entries.slice(start, start + groupSize);
    steps.say(`Fasse Befunde zusammen (${start + 1}–${start + group.length} von ${entries.length}) …`);
    next.push(await steps.ask(`${condenseBrief}\n${joined(group)}`, systemPrompt));
  }
  if (next.length >= entries.length) throw new Error('Befunde konnten nicht weiter verdichtet werden.');
  return condense(next, most, steps);
}

/** Holds every part of the book against the feedback, one request after the other, and resolves with the plan for the revision. */
export async function compareWithBook(feedback: readonly FeedbackRecord[], parts: readonly BookPart[], steps: JobSteps): Promise<string> {
  const summary = joined(
    feedback.map(({ name, chapter, text }, index) => `[Feedback ${index + 1} – ${name}, Bereich: ${chapter}]: ${text}`),
  );
  const questions = parts.map(({ title, part, text }, index) => {
    const name = `${title}, Teil ${part}`;
    const prompt = `${partBrief}\n\nFeedback:\n${summary}\n\nKapitel: ${name}\nTEXT:\n${text}`;
    return { name, progress: `Prüfe Manuskript – Abschnitt ${index + 1} von ${parts.length} …`, prompt, systemPrompt };
  });
  const findings = (await steps.askAll(questions)).map(({ part, answer }) => `[${part.name}]\n${answer}`);
  const condensed = joined(
    await condense(findings, Math.min(mostFindings, Math.max(groupSize * 1000, mostOfBoth - summary.length)), steps),
  );
  steps.say('Erstelle den Überarbeitungsplan aus allen Kapitelbefunden …');
  const prompt = `${planBrief}\n\nFEEDBACK:\n${summary}\n\nBEFUNDE ALLER UNTERSUCHTEN ABSCHNITTE (${findings.length}):\n${condensed}`;
  return steps.ask(prompt, systemPrompt);
}
