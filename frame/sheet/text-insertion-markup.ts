import { escapeXml, isAboutChapter } from '../../lib/text';

const chapterLine = /^(---.*---|kapitel\s+\d|prolog|epilog)/i;
const edges = /^[-–—\s#]+|[-–—\s#]+$/g;
/** A longer line that begins like a chapter's is a sentence. */
const LONGEST_TITLE = 80;

/**
 * Turns text from an assistant, a note or dictation into blocks of the manuscript. Blank lines part them, and a heading ends with its
 * line; of Markdown it knows bold, italic, code and headings. Markup in the text stays text, and so does a star that stands alone. `level` is
 * that of the book's chapters.
 */
export function textToBlocks(text: string, level = 2): string {
  return escapeXml(text.replace(/\r\n?/g, '\n').trim())
    .replace(/\*\*(?=[^\s*]|\*[^\s*])(.*?[^\s*]\*?)\*\*(?!\*)/g, '<b>$1</b>')
    .replace(/\*(?=[^\s*])(.*?[^\s*])\*/g, '<i>$1</i>')
    .replace(/`([^`]+)`/g, '<code>$1</code>')
    .split(/\n{2,}/)
    .map(paragraph => blocks(paragraph.trim(), level))
    .join('');
}

function heading(line: string, isFirst: boolean, chapterLevel: number): string | null {
  const title = isFirst && line.length <= LONGEST_TITLE && chapterLine.test(line) && !isAboutChapter(line) && line.replace(edges, '');
  if (title) return `<h${chapterLevel}>--- ${title} ---</h${chapterLevel}>`;
  const [sign, level] = /^(#{1,3}) /.exec(line) ?? [];
  return sign && level ? `<h${level.length}>${line.slice(sign.length).trim()}</h${level.length}>` : null;
}

function blocks(paragraph: string, level: number): string {
  let html = '';
  let lines: string[] = [];
  const endParagraph = () => {
    if (lines.length) html += `<p>${lines.join('<br>')}</p>`;
    lines = [];
  };
  for (const [index, line] of paragraph.split('\n').entries()) {
    const title = heading(line, index === 0, level);
    if (title) endParagraph();
    if (title) html += title;
    else lines.push(line);
  }
  endParagraph();
  return html;
}
