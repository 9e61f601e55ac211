const width = 60;
const linesPerPage = 30;
/** A break further to the left than this would leave too little of the line. */
const earliestBreak = Math.floor(width * 0.55);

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
  return (name + ' '.repeat(Math.max(1, width - name.length - label.length)) + label).slice(0, width);
}

function wrapLine(line: string): string[] {
  const lines: string[] = [];
  let rest = line.replaceAll('\t', '    ').trimEnd();
  while (rest.length > width) {
    const blank = rest.lastIndexOf(' ', width);
    // An emoji has two characters and stays whole.
    const latest = /[\udc00-\udfff]/.test(rest[width]!) ? width - 1 : width;
    const end = blank < earliestBreak ? latest : blank;
    lines.push(rest.slice(0, end).trimEnd());
    rest = rest.slice(end).trimStart();
  }
  return [...lines, rest];
}
