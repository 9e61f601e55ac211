const word = String.raw`[\p{L}\p{N} \t\r\n_#%.,+\-/!]`;
const quoted = String.raw`"[^"\\;\r\n\f]*"|'[^'\\;\r\n\f]*'`;
const calculation = String.raw`(?<=rgba?|hsla?|hwb|lab|lch|color|calc)\([\w %.,+\-/]*\)`;
const plain = new RegExp(`^(?:${word}|${quoted}|${calculation})*$`, 'iu');

/**
 * Whether this is one CSS value of words, numbers, colours and quoted names. It has no comment, no escape and no open quote, so it
 * ends where it seems to end, and it can name no URL.
 */
export const isPlainValue = (value: unknown): value is string => typeof value === 'string' && plain.test(value);

/** How a stretch of text can look in a book. */
export const textProperties: readonly string[] = [
  'color',
  'background-color',
  'font-family',
  'font-size',
  'font-weight',
  'font-style',
  'text-decoration',
  'text-align',
  'line-height',
  'letter-spacing',
];
