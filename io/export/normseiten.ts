/** No line has more characters. */
export const lineWidth = 60;
const linesPerPage = 30;
/** A break further to the left than this would leave too little of the line. */
const earliestBreak = Math.floor(lineWidth * 0.55);

/** Sets plain text in standard manuscript pages: a header, an empty line and 30 lines of at most 60 characters. */
export function toNormseiten(text: string, title: string): { text: string; pages: number } {
  const lines = text.replace(/\r\n?/g, '\n').split('\n').flatMap(wrapLine);
  const pages: string[] = [];
  do {
    const page = lines.splice(0, linesPerPage);
    while (page.length < linesPerPage) page.push('');
    pages.push([header(title, pages.length + 1), '', ...page].join('\n'));
  } while (lines.length);
  return { text: pages.join('\n\f\n'), pages: pages.length };
}

function header(title: string, page: number): string {
  const name = (title.toUpperCase() || 'MANUSKRIPT').slice(0, 44);
  const label = `SEITE ${page}`;
  return (name + ' '.repeat(Math.max(1, lineWidth - name.length - label.length)) + label).slice(0, lineWidth);
}

function wrapLine(line: string): string[] {
  const lines: string[] = [];
  let rest = line.replaceAll('\t', '    ').trimEnd();
  while (rest.length > lineWidth) {
    const blank = rest.lastIndexOf(' ', lineWidth);
    // An emoji has two characters and stays whole.
    const latest = /[\udc00-\udfff]/.test(rest[lineWidth]!) ? lineWidth - 1 : lineWidth;
    const end = blank < earliestBreak ? latest : blank;
    lines.push(rest.slice(0, end).trimEnd());
    rest = rest.slice(end).trimStart();
  }
  return [...lines, rest];
}

const cutWord = new RegExp(`(?<=^.{${earliestBreak}}\\S{${lineWidth - earliestBreak}})\\n(?=\\S)`, 'gm');

/** The text on such pages, its lines as they are there but for words that no line had room for; null for any other text. */
export function fromNormseiten(text: string): string | null {
  const pages = text.split('\n\f\n').map(page => page.split('\n'));
  const isOwn = pages.every(([head, gap], index) => head!.length === lineWidth && head!.endsWith(` SEITE ${index + 1}`) && !gap);
  return isOwn
    ? pages
        .flatMap(lines => lines.slice(2))
        .join('\n')
        .replace(cutWord, '')
    : null;
}
