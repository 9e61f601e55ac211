const numerals = { M: 1000, CM: 900, D: 500, CD: 400, C: 100, XC: 90, L: 50, XL: 40, X: 10, IX: 9, V: 5, IV: 4, I: 1 };

/** The Roman numeral of 1 to 3999; any other number in digits. */
export function roman(number: number): string {
  let rest = Math.floor(number);
  if (!(rest > 0 && rest <= 3999)) return String(number);
  let text = '';
  for (const [letters, value] of Object.entries(numerals)) {
    for (; rest >= value; rest -= value) text += letters;
  }
  return text;
}

/** How lists count by letters: A to Z, then AA. */
export const inLetters = (number: number): string => String.fromCharCode(65 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));
