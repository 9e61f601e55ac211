import { turnedQuotes } from '../../lib/text';

/** A stretch of a paragraph that the style X-ray colours, from its first to behind its last character. */
export interface XrayMark {
  kind: 'dialog' | 'filler' | 'longsentence';
  from: number;
  to: number;
  /** Of a long sentence. */
  words?: number;
}

const fillerWords = [
  'eigentlich',
  'irgendwie',
  'plötzlich',
  'ziemlich',
  'quasi',
  'gewissermaßen',
  'halt',
  'eben',
  'doch',
  'mal',
  'ja',
  'nunmal',
  'sozusagen',
];

const LONGEST_SENTENCE = 25;

const dialogs = /[„"»][^“"«]+[“"«]/gu;

function dialogsIn(text: string) {
  const turned = turnedQuotes(text);
  return text.matchAll(turned ? RegExp(`${turned.opening}[^${turned.closing}]+${turned.closing}`, 'gu') : dialogs);
}

// `\b` would find "ja" in "Höja": it takes only the letters of English for letters.
const fillers = new RegExp(`(?<![\\p{L}\\p{N}_])(?:${fillerWords.join('|')})(?![\\p{L}\\p{N}_])`, 'giu');
const sentences = /[^.!?]+/g;

/** Finds what is spoken, what only fills, and sentences of more than 25 words. Marks of different kinds may overlap. */
export function findXrayMarks(text: string): XrayMark[] {
  const marks: XrayMark[] = [];
  const add = (kind: XrayMark['kind'], from: number, length: number) => marks.push({ kind, from, to: from + length });
  for (const match of dialogsIn(text)) add('dialog', match.index, match[0].length);
  for (const match of text.matchAll(fillers)) add('filler', match.index, match[0].length);
  for (const match of text.matchAll(sentences)) {
    const sentence = match[0].trim();
    const words = sentence.split(/\s+/).length;
    if (words <= LONGEST_SENTENCE) continue;
    const from = match.index + match[0].length - match[0].trimStart().length;
    marks.push({ kind: 'longsentence', from, to: from + sentence.length, words });
  }
  return marks;
}
