import { quoted } from '../../ai/published';
import type { Subplot } from '../published';

/** What is sent to the model: the prompt, and the system prompt. */
export type Question = [prompt: string, systemPrompt: string];

export const dramaturgyQuestion = (model: string, text: string): Question => [
  `Analysiere folgenden Manuskripttext nach dem Modell: "${model.toUpperCase()}":\n${quoted(text)}`,
  'Du bist ein erfahrener Dramaturg.',
];

export const planQuestion = (idea: string): Question => [
  `Erstelle aus dieser Idee einen 12-Kapitel Plot-Fahrplan: "${idea}"`,
  'Du bist ein Bestseller-Plotarchitekt.',
];

export const logicQuestion = (text: string): Question => [`Decke Logikfehler auf: """${text}"""`, 'Du bist ein Chef-Lektor.'];

export function threadsQuestion(strands: readonly Subplot[], text: string): Question {
  const lines = strands.map(({ title, phase, desc }) => `- ${title} (aktuelle Phase: ${phase}): ${desc || 'kein Kernziel hinterlegt'}`);
  const prompt = `Hier sind die definierten Handlungsstränge (Subplots) des Romans:
${quoted(lines.join('\n'))}

Hier ist der aktuelle Manuskripttext:
${quoted(text)}

AUFGABE:
1. Prüfe für jeden einzelnen Handlungsstrang, ob und wo er im Manuskript zuletzt vorkommt.
2. Markiere die Stränge, die als offene Fäden wirken: begonnen, aber nicht weitergeführt oder aufgelöst, vergessene Figuren, Konflikte oder Versprechen an die Leser.
3. Mache für jeden offenen Faden einen konkreten Vorschlag, wo (Kapitel oder Szene) und wie er weitergeführt oder aufgelöst werden könnte.
4. Schließe mit einer kurzen Prioritätenliste: Welcher offene Faden ist am dringendsten?`;
  return [prompt, 'Du bist ein erfahrener Dramaturg und Lektor, spezialisiert auf Subplot-Konsistenz in Romanen.'];
}

export const sequelQuestion = (text: string): Question => [
  `Du bist ein erfahrener Story-Architekt für Romanreihen.

Hier ist der Text (oder ein Auszug) von BAND 1:
${quoted(text)}

AUFGABE: Entwickle einen konkreten Sequel-Plan für BAND 2.
Strukturiere die Antwort so:
1. **Kurz-Synopsis Band 2** (5–8 Sätze)
2. **Was aus Band 1 offen bleibt** (offene Fäden, Figurenbögen, Geheimnisse)
3. **Zentrale Konfliktlinie Band 2**
4. **12-Kapitel-Gerüst** (1–2 Sätze pro Kapitel)
5. **Neue Wendungen / Escalation** gegenüber Band 1
6. **Figurenentwicklung** (wer wächst, wer kippt, wer kommt hinzu)

Schreibe auf Deutsch, klar und praxisnah für den Autor – kein Vorgeplänkel.`,
  'Du bist ein Meister für Romanreihen und Sequel-Dramaturgie.',
];
