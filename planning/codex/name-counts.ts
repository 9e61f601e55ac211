import { literally } from '../../lib/text';

/** What may not stand beside a name's first or last character. Beside a letter of a to z only those count as letters. */
const wordCharacter = (edge: string) => (/\w/.test(edge) ? '[A-Za-z0-9_]' : '[\\p{L}\\p{N}_]');

/** How often the name stands in the text as a whole word, in any letter case. */
export function countName(text: string, name: string): number {
  if (!name.trim()) return 0;
  // Looking back only once the name is found lets the search skip through the book.
  const exact = literally(name);
  const whole = `${exact}(?<!${wordCharacter(name[0]!)}${exact})(?!${wordCharacter(name.at(-1)!)})`;
  return text.match(new RegExp(whole, 'giu'))?.length ?? 0;
}
