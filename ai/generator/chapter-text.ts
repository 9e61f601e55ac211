/** From a model's answer to the preview, and from the preview to the blocks of a chapter. */
import { isAboutChapter, plainTitle } from '../../lib/text';
import { withoutChapterLine } from '../reply/chapter-line';

/** One more than the largest number that a heading "Kapitel n" has. Without any, the chapters that have text are counted. */
export function nextChapterNumber(headings: readonly string[], chapters: readonly string[] = []): number {
  const largest = Math.max(0, ...headings.map(heading => Number(/^[-–—#§\s]*Kapitel\s*(\d+)\b/i.exec(heading)?.[1] ?? 0)));
  return 1 + (largest || chapters.filter(title => !/^[-–—#§\s]*(Prolog|Epilog|Vorwort|Nachwort|Motto)\b/i.test(title)).length);
}

/** Tags that a model sets around its paragraphs. Speeches between >>marks<< are none. */
const tag = (names: string) => new RegExp(`(?<!<)<(?:${names})(?:\\s[^<>]*)?/?>`, 'gi');
const tags = {
  lineEnd: tag('br'),
  blockEnd: tag('/p|/h[1-6]|/div'),
  any: tag('/?(?:p|h[1-6]|div|span|section|article|b|i|u|em|strong|small|center|font|blockquote|a|img|hr)'),
};

/** The answer as plain text, headed by this number or without any heading. Empty when it holds nothing but a heading. */
export function previewText(answer: string, number: number | null): string {
  const text = answer.replace(/\r\n?/g, '\n').replace(tags.lineEnd, '\n').replace(tags.blockEnd, '\n\n').replace(tags.any, '').trim();
  const body = withoutChapterLine(text).replace(/\n{3,}/g, '\n\n');
  if (number === null || !body) return body;
  return /^--- Kapitel (?!\d)/.test(text) ? text : `--- Kapitel ${number} ---\n\n${body}`;
}

const isHeading = (line: string) =>
  (/^[-–—\s#§*]*(Kapitel\s*\d|Prolog|Epilog)/i.test(line) && !isAboutChapter(line)) || (/^---.*---$/.test(line) && line.length < 80);

/** The preview as a chapter: each line a paragraph, and a heading for certain. Without a line that is one it gets one with this number. */
export function chapterText(text: string, number: number): string {
  const lines = text.split('\n').flatMap(line => line.replace(/^\s*-{3,}\s*$/, '').trim() || []);
  const titleOf = (line: string) => plainTitle(line.replaceAll('*', ''));
  const headingAt = lines.findIndex(line => isHeading(line) && titleOf(line));
  if (headingAt < 0) lines.unshift(`--- Kapitel ${number} ---`);
  else lines[headingAt] = `--- ${titleOf(lines[headingAt]!)} ---`;
  return lines.join('\n\n');
}
