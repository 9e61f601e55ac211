import { toCardinal, toOrdinal } from 'n2words/de-DE';

const months = 'Januar Februar März April Mai Juni Juli August September Oktober November Dezember'.split(' ');

/** Letters that are no German letter with an accent on top. */
const foreignLetters: Record<string, string> = { æ: 'ä', œ: 'ö', ø: 'ö', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i' };
const spokenSigns: Record<string, string> = { '%': 'Prozent', '€': 'Euro', $: 'Dollar', '&': 'und', '°': 'Grad', '§': 'Paragraf' };
const romanDigits: Record<string, number> = { I: 1, V: 5, X: 10, L: 50, C: 100 };

/** Telephone numbers and the like are read digit by digit; 1913 is "neunzehnhundertdreizehn". */
function cardinal(digits: string): string {
  if (/^0./.test(digits) || digits.length > 12) return [...digits].map(digit => toCardinal(digit)).join(' ');
  if (!/^1[1-9]\d\d$/.test(digits)) return toCardinal(digits);
  const rest = Number(digits.slice(2));
  return `${toCardinal(digits.slice(0, 2))}hundert${rest ? toCardinal(rest) : ''}`;
}

/** "am 3. Mai", "der 3. Mai", "3. Mai", "3. Kapitel": the word in front decides the ending, without one the noun does. */
function ordinal(digits: string, before = '', noun = ''): string {
  const bare = /^(Kapitel|Buch|Jahrhundert)/.test(noun) ? 's' : 'r';
  return `${before}${toOrdinal(Number(digits))}${!before ? bare : /^d(er|ie|as) /i.test(before) ? '' : 'n'}`;
}

function roman(numeral: string): string {
  const values = [...numeral].map(digit => romanDigits[digit]!);
  return toCardinal(values.reduce((sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value), 0));
}

const article = '(?<!\\p{L})(?:[dD](?:er|ie|as|em|en|es)|[aAiI]m|[vV]om|[zZ]u[mr]|[bB]eim) ';
const counted = `(?:${months.join('|')}|Kapitel|Buch|Teil|Akt|Jahrhundert)`;

/** In this order: each leaves to the next what it doesn't recognise. */
const rules: [RegExp, (...found: string[]) => string][] = [
  [/(?<=^|^(?:Kapitel|Teil|Buch) )[IVXLC]+(?=\.?$)/gm, roman],
  [/\b([0-3]?\d)\. ?(0?[1-9]|1[0-2])\. ?(\d{4})\b/g, (_, day, month, year) => `${day}. ${months[Number(month) - 1]} ${year}`],
  [
    /\b([0-2]?\d)(?:[:.]([0-5]\d))? Uhr\b/g,
    (_, hour, minute) => `${Number(hour) === 1 ? 'ein' : Number(hour)} Uhr${Number(minute) ? ` ${Number(minute)}` : ''}`,
  ],
  [/\b\d{1,3}(?:\.\d{3})+\b/g, number => number.replaceAll('.', '')],
  [
    new RegExp(`(${article})?\\b(0?[1-9]\\d{0,2})\\. ?(?=(${counted}))`, 'gu'),
    (_, before, digits, noun) => `${ordinal(digits!, before, noun)} `,
  ],
  [new RegExp(`(${article})([1-9]\\d{0,2})\\.(?= \\p{L})`, 'gu'), (_, before, digits) => ordinal(digits!, before)],
  [/(?<=\d),(\d+)/g, (_, decimals) => ` Komma ${[...decimals!].join(' ')}`],
  [/(?<=\d) ?– ?(?=\d)/g, () => ' bis '],
  [/(\d+)(?=er)/g, cardinal],
  [/\d+/g, digits => ` ${cardinal(digits)} `],
  [/[%€$&°]|§(?= *\p{Ll})/gu, sign => ` ${spokenSigns[sign]} `],
];

/** Takes accents off, but for those of ä, ö and ü. */
function foldAccents(text: string): string {
  return text
    .replace(/[^\0-\x7fäöüÄÖÜß]/gu, sign => foreignLetters[sign.toLowerCase()] ?? sign.normalize('NFKD').replace(/\p{M}/gu, ''))
    .replace(/\.\.\./g, '…');
}

/**
 * The text as the voice needs it. It knows nothing but German letters and drops everything else without a trace, so a number
 * would be silent and two words around a dash would become one. Punctuation stays, for cutting into sentences.
 */
export function pronounceable(text: string): string {
  const plain = text.normalize('NFC').replace(/[\u00ad\u200b-\u200d\u2060]|(?<=\p{L})['’](?=\p{L})/gu, '');
  return foldAccents(rules.reduce((spelt, [pattern, spell]) => spelt.replace(pattern, spell), plain))
    .replace(/[^a-zäöüß.,;:!?…]+/gi, ' ')
    .replace(/ ?([.,;:!?…]+) ?/g, '$1 ')
    .replace(/(?<=[.,;:!?…]) (?=[.,;:!?…])/g, '')
    .trim();
}

/** Whether the voice would make any sound of it. */
export const isAudible = (text: string) => /[a-zäöüß]/i.test(text);
