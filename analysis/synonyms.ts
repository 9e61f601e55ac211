import { reasonOf } from '../lib/text';
import { INSTANT_SYNONYMS } from './word-lists';

const MOST = 5;

const systemPrompt = 'Du bist ein präziser deutscher Roman-Lektor und Synonymberater.';

const promptFor = (word: string) =>
  `Nenne bis zu 5 passende deutsche Synonyme oder stilistische Alternativen für das Wort "${word}" im Roman-Kontext. ` +
  `Wenn "${word}" ein Eigenname ist oder keine sinnvollen Synonyme hat, antworte nur mit: KEINE. ` +
  'Antworte sonst ausschließlich kommagetrennt mit den Alternativen, ohne Erklärung.';

/** The alternatives that need no model, when the word has some. */
export const instantSynonyms = (word: string) => INSTANT_SYNONYMS.get(word.trim().toLowerCase());

/** The alternatives in a model's answer, however it has listed them: each once, never the word itself. */
export function readSynonyms(reply: string, word: string): string[] {
  const seen = new Set([word.trim().toLowerCase()]);
  return reply
    .replace(/```(?:json|text)?|\*\*/gi, '')
    .split(/[,;|\r\n]+/)
    .map(piece =>
      piece
        .trim()
        .replace(/^[-*•\d.)]+\s*/, '')
        .replace(/^['"„“]|['"„“]$/g, ''),
    )
    .filter(piece => {
      const key = piece.toLowerCase();
      return key.length >= 2 && !key.startsWith('keine') && !seen.has(key) && seen.add(key);
    })
    .slice(0, MOST);
}

/** Up to five alternatives, from the table or else from one request to a model. Empty when that fails. */
export async function fetchSynonymsForWord(word: string): Promise<readonly string[]> {
  if (!word.trim()) return [];
  try {
    return instantSynonyms(word) ?? readSynonyms((await window.callAiTask?.('lektor', promptFor(word), systemPrompt)) ?? '', word);
  } catch (error) {
    console.info('[Synonyme] KI-Fallback nicht verfügbar:', reasonOf(error));
    return [];
  }
}
