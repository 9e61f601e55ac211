/** In letters. */
export const longestVerse = 70;
export const isShort = (line: string) => line.replace(/<[^>]+>/g, '').length <= longestVerse;

/** Whether a paragraph is written in short lines. */
export const isVerses = (html: string) => /<br\/?>[^<]/.test(html) && html.split(/<br\/?>/).every(isShort);
