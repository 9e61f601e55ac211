import { inAnyTyping } from '../../lib/text';

/** The name as a word of its own; also in the genitive ("Bens", "Ben’s"). With "-?" as joint "Anna-Lena" is no Anna. */
function pattern(name: string, flags: string, joint = ''): RegExp {
  // Looking back only once the name is found lets the search skip through the book.
  const exact = inAnyTyping(name);
  return new RegExp(`${exact}(?<![\\p{L}\\p{N}]${joint}${exact})(?:['’]?s)?(?!${joint}[\\p{L}\\p{N}])`, flags);
}

/** What stands before a name and is none. */
const titles = new RegExp(
  `^(${[
    'Der|Die|Das|Ein|Eine|Mann|(Alt|Jung|Klein|Groß)e[rs]?|Herr|Frau|Fräulein|Oma|Opa|Tante|Onkel|(Groß)?(mutter|vater)|Mutter|Vater|Bruder|Schwester',
    'Doktor(in)?|Prof|Professor(in)?|Pater|Pastor(in)?|Pfarrer(in)?|Meister(in)?|.*[Kk]ommissar(in)?|Inspektor(in)?|Kapitän|General|Major|Leutnant',
    'Graf|Gräfin|Baron(in)?|Freiherr|Fürst(in)?|Herzog(in)?|König(in)?|Kaiser(in)?|Prinz(essin)?|Ritter|Sir|Lord|Lady|Mister|Miss|Madame',
  ].join('|')})$`,
);

const wordsOf = (name: string): string[] => name.match(/\p{Lu}[\p{L}'’-]{2,}/gu) ?? [];

/** "Hanna" of "Dr. Hanna Brandt". Surnames are mostly words of their own: Sommer, Fischer. */
const firstNames = (name: string) =>
  wordsOf(name.split(',')[0]!)
    .slice(0, -1)
    .filter(word => !titles.test(word));

/**
 * How often a figure is named in the text, in any letter case. Of "Hanna Brandt" a novel mostly says the first half, so that counts too,
 * unless another figure has it as well.
 */
export function countName(text: string, name: string, others: readonly string[] = []): number {
  if (!name.trim()) return 0;
  const whole = text.match(pattern(name.trim(), 'giu')) ?? [];
  const counts = firstNames(name)
    .filter(first => !others.some(other => wordsOf(other).includes(first)))
    .map(first => {
      const isWithFirst = pattern(first, 'u');
      return whole.filter(each => !isWithFirst.test(each)).length + (text.match(pattern(first, 'gu', '-?'))?.length ?? 0);
    });
  return Math.max(whole.length, ...counts);
}
