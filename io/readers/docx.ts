import { strFromU8 } from 'fflate';
import { labelAttribute } from '../../core/model/published';
import { runInWorker } from '../../lib/async/worker-job';
import { escapeXml } from '../../lib/text';
import { openArchive } from '../archive';
import { type ConvertedDocument, remarksOn } from './remarks';

const startConverter = () => new Worker(new URL('./docx-worker.ts', import.meta.url), { type: 'module' });

/** Reads a Word document aside from the window. One that the converter refuses still gives its text when that can be found. */
export async function readDocx(
  bytes: Uint8Array<ArrayBuffer>,
  onStep?: (step: string) => void,
): Promise<{ document: Document; pictures?: readonly string[]; remarks: string[] }> {
  let reason: unknown = null;
  try {
    const copy = bytes.slice().buffer;
    const { html, pictures, remarks } = await runInWorker<ConvertedDocument>(startConverter, copy, { transfer: [copy], onStep });
    const document = new DOMParser().parseFromString(html, 'text/html');
    tidyConverted(document);
    if (document.body.textContent?.trim() || pictures.length) return { document, pictures, remarks };
  } catch (error) {
    reason = error;
  }
  const entries = await openArchive(bytes, 'Das Word-Dokument ist beschädigt und lässt sich nicht lesen.');
  const text = entries['word/document.xml'];
  if (!text) throw new Error('Die Datei ist kein lesbares Word-Dokument.');
  if (reason) console.warn('[Import] Word-Dokument wird ohne Bilder und Listen gelesen:', reason);
  const xml = strFromU8(text);
  return { document: new DOMParser().parseFromString(docxTextToHtml(xml), 'text/html'), remarks: remarksOn('docx', xml) };
}

/** Turns what the converter's HTML can't say into what the book knows. */
export function tidyConverted(document: Document) {
  for (const sign of document.querySelectorAll('img.tk-page-break')) {
    const line = document.createElement('span');
    line.dataset.manualPageBreak = '1';
    sign.replaceWith(line);
  }
  for (const sign of document.querySelectorAll('img.tk-break-before')) {
    sign.closest('p,h1,h2,h3,h4,h5,h6,li,blockquote')?.setAttribute('data-tk-page-break-before', '1');
    sign.remove();
  }
  for (const picture of document.querySelectorAll('img')) {
    const [mark, percent] = /^tkwidth-(\d+) /.exec(picture.alt) ?? [];
    if (!mark) continue;
    picture.alt = picture.alt.slice(mark.length);
    picture.style.width = `${percent}%`;
  }
  for (const mark of document.querySelectorAll('p > a[id^=tkfront-]')) {
    const [, gap, size] = mark.id.split('-');
    const line = mark.parentElement!;
    mark.remove();
    line.dataset.tkFrontmatterGapMm = gap;
    const letters = document.createElement('span');
    letters.style.fontSize = `${size}pt`;
    letters.append(...line.childNodes);
    line.append(letters);
  }
  for (const mark of document.querySelectorAll('a[id=tkbox]')) {
    mark.closest('p')?.setAttribute('data-tk-textbox', '1');
    mark.remove();
  }
  for (const mark of document.querySelectorAll('li > a[id^=tklabel-]')) {
    mark.parentElement!.setAttribute(labelAttribute, mark.id.slice('tklabel-'.length));
    mark.remove();
  }
  for (const paragraph of document.querySelectorAll<HTMLElement>('.tk-center, .tk-right')) {
    paragraph.style.textAlign = paragraph.classList.contains('tk-center') ? 'center' : 'right';
    paragraph.removeAttribute('class');
  }
  // A link is underlined anyway.
  for (const line of document.querySelectorAll('a[href]:not([href^="#"]) u')) line.replaceWith(...line.childNodes);
  // The ways back from the notes are no part of them.
  for (const link of document.querySelectorAll('a[href^="#footnote-ref-"], a[href^="#endnote-ref-"]')) {
    const before = link.previousSibling;
    if (before?.nodeType === 3) before.nodeValue = before.nodeValue!.replace(/ $/, '');
    link.remove();
  }
}

const attribute = (element: Element | undefined, name: string) => element?.getAttribute(`w:${name}`) ?? '';
const child = (parent: Element | undefined, name: string) => [...(parent?.children ?? [])].find(each => each.tagName === `w:${name}`);

/** The text of the document part alone: paragraphs, headings and emphasis. */
export function docxTextToHtml(xml: string): string {
  const document = new DOMParser().parseFromString(xml, 'application/xml');
  const body = document.getElementsByTagName('w:body')[0];
  if (!body || document.getElementsByTagName('parsererror').length) {
    throw new Error('Das Word-Dokument ist beschädigt und lässt sich nicht lesen.');
  }
  /** What stands in text boxes of the present paragraph; it follows the paragraph. */
  const boxes: Element[] = [];
  const block = (element: Element): string => (element.tagName === 'w:p' ? paragraph(element) : [...element.children].map(block).join(''));

  const paragraph = (element: Element): string => {
    const style = attribute(child(child(element, 'pPr'), 'pStyle'), 'val');
    const level = /heading ?2|subtitle|untertitel/i.test(style)
      ? 2
      : /heading ?1|title|titel/i.test(style)
        ? 1
        : /heading ?3/i.test(style)
          ? 3
          : 0;
    const tag = level ? `h${level}` : 'p';
    const text = inline(element);
    const inner = boxes.splice(0);
    return `<${tag}>${text}</${tag}>${inner.map(block).join('')}`;
  };

  const inline = (parent: Element): string => {
    let html = '';
    for (const element of parent.children) {
      const name = element.tagName;
      if (name === 'w:t') html += escapeXml(element.textContent);
      else if (name === 'w:tab') html += '\t';
      else if (name === 'w:br' || name === 'w:cr') html += '<br>';
      else if (name === 'w:noBreakHyphen') html += '\u2011';
      else if (name === 'w:r') html += emphasised(inline(element), child(element, 'rPr'));
      else if (name === 'w:txbxContent') boxes.push(...element.children);
      // Deleted text, properties, and the second version of a text box for older readers.
      else if (!/^(w:del|w:moveFrom|w:\w+Pr|mc:Fallback|w:instrText)$/.test(name)) html += inline(element);
    }
    return html;
  };

  const emphasised = (text: string, properties: Element | undefined) => {
    const isOn = (name: string) => {
      const element = child(properties, name);
      return !!element && !/^(0|false|off|none)$/.test(attribute(element, 'val'));
    };
    return text && ['b', 'i', 'u'].filter(isOn).reduce((inner, tag) => `<${tag}>${inner}</${tag}>`, text);
  };

  return block(body);
}
