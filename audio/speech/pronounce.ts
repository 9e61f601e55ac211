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

const neuter = /^(Kapitel|Buch|Jahrhundert|Jahr|Mal|Kind|Bild|Glas|Haus|Bier)/;

/** "am 3. Mai", "der 3. Mai", "sein 3. Kind", "3. Kapitel": the word in front decides the ending, without one the noun does. */
function ordinal(digits: string, before = '', noun = ''): string {
  const word = before.trim();
  const spelt = `${before}${toOrdinal(Number(digits))}`;
  if (/^$|(?:ein|ihr|unser|euer)$/i.test(word)) return `${spelt}${neuter.test(noun) ? 's' : 'r'}`;
  return /^(?:d(?:er|ie|as)|(?:dies|jed)e[rs]?|.*(?:ein|ihr|unse?r|eur)e)$/i.test(word) ? spelt : `${spelt}n`;
}

function romanValue(numeral: string): number {
  const values = [...numeral].map(digit => romanDigits[digit]!);
  return values.reduce((sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value), 0);
}

/** "Wilhelm IV." is "Wilhelm der Vierte", and "Katharinas II." is "Katharinas der Zweiten". */
function reigning(name: string, numeral: string): string {
  const number = toOrdinal(romanValue(numeral)).replace(/^./, first => first.toUpperCase());
  const isWoman = /(?:a|e|beth)s?$/.test(name) && !/(?:es|mas)$/.test(name);
  const isGenitive = /s$/.test(name) && !/(?:us|es|mas|ens|is)$/.test(name);
  if (isGenitive) return `${name} ${isWoman ? 'der' : 'des'} ${number}n`;
  return `${name} ${isWoman ? 'die' : 'der'} ${number}`;
}

const abbreviations: Record<string, string> = {
  'z.b.': 'zum Beispiel',
  'd.h.': 'das heißt',
  'u.a.': 'unter anderem',
  'a.d.': 'außer Dienst',
  'usw.': 'und so weiter',
  'etc.': 'et zetera',
  'bzw.': 'beziehungsweise',
  'ca.': 'zirka',
  'vgl.': 'vergleiche',
  'dr.': 'Doktor',
  'prof.': 'Professor',
  'hr.': 'Herr',
  'frl.': 'Fräulein',
  'st.': 'Sankt',
  'nr.': 'Nummer',
};
const units: Record<string, string> = {
  mm: 'Millimeter',
  cm: 'Zentimeter',
  m: 'Meter',
  km: 'Kilometer',
  'm²': 'Quadratmeter',
  'km²': 'Quadratkilometer',
  'km/h': 'Kilometer pro Stunde',
  g: 'Gramm',
  kg: 'Kilogramm',
  ml: 'Milliliter',
  l: 'Liter',
};
const fractions: Record<string, string> = { '¼': 'ein viertel', '¾': 'drei viertel', '⅓': 'ein drittel', '⅔': 'zwei drittel' };

const possessive = '(?:[mMdDsSkK]?[eE]in|[iI]hr|[uU]nse?r|[eE]ur)(?:e[mnrs]?)?|[uU]nser|[eE]uer';
const article = `(?<!\\p{L})(?:[dD](?:er|ie|as|em|en|es)|[aAiI]m|[vV]om|[zZ]u[mr]|[bB]eim|(?:[dD]ies|[jJ]ed)e[mnrs]?|${possessive}) `;
const since = '(?<!\\p{L})(?:[aA]b|[bB]is|[sS]eit) ';
const dayAndMonth = '(?:0?[1-9]|[12]\\d|3[01])\\. ?(?:0?[1-9]|1[0-2])\\.';
/** Elsewhere "2.3." may be a section or a version. These have the last stop only at the end of a sentence. */
const beforeDate = `(?:((?<!\\p{L})(?:[aA]m|[vV]om|[zZ]um|[dD]e[rmns]) |(?<!\\d\\. )${since}(?=${dayAndMonth}(?:,| \\p{Ll})))|(?:tag|woch|abend),? )`;
const parts = 'Kapitel|Teil|Buch|Band|Akt|Szene';
const counted = `(?:${months.join('|')}|Kapitel|Buch|Teil|Akt|Jahrhundert)`;
const noKing = 'Herr|Frau|Fräulein|Graf|Gräfin|Baron';
const feminine = /(?:e|ung|heit|keit|schaft|ion|Mark|Frau|Nacht|Person)$/;

const unit = (_: string, sign?: string) => ` ${units[sign!]}`;

/** In this order: each leaves to the next what it doesn't recognise. */
const rules: [RegExp, (...found: string[]) => string][] = [
  [
    // "usw." and "etc." may end a sentence, whose full stop stays.
    /(?<!\p{L})((?:[zZ]\. ?B|[dD]\. ?h|[uU]\. ?a|a\. ?D|usw|etc|bzw|ca|[vV]gl|Dr|Prof|Hr|Frl|St|Nr)\.)(?=( \p{Lu}|\P{L}?$)?)/gu,
    (_, short, end) =>
      `${abbreviations[short!.replace(' ', '').toLowerCase()]}${end !== undefined && /^(usw|etc)/.test(short!) ? '.' : ''}`,
  ],
  [/(?<=^|^(?:Kapitel|Teil|Buch) )[IVXLC]+(?=\.?$)/gm, numeral => toCardinal(romanValue(numeral))],
  [new RegExp(`(?<=(?:${parts}) )[IVX]+(?!\\p{L})`, 'gu'), numeral => toCardinal(romanValue(numeral))],
  [new RegExp(`(?<=${article})[IVX]+(?=\\. \\p{L})|(?<!\\p{L})[IVX]+(?=\\. ${counted})`, 'gu'), numeral => String(romanValue(numeral))],
  [
    new RegExp(`(?<!\\p{L})(?!${noKing})(\\p{Lu}\\p{Ll}+) ([IVX]{2,}(?!\\p{L})|[IVX](?=\\.))(?:\\.(?! ?\\P{L}?$))?`, 'gu'),
    (_, name, numeral) => reigning(name!, numeral!),
  ],
  [/(?<!\p{L})(\p{Lu})\. ?(?=\p{Lu})/gu, (_, initial) => `${initial} `],
  [/(?<=[\d½¼¾⅓⅔])[ -]?(km\/h|km²|m²|[ckm]m|kg|ml)(?![\p{L}\p{N}²³/'’])/gu, unit],
  // "5 g" may be a class and "Deichweg 112 m" a house: these need a large or broken number, or the thing that is measured.
  [/(?<=[½¼¾⅓⅔]|,\d+|(?<!\p{Lu}[\p{L}.]* |[\d.])(?:\d+\.)?\d{3,})[ -]?([gml])(?![\p{L}\p{N}²³/'’])/gu, unit],
  [/(?<=\d)[ -]?([gml])(?=[ -](?:\p{Lu}\p{Ll}|(?:lang|hoch|hohe|tief|breit|weit|dick|groß|entfernt)e?[mnrs]?(?!\p{L})))/gu, unit],
  [/½ (?=\d)/g, () => 'halb '],
  [/(\d*) ?½/g, (_, whole) => ` ${Number(whole) ? toCardinal(whole!) : ''}einhalb `],
  [/(\d*) ?([¼¾⅓⅔])/g, (_, whole, part) => ` ${whole} ${fractions[part!]} `],
  [/(?<=\d\.?)–(?=\d)|(?<=\d\.)-(?=\d)/g, () => ' bis '],
  [/(?<![\p{L}\d])[-−](?=\d)/gu, () => 'minus '],
  [/\b([0-3]?\d)\. ?(0?[1-9]|1[0-2])\. ?(\d{4})\b/g, (_, day, month, year) => `${day}. ${months[Number(month) - 1]} ${year}`],
  [
    // Its last stop may end the sentence, too.
    new RegExp(
      `(?<=${beforeDate}(?:${dayAndMonth}(?:,| bis| und| oder) )*)(${dayAndMonth})(?!\\d| Kapitel| Abschnitt)(?=([^\\p{L}\\d,;:!?…]*(?:\\p{Lu}|$))|)`,
      'gu',
    ),
    (_, before = '', date, end) => {
      const [day, month] = date!.split('.');
      return `${ordinal(day!, before).slice(before.length)} ${months[Number(month) - 1]}${end === undefined ? '' : '.'}`;
    },
  ],
  [
    /\b([0-2]?\d)(?:[:.]([0-5]\d))? Uhr\b/g,
    (_, hour, minute) => `${Number(hour) === 1 ? 'ein' : Number(hour)} Uhr${Number(minute) ? ` ${Number(minute)}` : ''}`,
  ],
  [/\b\d{1,3}(?:\.\d{3})+\b/g, number => number.replaceAll('.', '')],
  [
    new RegExp(`(${article}|${since}(?=\\d+\\. ?(?:${months.join('|')})))?\\b(0?[1-9]\\d{0,2})\\. ?(?=(${counted}))`, 'gu'),
    (_, before, digits, noun) => `${ordinal(digits!, before, noun)} `,
  ],
  [new RegExp(`(${article})([1-9]\\d{0,2})\\.(?= (\\p{L}+))`, 'gu'), (_, before, digits, noun) => ordinal(digits!, before, noun)],
  [
    /(?<![\d.,:]|(?:Kapitel|Teil|Buch|Band|Akt|Szene|Seite|Nummer|Zimmer|Platz|Tag|Gleis|Linie) )1 ?(?=(\p{Lu}\p{Ll}+|[€$%°]))/gu,
    (_, noun) => (feminine.test(noun!) ? 'eine ' : 'ein '),
  ],
  [/(?<=\d),(\d+)/g, (_, decimals) => ` Komma ${[...decimals!].join(' ')}`],
  // Only here, as „Brief 4 – 12. März“ is no span of days.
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

function spokenParagraph(text: string): string {
  const plain = text.normalize('NFC').replace(/[\u00ad\u200b-\u200d\u2060]|(?<=\p{L})['’](?=\p{L})/gu, '');
  return foldAccents(rules.reduce((spelt, [pattern, spell]) => spelt.replace(pattern, spell), plain))
    .replace(/[^a-zäöüß.,;:!?…]+/gi, ' ')
    .replace(/ ?([.,;:!?…]+) ?/g, '$1 ')
    .replace(/(?<=[.,;:!?…]) (?=[.,;:!?…])/g, '')
    .trim();
}

/**
 * The text as the voice needs it. It knows nothing but German letters and drops everything else without a trace, so a number
 * would be silent and two words around a dash would become one. Punctuation and paragraphs stay, for the pauses; of an ornament
 * an empty paragraph is left.
 */
export const pronounceable = (text: string) => text.split('\n\n').map(spokenParagraph).join('\n\n');

/** Whether the voice would make any sound of it. */
export const isAudible = (text: string) => /[a-zäöüß]/i.test(text);
