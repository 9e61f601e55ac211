/** How fast a chapter reads, from 1 to 10: estimated from its text, or as a model judges it. */

import { unicodeWordCount } from '../../core/model/published';
import { isObject } from '../../lib/store/work-record';
import { germanDecimal } from '../../lib/text';
import { readList, replyNumber, replyText, UnreadableReply } from '../reply/data';
import { withoutMarks } from '../reply/marks';

export interface ChapterText {
  /** From 1, among the chapters that have text. */
  number: number;
  title: string;
  text: string;
}

export interface PacingRow {
  chapter: number;
  title: string;
  score: number;
  wordCount: number;
  pacing: string;
  emotion: string;
  critique: string;
}

const INTENSE_WORDS =
  /\b(schrei|blut|tot|waffe|kugel|sturz|feuer|rennen|atem|panik|angst|herzschlag|flucht|stich|explod|schlag|kampf|sturm|schmerz)\b/gi;
const CALM_WORDS = /\b(ruhig|stille|schlafen|kaffee|tee|morgen|abend|spaziergang|nachdenken|erinnern|blick|wind|sonne|lächeln|sanft)\b/gi;

const labels = {
  calm: {
    pacing: 'Ruhig & Atmosphärisch',
    emotion: 'Reflexion & Beobachtung',
    critique: 'Ausführliche Beschreibungen. Achte darauf, dass die Szene nicht zu statisch wirkt.',
  },
  medium: {
    pacing: 'Dynamisch & Ausgewogen',
    emotion: 'Konflikt & Dialog',
    critique: 'Gute Balance zwischen Dialogen und Handlungsschritten.',
  },
  climax: {
    pacing: 'Hochexplosiv / Hohes Tempo',
    emotion: 'Spannung & Dringlichkeit',
    critique: 'Rasanter Takt mit kurzen Sätzen. Bietet maximale Lesedynamik.',
  },
};

export const bandOf = (score: number) => (score <= 3 ? 'calm' : score <= 7 ? 'medium' : 'climax');

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;
const onScale = (score: number) => Math.min(10, Math.max(1, Math.round(score)));

function forSentenceLength(average: number): number {
  if (average < 10) return 2;
  if (average < 13) return 1;
  return average > 22 ? -2 : 0;
}

/** Scores a chapter by the length of its sentences, its exclamations and its signal words. */
export function localRow({ number, title, text }: ChapterText): PacingRow {
  const wordCount = unicodeWordCount(text);
  const sentences = text.split(/[.!?]+/).filter(piece => piece.trim()).length;
  const score = onScale(
    5 +
      forSentenceLength(sentences ? wordCount / sentences : 15) +
      (count(text, /!/g) > 3 ? 1 : 0) +
      Math.min(2, Math.floor(count(text, INTENSE_WORDS) / 3)) -
      Math.min(2, Math.floor(count(text, CALM_WORDS) / 4)),
  );
  return { chapter: number, title, score, wordCount, ...labels[bandOf(score)] };
}

/** The average with one decimal, and the first two calm chapters in a row. */
export function diagnose(rows: readonly PacingRow[]): { average: string; calmPair?: readonly [number, number] } {
  const average = germanDecimal(rows.reduce((sum, { score }) => sum + score, 0) / rows.length);
  const isCalmAfter = ({ chapter }: PacingRow, next?: PacingRow) => next?.chapter === chapter + 1 && next.score <= 3;
  const first = rows.findIndex((row, index) => row.score <= 3 && isCalmAfter(row, rows[index + 1]));
  return first < 0 ? { average } : { average, calmPair: [rows[first]!.chapter, rows[first + 1]!.chapter] };
}

const FORM =
  '[{"chapter": 1, "title": "Kapiteltitel", "score": 6, "emotion": "Dominante Stimmung (z. B. Beklemmung, Neugier)", "pacing": "Dynamisch", "critique": "Einzeiler-Tipp des Lektors zum Tempo"}]';

/** What a model may have copied. The tempo in the form is one of those that it may name. */
const copiedForm = JSON.parse(FORM, (name, value) => (name === 'pacing' ? null : value));

export const PACING_SYSTEM_PROMPT = 'Du bist ein erfahrener Roman-Dramaturg.';

export const pacingPrompt = (chapters: readonly ChapterText[]) =>
  `Analysiere die emotionale Intensität und das Pacing jedes dieser Kapitel für einen Roman auf einer Skala von 1 (Ruhig, Reflektiert, Beschreibend) bis 10 (Hochexplosiv, Klimax, Dramatischer Konflikt).

KAPITEL:
${chapters.map(({ number, title, text }) => `[Kapitel ${number}: ${title}]\n"${text.slice(0, 1000)}..."`).join('\n\n')}

Antworte STRENG als valides JSON-Array im Format:
${FORM}
WICHTIG: Verwende keine doppelten Anführungszeichen innerhalb von Textfeldern.`;

type Entry = Record<string, unknown>;

/** The entry of each chapter. A model may skip some, and it may count from 1 although they begin with a later one. */
function entriesByChapter(entries: readonly Entry[], chapters: readonly ChapterText[]): Map<ChapterText, Entry> {
  const numbers = entries.map(entry => replyNumber(entry.chapter));
  const isCountedOn = numbers.some(number => chapters.some(chapter => chapter.number === number));
  const found = new Map<ChapterText, Entry>();
  for (const [index, entry] of entries.entries()) {
    const number = numbers[index] ?? null;
    const chapter = number === null ? chapters[index] : chapters[number - (isCountedOn ? chapters[0]!.number : 1)];
    if (chapter && !found.has(chapter)) found.set(chapter, entry);
  }
  return found;
}

/** The model's rows for these chapters, which follow each other. One without a score is left out; throws when none is left. */
export function modelRows(reply: string, chapters: readonly ChapterText[]): PacingRow[] {
  const isRow = (entry: unknown): entry is Entry => isObject(entry) && ('score' in entry || 'chapter' in entry);
  const entries = readList(reply, entry => (isRow(entry) ? entry : null), copiedForm);
  const rows = [...entriesByChapter(entries, chapters)].flatMap(([{ number, title, text }, entry]) => {
    const given = replyNumber(entry.score);
    if (given === null) return [];
    const score = onScale(given);
    return {
      chapter: number,
      title: replyText(entry.title) || title,
      score,
      wordCount: unicodeWordCount(text),
      pacing: replyText(entry.pacing) || labels[bandOf(score)].pacing,
      emotion: replyText(entry.emotion) || '–',
      critique: withoutMarks(replyText(entry.critique)),
    };
  });
  if (!rows.length) throw new UnreadableReply();
  return rows.sort((a, b) => a.chapter - b.chapter);
}
