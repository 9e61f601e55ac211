import { escapeXml } from '../../lib/text';

const chapterLine = /^(---.*---|kapitel\s+\d|prolog|epilog)/i;
const edges = /^[-–—\s#]+|[-–—\s#]+$/g;

/**
 * Turns text from an assistant, a note or dictation into blocks of the manuscript. Blank lines part them; of Markdown it knows
 * bold, italic, code and headings. Markup in the text stays text.
 */
export function textToBlocks(text: string): string {
  return escapeXml(text.replace(/\r\n?/g, '\n').trim())
    .replace(/\*\*(.*?)\*\*/g, '<b>$1</b>')
    .replace(/\*(.*?)\*/g, '<i>$1</i>')
    .replace(/`([^`]+)`/g, '<code>$1</code>')
    .split(/\n{2,}/)
    .map(paragraph => block(paragraph.trim()))
    .join('');
}

function block(paragraph: string): string {
  const title = chapterLine.test(paragraph) && paragraph.replace(edges, '');
  if (title) return `<h2>--- ${title} ---</h2>`;
  const heading = /^(#{1,3}) /.exec(paragraph);
  if (heading) return `<h${heading[1]!.length}>${paragraph.slice(heading[0].length)}</h${heading[1]!.length}>`;
  return `<p>${paragraph.replaceAll('\n', '<br>')}</p>`;
}
