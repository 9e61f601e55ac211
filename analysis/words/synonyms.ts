import { type Ask, readWords } from '../../ai/published';
import { INSTANT_SYNONYMS } from './word-lists';

const MOST = 5;

const systemPrompt = 'Du bist ein präziser deutscher Roman-Lektor und Synonymberater.';

const promptFor = (word: string) =>
  `Nenne bis zu 5 passende deutsche Synonyme oder stilistische Alternativen für das Wort "${word}" im Roman-Kontext. ` +
  `Wenn "${word}" ein Eigenname ist oder keine sinnvollen Synonyme hat, antworte nur mit: KEINE. ` +
  'Antworte sonst ausschließlich kommagetrennt mit den Alternativen, ohne Erklärung.';

/** The alternatives that need no model, when the word has some. */
export const instantSynonyms = (word: string) => INSTANT_SYNONYMS.get(word.trim().toLowerCase());

/** The alternatives in a model's answer, never the word itself. */
export const readSynonyms = (reply: string, word: string): string[] =>
  readWords(reply, MOST + 1, promptFor(word))
    .filter(each => each.toLowerCase() !== word.trim().toLowerCase())
    .slice(0, MOST);

/** Up to five alternatives, from one request to a model. Rejects when that fails. */
export const fetchSynonymsForWord = async (word: string, ask: Ask): Promise<string[]> =>
  readSynonyms(await ask('lektor', promptFor(word), systemPrompt), word);
