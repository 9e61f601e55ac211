import { countWords } from '../../shell/published';
import { germanSentences } from '../quality/sentences';
import { buildDialogueMask, speechesOf } from './dialogue';
import { FILLER_LIST, fillerPattern, fillerWordOf } from './fillers';
import { hintsFor, type StyleIssue } from './hints';

/** How often a filler word occurs, and how often of that in quoted speech. */
export interface FillerStat {
  word: string;
  count: number;
  dialogue: number;
}

/** Everything that is counted in a text. */
export interface StyleAnalysis {
  words: number;
  syllables: number;
  dialogueWords: number;
  sentences: Record<'short' | 'medium' | 'long', number>;
  /** In the order of the text. */
  issues: StyleIssue[];
  /** The most frequent first. */
  fillers: FillerStat[];
}

const STRETCH = 4000;

const countMatches = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;
const sentenceWords = (text: string) => countMatches(text, /[a-zäöüßA-ZÄÖÜ0-9-]+/g);

function syllablesOf(word: string): number {
  const letters = word.toLowerCase().replace(/[^a-zäöüß]/g, '');
  return letters.length <= 3 ? 1 : countMatches(letters, /[aeiouyäöü]+/g) || 1;
}

/** The text in stretches of a few paragraphs, each with its offset. */
function* stretchesOf(text: string): Generator<[string, number]> {
  for (let from = 0; from < text.length; ) {
    const paragraphEnd = text.indexOf('\n\n', from + STRETCH);
    const to = paragraphEnd < 0 ? text.length : paragraphEnd;
    yield [text.slice(from, to), from];
    from = to;
  }
}

function readSentences(stretch: string, offset: number, { sentences, issues }: StyleAnalysis) {
  let cursor = 0;
  for (const snippet of germanSentences(stretch)) {
    const start = Math.max(cursor, stretch.indexOf(snippet, cursor));
    cursor = start + snippet.length;
    const words = sentenceWords(snippet);
    sentences[words <= 10 ? 'short' : words <= 22 ? 'medium' : 'long']++;
    for (const hint of hintsFor(snippet, words)) issues.push({ ...hint, snippet, sourceOffset: offset + start });
  }
}

const anyFiller = fillerPattern(FILLER_LIST);

function countFillers(stretch: string, mask: Uint8Array, stats: Map<string, FillerStat>) {
  for (const { 0: match, index } of stretch.matchAll(anyFiller)) {
    const word = fillerWordOf(match);
    const stat = stats.get(word) ?? { word, count: 0, dialogue: 0 };
    stats.set(word, stat);
    stat.count++;
    stat.dialogue += mask[index]!;
  }
}

/** Counts a text. `pause` is awaited between small steps, so that a whole novel need not hold the window up. */
export async function analyseStyle(text: string, pause: () => unknown = () => {}): Promise<StyleAnalysis> {
  const sentences = { short: 0, medium: 0, long: 0 };
  const analysis: StyleAnalysis = { words: 0, syllables: 0, dialogueWords: 0, sentences, issues: [], fillers: [] };
  const fillers = new Map<string, FillerStat>();
  for (const [stretch, offset] of stretchesOf(text)) {
    await pause();
    analysis.words += countWords(stretch);
    for (const word of stretch.match(/[\p{L}\p{N}]+/gu) ?? []) analysis.syllables += syllablesOf(word);
    readSentences(stretch, offset, analysis);
    const mask = buildDialogueMask(stretch);
    countFillers(stretch, mask, fillers);
    for (const speech of speechesOf(stretch, mask)) analysis.dialogueWords += countWords(speech);
  }
  analysis.fillers = [...fillers.values()].sort((a, b) => b.count - a.count || a.word.localeCompare(b.word, 'de'));
  return analysis;
}
