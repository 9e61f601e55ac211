import { sentenceEnd } from '../lib/text';

/** The beginning of a text, as much of it as a prompt may carry. */
export interface PromptExcerpt {
  text: string;
  truncated: boolean;
  originalLength: number;
}

const CHARACTERS_PER_WORD = 5.8;

const wholeSentences = new RegExp(`^.*(?:${sentenceEnd}|["“”])(?=\\s)`, 's');

/** The place for a cut: `at`, or one before it where it would tear a surrogate pair apart. */
export const wholeCharacterEnd = (text: string, at: number) => ((text.codePointAt(at - 1) ?? 0) > 0xffff ? at - 1 : at);

/** The number of stretches between white space. */
export function countRuns(text: string): number {
  const run = /\S+/g;
  let count = 0;
  while (run.test(text)) count++;
  return count;
}

/** Cuts a text that is longer than the limit after a late sentence, else at a late blank, else at the limit. */
export function truncateTextForPrompt(text: string, limit: number): PromptExcerpt {
  const originalLength = text.length;
  if (originalLength <= limit) return { text, truncated: false, originalLength };
  const taken = text.slice(0, wholeCharacterEnd(text, limit));
  const late = Math.floor(0.6 * limit);
  const sentences = wholeSentences.exec(taken.slice(late))?.[0];
  const blank = taken.lastIndexOf(' ');
  const end = sentences ? late + sentences.length : blank > 0.5 * limit ? blank : taken.length;
  return { text: taken.slice(0, end).trim(), truncated: true, originalLength };
}

/** Tells the model that the end of an excerpt is not the end of the text; empty for one that was not cut. */
export function truncationNoteFor({ text, truncated, originalLength }: PromptExcerpt, label = 'Text'): string {
  if (!truncated) return '';
  const total = Math.round(originalLength / CHARACTERS_PER_WORD);
  return `
HINWEIS ZUR TEXTLÄNGE: Der folgende ${label} ist AUS TECHNISCHEN GRÜNDEN (Kontextlänge) auf die ersten ca. ${countRuns(text)} Wörter gekürzt worden (geschätzt ca. ${total} Wörter insgesamt vorhanden). Das Ende des Auszugs ist NICHT das wirkliche Ende des Kapitels oder des Manuskripts. Werte das abrupte Ende nicht als Fragment, Cliffhanger oder geplanten Schnitt und schlage keine "Fortsetzung" vor. Der übrige Text existiert, er wurde dir nur nicht übergeben.
`;
}
