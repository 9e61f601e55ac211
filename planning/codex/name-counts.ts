import { inAnyTyping } from '../../lib/text';

/** How often the name stands in the text as a word of its own, in any letter case; also in the genitive ("Bens", "Ben’s"). */
export function countName(text: string, name: string): number {
  if (!name.trim()) return 0;
  // Looking back only once the name is found lets the search skip through the book.
  const exact = inAnyTyping(name.trim());
  return text.match(new RegExp(`${exact}(?<![\\p{L}\\p{N}]${exact})(?:['’]?s)?(?![\\p{L}\\p{N}])`, 'giu'))?.length ?? 0;
}
