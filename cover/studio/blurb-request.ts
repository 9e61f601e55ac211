import { endOfText, readList, replyText, Sent, withoutMarks } from '../../ai/published';
import { isObject } from '../../lib/store/work-record';
import type { CoverMetadata } from '../published';

export const systemPrompt =
  'Du bist ein erfahrener deutschsprachiger Verlagslektor und Copywriter für Buchklappentexte. Du arbeitest manuskripttreu und vermeidest erfundene Details.';

/** A short book as it is; of a long one the beginning, the middle and the end. */
export function excerptOf(book: string): string {
  const text = book.replace(/\n{3,}/g, '\n\n').trim();
  if (text.length <= 18_000) return text;
  const middleEnd = Math.floor(text.length / 2) + 2500;
  const pieces = [
    text.slice(0, 7000),
    '[... MITTELTEIL ...]',
    endOfText(text.slice(0, middleEnd), 5000),
    '[... SPÄTERER BUCHTEIL ...]',
    endOfText(text, 6000),
  ];
  return pieces.join('\n\n');
}

export function blurbPrompt({ title, subtitle, author, genre, series, volume }: CoverMetadata, excerpt: string): string {
  const book = [
    title && `Titel: ${title}`,
    subtitle && `Untertitel: ${subtitle}`,
    author && `Autor/in: ${author}`,
    genre && `Genre: ${genre}`,
    series && `Reihe: ${series}${volume && `, Band ${volume}`}`,
  ];
  return `Erstelle für das folgende Buch GENAU drei professionelle deutschsprachige Klappentexte für die Buchrückseite.

${book.filter(Boolean).join('\n')}

ANFORDERUNGEN:
- Jeder Vorschlag umfasst etwa 90 bis 150 Wörter.
- Erfinde keine Figuren, Orte, Ereignisse oder Versprechen; verwende nur, was im Manuskript erkennbar ist.
- Verrate das Ende nicht und löse keine zentralen Geheimnisse auf.
- Vorschlag 1: atmosphärisch und literarisch.
- Vorschlag 2: stärker auf Konflikt, Spannung und Neugier ausgerichtet.
- Vorschlag 3: emotional und verkaufsstark, aber nicht reißerisch.
- Keine Rezensionen, keine erfundenen Auszeichnungen, keine Hashtags.
- Antworte ausschließlich als JSON-Array mit drei Strings, ohne Markdown und ohne zusätzlichen Text.

MANUSKRIPTAUSZUG:
---
${excerpt}
---`;
}

function textOf(entry: unknown): string | null {
  if (isObject(entry)) {
    const named = Object.entries(entry).find(([name, value]) => /^(text|klappentext)$/i.test(name) && replyText(value));
    return named ? replyText(named[1]) : null;
  }
  return typeof entry === 'string' ? entry.trim() : null;
}

/** What stands before the first heading is the model's introduction, if enough follows. */
function fromHeadings(reply: string): string[] {
  const pieces = reply.split(/(?:^|\n)\s*(?:(?:KLAPPENTEXT|VORSCHLAG)\s*)?[1-3]\s*[:.)-]\s*/i).map(piece => piece.trim());
  const headed = pieces.slice(1);
  return headed.filter(Boolean).length >= 2 ? headed : pieces.filter(Boolean);
}

function textsIn(reply: string): string[] {
  try {
    return readList(reply, textOf);
  } catch {
    if (/^(```\w*\s*)?[[{]\s*["{[\]}]/.test(reply)) return [];
    const pieces = fromHeadings(reply);
    return pieces.length >= 2 ? pieces : [reply].filter(Boolean);
  }
}

export interface BlurbSuggestion {
  text: string;
  /** What the prompt asked for at its place in the reply; empty when the model sent more than that. */
  kind: string;
}

const kinds = ['atmosphärisch', 'spannungsorientiert', 'emotional & verkaufsstark'];

/**
 * Up to three texts, from JSON or from under numbered headings. Any other reply is one text. What stands in the prompt, in the book or
 * among the requirements, is no suggestion.
 */
export function parseBlurbSuggestions(reply: string, prompt: string): BlurbSuggestion[] {
  const sent = new Sent(prompt);
  return textsIn(reply.trim())
    .map((text, place) => ({ text: withoutMarks(text), kind: kinds[place] ?? '' }))
    .filter(({ text }) => text && !sent.repeats(text))
    .slice(0, 3);
}
