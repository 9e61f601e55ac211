/** Takes a model's Markdown out of a text where nothing reads it, so that it would stay there as signs. */

/** Signs that stand alone or in a word ("3 * 4", "Leser*innen", "datei_name") are no marks. */
const marked = /(?<![\p{L}\p{N}*_])(?:(\*\*\*|\*\*|__)(?=[^\s_])(.+?)(?<=\S)\1|([*_])(?=[^\s*_])(.+?)(?<=[^\s*_])\3)(?![*_])|`([^`\n]+)`/gu;

/** For text that belongs into the book: what begins a line there, as the dash of a speech, is no mark and stays. */
export function withoutEmphasis(text: string): string {
  return text.replace(marked, (_, _sign, bold, _other, italic, code) => code ?? withoutEmphasis(bold ?? italic));
}

/** For fields and findings. A sign before a line stays: "* 1898" may say when somebody was born. */
export const withoutMarks = (answer: string) => withoutEmphasis(answer.replace(/^ *#{1,6} +/gm, ''));
