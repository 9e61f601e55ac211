import { quoted } from '../manuscript-text';
import type { TextQuestion } from '../reply/prose';
import type { Wishes } from './form';

const ownWords = ({ idea, goal, conflict }: Wishes) => [idea, goal, conflict].filter(Boolean);

const scenePlan = ({ goal, conflict }: Wishes) =>
  (goal && `\n- Szenenziel der Figur: ${goal}`) + (conflict && `\n- Haupthindernis / Konflikt: ${conflict}`);

export const firstChapterBrief = (wishes: Wishes): TextQuestion => ({
  name: 'Kapitel',
  system: 'Du bist ein meisterhafter Roman-Autor.',
  wishes: ownWords(wishes),
  prompt: `Schreibe den Beginn von Kapitel 1 für einen Roman.
- Idee: ${wishes.idea}
- Stil: ${wishes.style}
- Erzähltempo: ${wishes.pacing}
- Epoche: ${wishes.era}
- Dialoge: ${wishes.dialogue}
- Perspektive: ${wishes.perspective}
- Zeitform: ${wishes.tense}
- Tonalität: ${wishes.tones.join(', ') || 'Spannend'}
- Sinne: ${wishes.senses.join(', ') || 'Alle'}${scenePlan(wishes)}

Gib den Text mit "--- Kapitel 1 ---" als Überschrift und in Absätzen auf Deutsch aus.
Keine Begrüßung, kein Vorgeplänkel.`,
});

const theme = ({ idea }: Wishes) =>
  idea ? `Thema für das neue Kapitel: "${idea}"` : 'Führe die Handlung, Figuren und offenen Konflikte in einem neuen Kapitel weiter.';

export const nextChapterBrief = (number: number, bookEnd: string, wishes: Wishes): TextQuestion => ({
  name: 'Kapitel',
  system: 'Du bist ein meisterhafter Romanautor.',
  wishes: ownWords(wishes),
  prompt: `Hier ist der bisherige Text aus dem Manuskript (Ende von Kapitel ${number - 1}):
${quoted(bookEnd)}

AUFGABE:
Schreibe das direkt anschließende KAPITEL ${number} für diesen Roman.
${theme(wishes)}${scenePlan(wishes)}

AUSGABE:
Beginne deine Ausgabe genau mit der Überschrift:
--- Kapitel ${number} ---

Danach folgt der Fließtext in Absätzen. Keine Begrüßung, kein Vorgeplänkel.`,
});

export const cliffhangerBrief = (bookEnd: string): TextQuestion => ({
  name: 'Cliffhanger',
  system: 'Du bist ein Meister für packende Cliffhanger.',
  prompt: `Lies den letzten Absatz:
${quoted(bookEnd)}

Schärfe das Kapitelende mit einem dramatischen Cliffhanger nach.`,
});
