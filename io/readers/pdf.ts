import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import workerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';
import { yieldToBrowser } from '../../lib/async/pause';
import type { PdfTextItem } from './pdf-lines';
import { pdfToHtml } from './pdf-paragraphs';

/** Makes HTML of the text of a PDF. Rejects with a sentence for the author. */
export async function readPdf(bytes: Uint8Array, progress: (percent: number, step: string) => void): Promise<string> {
  const { getDocument, GlobalWorkerOptions } = await import('pdfjs-dist/legacy/build/pdf.mjs').catch(() => {
    throw new Error('PDF-Bibliothek nicht geladen.');
  });
  GlobalWorkerOptions.workerSrc = workerAddress;
  const task = getDocument({
    data: bytes,
    disableFontFace: true,
    stopAtErrors: false,
    isEvalSupported: false,
    // A page's pictures are of no use here, and a small file can hold huge ones.
    maxImageSize: 0,
    cMapUrl: new URL('pdf-cmaps/', document.baseURI).href,
    cMapPacked: true,
  });
  try {
    const pages = await task.promise.then(pdf => readPages(pdf, progress)).catch(explain);
    if (isUnreadable(pages)) throw new Error(unreadableText);
    progress(68, 'Setze Zeilen und Absätze zusammen …');
    await yieldToBrowser();
    return pdfToHtml(pages);
  } finally {
    await task.destroy();
  }
}

function explain(error: Error): never {
  console.warn('[Import] PDF-Datei wird nicht gelesen:', error);
  if (error.name === 'PasswordException') throw new Error('Die PDF-Datei ist mit einem Passwort geschützt.');
  throw new Error('Die PDF-Datei ist beschädigt und lässt sich nicht lesen.');
}

const unreadableText =
  'Die Schriften dieser PDF-Datei sagen nicht, welche Buchstaben sie zeigen. Öffne das Dokument, aus dem sie entstanden ist, oder lass ihren Text von einem Programm erkennen (OCR).';

/** Whether most signs are none that anybody could have typed. */
function isUnreadable(pages: readonly (readonly PdfTextItem[])[]): boolean {
  const text = pages.map(items => items.map(item => item.str).join('')).join('');
  const signs = text.match(/\S/gu)?.length ?? 0;
  return (text.match(/(?!\s)[\p{Cc}\p{Co}\ufffd]/gu)?.length ?? 0) > signs / 3;
}

async function readPages(pdf: PDFDocumentProxy, progress: (percent: number, step: string) => void): Promise<PdfTextItem[][]> {
  const { numPages } = pdf;
  const pages: PdfTextItem[][] = [];
  const fontNames = new Map<string, string>();
  for (let number = 1; number <= numPages; number++) {
    progress(10 + (55 * number) / numPages, `Analysiere Seite ${number} von ${numPages} …`);
    await yieldToBrowser();
    const page = await pdf.getPage(number);
    const { items } = await page.getTextContent();
    const texts = items.filter(item => 'str' in item);
    if (texts.some(({ fontName }) => !fontNames.has(fontName))) {
      // Text carries only a number for its font. Its name, which says whether it is bold, comes with what the page draws.
      await page.getOperatorList().catch(() => {});
      for (const { fontName } of texts) fontNames.set(fontName, nameOfFont(page, fontName));
    }
    pages.push(texts.map(item => ({ ...item, fontName: fontNames.get(item.fontName) })));
    page.cleanup();
  }
  return pages;
}

function nameOfFont({ commonObjs }: PDFPageProxy, fontName: string): string {
  return commonObjs.has(fontName) ? (commonObjs.get(fontName).name ?? fontName) : fontName;
}
