import { isOn, propertiesIn } from './docx-styles';

const pageEnd = /<w:bookmarkStart [^>]*?w:name="_Seitenende_\d+_(\w*)"[^>]*>/;
const endOfBook = new RegExp(`${pageEnd.source}(?=\\s*<w:bookmarkEnd [^>]*>\\s*<w:sectPr)`);
/** LibreOffice writes the page break into the paragraph above. */
const breakAbove = /<w:r><w:br w:type="page"\/><\/w:r><\/w:p>\s*<w:p>\s*<w:pPr>(?=(?:(?!<\/w:p>)[\s\S])*?w:name="_Seitenende_)/g;

const pageBreak = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
/** "2u" is two empty lines and a page break. */
const leftOut = (end: string) =>
  (end.match(/\d+|u/g) ?? []).map(sign => (sign === 'u' ? pageBreak : '<w:p></w:p>'.repeat(Number(sign)))).join('');

const properties = /<w:pPr>[\s\S]*?<\/w:pPr>/;
const beginsPage = (part: string) => isOn(propertiesIn(properties.exec(part)?.[0]).pageBreakBefore);

/** Whether the paragraph still is the studio's blank page: an editor may have written on it, or taken the page break away. */
const isBlankPage = (part = '') =>
  !!pageEnd.exec(part)?.[1]?.endsWith('l') && beginsPage(part) && !/<w:t(\s[^>]*)?>[^<]|<w:drawing\b/.test(part);

/** The style of a blank page. */
export const blankPage = 'tkblank';

function restorePageEnd(part: string, index: number, parts: readonly string[]): string {
  const end = pageEnd.exec(part)?.[1];
  if (end === undefined || !beginsPage(part)) return part;
  if (end.endsWith('p')) return leftOut(end) + part;
  if (isBlankPage(part)) return leftOut(end) + part.replace(properties, `<w:pPr><w:pStyle w:val="${blankPage}"/></w:pPr>`);
  // Only a blank page, and empty lines that fill one, need no page break behind them.
  const isEnded = /[ue]/.test(end) || isBlankPage(parts[index - 1]);
  return leftOut(isEnded ? end : `${end}u`) + part.replace(/<w:pageBreakBefore\b[^>]*>/, '');
}

/** Puts back what the studio's own documents leave out at the end of a page. A bookmark's name tells what it was: `DocxBody`. */
export const restorePageEnds = (xml: string) =>
  xml
    .replace(breakAbove, '</w:p><w:p><w:pPr><w:pageBreakBefore/>')
    .replace(endOfBook, (_, end) => leftOut(end))
    .split(/(?=<w:p[\s>])/)
    .map(restorePageEnd)
    .join('');
