import { inAnyTyping } from '../../lib/text';

/** The name as a word of its own; also in the genitive ("Bens", "Ben’s"). */
function pattern(name: string, flags: string): RegExp {
  // Looking back only once the name is found lets the search skip through the book.
  const exact = inAnyTyping(name);
  return new RegExp(`${exact}(?<![\\p{L}\\p{N}]${exact})(?:['’]?s)?(?![\\p{L}\\p{N}])`, flags);
}

/** What stands before a name and is none. */
const titles = new RegExp(
  `^(${[
    'Der|Die|Das|Ein|Eine|(Alt|Jung|Klein|Groß)e[rs]?|Herr|Frau|Fräulein|Oma|Opa|Tante|Onkel|(Groß)?(mutter|vater)|Mutter|Vater|Bruder|Schwester',
    'Doktor(in)?|Professor(in)?|Pater|Pastor(in)?|Pfarrer(in)?|Meister(in)?|.*[Kk]ommissar(in)?|Inspektor(in)?|Kapitän|General|Major|Leutnant',
    'Graf|Gräfin|Baron(in)?|Freiherr|Fürst(in)?|Herzog(in)?|König(in)?|Kaiser(in)?|Prinz(essin)?|Ritter|Sir|Lord|Lady|Mister|Miss|Madame',
  ].join('|')})$`,
);

/** "Hanna" of "Hanna Brandt". Surnames are mostly words of their own: Sommer, Fischer. */
function firstName(name: string): string | null {
  const [first = '', ...others] = name.trim().split(/\s+/);
  return others.length && /^\p{Lu}[\p{L}'’-]{2,}$/u.test(first) && !titles.test(first) ? first : null;
}

/**
 * How often a figure is named in the text, in any letter case. Of "Hanna Brandt" a novel mostly says the first half, so that counts too,
 * unless another figure has it as well.
 */
export function countName(text: string, name: string, others: readonly string[] = []): number {
  if (!name.trim()) return 0;
  const found = text.match(pattern(name.trim(), 'giu')) ?? [];
  const first = firstName(name);
  if (!first || others.some(other => other.trim().split(/\s+/).includes(first))) return found.length;
  const isWithFirst = pattern(first, 'u');
  return found.filter(whole => !isWithFirst.test(whole)).length + (text.match(pattern(first, 'gu'))?.length ?? 0);
}
