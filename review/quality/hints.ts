import type { SpellHint } from '../published';

const commonTypos: ReadonlyMap<string, string> = new Map([
  ['nähmlich', 'nämlich'],
  ['garnicht', 'gar nicht'],
  ['warscheinlich', 'wahrscheinlich'],
  ['standart', 'Standard'],
  ['orginal', 'original'],
  ['paralell', 'parallel'],
  ['rythmus', 'Rhythmus'],
  ['sympatisch', 'sympathisch'],
  ['wiederspiegeln', 'widerspiegeln'],
  ['einzelnd', 'einzeln'],
  ['interresant', 'interessant'],
]);

/** Not `\b`, which takes an umlaut for the end of a word. */
const doubledWord = /(?:^|[^\p{L}\p{N}])(\p{L}+)(\s+)\1(?![\p{L}\p{N}])/giu;

function doubledWords(text: string): SpellHint[] {
  return [...text.matchAll(doubledWord)].map(([, word = '', gap]) => ({
    wrong: `${word}${gap}${word}`,
    correct: word,
    reason: 'Lokal: auffällige Wortwiederholung (kann absichtlich sein).',
  }));
}

function typos(text: string): SpellHint[] {
  return (text.match(/[a-zA-ZäöüßÄÖÜ]+/g) ?? []).flatMap(wrong => {
    const listed = commonTypos.get(wrong.toLowerCase());
    if (!listed) return [];
    const correct = /^\p{Lu}/u.test(wrong) ? listed[0]!.toUpperCase() + listed.slice(1) : listed;
    return { wrong, correct, reason: 'Lokal: möglicher häufiger Tippfehler; Kontext prüfen.' };
  });
}

/** Doubled words, then common typing errors, each in the order of the text and each once, whatever its letter case. */
export function localHints(text?: string): SpellHint[] {
  const hints = new Map<string, SpellHint>();
  for (const hint of [...doubledWords(text ?? ''), ...typos(text ?? '')]) {
    const key = `${hint.wrong}\0${hint.correct}`.toLowerCase();
    if (!hints.has(key)) hints.set(key, hint);
  }
  return [...hints.values()];
}
