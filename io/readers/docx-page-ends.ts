import { isOn, propertiesIn } from './docx-styles';
import { allOf, attribute, child } from './xml';

/** What ended the page above a paragraph of the studio's own documents, as `DocxBody` has noted it; undefined within a page. */
function pageEnd(mark: Element): string | undefined {
  return /^_Seitenende_\d+_(\w*)$/.exec(attribute(mark, 'name'))?.[1];
}

function create(document: Document, name: string, ...inner: Element[]): Element {
  const element = document.createElementNS(document.documentElement.namespaceURI, `w:${name}`);
  element.append(...inner);
  return element;
}

function pageBreak(document: Document): Element {
  const sign = create(document, 'br');
  sign.setAttribute('type', 'page');
  return create(document, 'p', create(document, 'r', sign));
}

/** "2u" is two empty lines and a page break. */
function leftOut(document: Document, end: string): Element[] {
  return (end.match(/\d+|u/g) ?? []).flatMap(sign =>
    sign === 'u' ? pageBreak(document) : Array.from({ length: Number(sign) }, () => create(document, 'p')),
  );
}

/** The element that has a paragraph begin a page. LibreOffice writes it into the paragraph above. */
function breakBefore(paragraph: Element): Element | undefined {
  const properties = child(paragraph, 'pPr');
  const own = child(properties, 'pageBreakBefore');
  if (own) return isOn(propertiesIn(properties).pageBreakBefore) ? own : undefined;
  const run = paragraph.previousElementSibling?.lastElementChild;
  const sign = run?.childElementCount === 1 ? run.firstElementChild : null;
  if (sign?.localName !== 'br' || attribute(sign, 'type') !== 'page') return undefined;
  run!.remove();
  const moved = create(paragraph.ownerDocument, 'pageBreakBefore');
  properties?.prepend(moved);
  return moved;
}

/** Puts back what the studio's own documents leave out at the end of a page: an editor may have written there, or taken a page away. */
export function restorePageEnds(document: Document) {
  let blankPage: Element | null = null;
  for (const mark of allOf(document, 'bookmarkStart')) {
    const end = pageEnd(mark);
    const paragraph = mark.parentElement!;
    if (end === undefined) continue;
    if (paragraph.localName !== 'p') {
      mark.before(...leftOut(document, end));
      continue;
    }
    const sign = breakBefore(paragraph);
    if (!sign) continue;
    if (end.endsWith('p')) {
      paragraph.before(...leftOut(document, end));
    } else if (end.endsWith('l') && !paragraph.textContent && !paragraph.getElementsByTagNameNS('*', 'drawing').length) {
      paragraph.before(...leftOut(document, end));
      blankPage = create(document, 'blankPage');
      paragraph.replaceWith(blankPage);
    } else {
      // Only a blank page, and empty lines that fill one, need no page break behind them.
      const isEnded = /[ue]/.test(end) || paragraph.previousElementSibling === blankPage;
      paragraph.before(...leftOut(document, isEnded ? end : `${end}u`));
      sign.remove();
    }
  }
}
