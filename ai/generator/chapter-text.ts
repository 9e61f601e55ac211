/** From a model's answer to the preview, and from the preview to the blocks of a chapter. */
import { escapeXml, plainTitle } from '../../lib/text';

/** One more than the largest number that a heading "Kapitel n" has. */
export function nextChapterNumber(headings: readonly string[]): number {
  return 1 + Math.max(0, ...headings.map(heading => Number(/^[-–—#§\s]*Kapitel\s*(\d+)\b/i.exec(heading)?.[1] ?? 0)));
}

// Models also set the line in Markdown's bold. It ends with its line: a dash that opens the first paragraph is the author's.
const numberedLine = /^[-–—\s#§*]*Kapitel\s*\d+[^-\n]*[-–— \t#§*]*/i;
const namedLine = /^[-–—\s#§*]*(Prolog|Epilog)\b[^-\n]*[-–— \t#§*]*/i;

/** The text without a chapter line or a stretch between dashes at its beginning. */
export function withoutChapterLine(text: string): string {
  return text
    .replace(numberedLine.test(text) ? numberedLine : namedLine, '')
    .trim()
    .replace(/^---[^\n]*?---/, '')
    .trim();
}

function withNumber(text: string, number: number): string {
  if (!numberedLine.test(text) && text.startsWith('--- Kapitel')) return text;
  const body = text.replace(numberedLine, '').trim();
  return body && `--- Kapitel ${number} ---\n\n${body}`;
}

/** The answer as plain text, headed by this number or without any heading. Empty when it holds nothing but a heading. */
export function previewText(answer: string, number: number | null): string {
  const text = answer
    .replace(/\r\n?|<br\s*\/?>/gi, '\n')
    .replace(/<\/(p|h[1-6])>/gi, '\n\n')
    .replace(/<[^>]*>/g, '')
    .trim();
  return (number === null ? withoutChapterLine(text) : withNumber(text, number)).replace(/\n{3,}/g, '\n\n');
}

const isHeading = (line: string) => /^[-–—\s#§]*(Kapitel\s*\d|Prolog|Epilog)/i.test(line) || (/^---.*---$/.test(line) && line.length < 80);

/** The preview as HTML of one heading and its paragraphs. Without a line that is a heading it gets one with this number. */
export function chapterHtml(text: string, number: number): string {
  const lines = text.split('\n').map(line => line.trim());
  const headingAt = lines.findIndex(line => isHeading(line) && plainTitle(line));
  const heading = (title: string) => `<h2>--- ${escapeXml(title)} ---</h2>`;
  const blocks = lines.map((line, index) => {
    if (index === headingAt) return heading(plainTitle(line));
    const paragraph = line.replace(/^-{3,}|-{3,}$/g, '').trim();
    return paragraph && `<p>${escapeXml(paragraph)}</p>`;
  });
  const html = (headingAt < 0 ? heading(`Kapitel ${number}`) : '') + blocks.join('');
  return html.includes('<p>') ? html : `${html}<p></p>`;
}
