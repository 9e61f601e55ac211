/** What the word finder asks, and what it makes of the answer. */
import { endOfText, quoted } from '../manuscript-text';
import { readWords } from '../reply/words';

export const GAP = '???';
export const CONTEXT_LENGTH = 1200;

/** Whether this text before the caret ends in exactly three question marks. */
export const endsInGap = (text: string) => text.endsWith(GAP) && text.at(-4) !== '?';

export const WORD_SYSTEM_PROMPT = 'Du bist ein präzises Synonym- und Wortfindungs-Werkzeug für belletristische Texte auf Deutsch.';

export const wordPrompt = (
  context: string,
) => `Der Autor schreibt gerade an einem Roman und kommt an dieser Stelle nicht auf das passende Wort.
Er hat ??? als Platzhalter für das fehlende Wort bzw. den fehlenden kurzen Ausdruck gesetzt.

TEXT BIS ZUR LÜCKE:
${quoted(endOfText(context, CONTEXT_LENGTH) + GAP)}

AUFGABE:
Gib GENAU 6 passende Wort- oder kurze Ausdrucksvorschläge, die anstelle von ??? grammatikalisch
(Wortart, Kasus, Numerus, Genus) und inhaltlich/stilistisch an dieser Stelle passen.
Antworte AUSSCHLIESSLICH mit einer Komma-getrennten Liste der 6 Vorschläge.
KEINE Nummerierung, KEINE Erklärungen, KEINE Anführungszeichen, KEIN Vorgeplänkel.`;

/** What the prompt says around the author's text. */
const TASK = wordPrompt('').replace(/""".*?"""/s, '');

export const suggestionsIn = (reply: string): string[] => readWords(reply, 6, TASK);
