import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import workerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';
import { yieldToBrowser } from '../../lib/async/pause';
import { type PdfTextItem, pdfToHtml } from './pdf-lines';

/** Makes HTML of the text of a PDF. Rejects with a sentence for the author. */
export async function readPdf(bytes: Uint8Array, progress: (percent: number, step: string) => void): Promise<string> {
  const { getDocument, GlobalWorkerOptions } = await import('pdfjs-dist/legacy/build/pdf.mjs').catch(() => {
    throw new Error('PDF-Bibliothek nicht geladen.');
  });
  GlobalWorkerOptions.workerSrc = workerAddress;
  const task = getDocument({ data: bytes, disableFontFace: true, stopAtErrors: false, isEvalSupported: false });
  try {
    const document = await task.promise.catch((error: Error) => {
      throw new Error(explain(error));
    });
    return await readPages(document, progress);
  } finally {
    await task.destroy();
  }
}

function explain({ name, message }: Error): string {
  if (name === 'PasswordException') return 'Die PDF-Datei ist mit einem Passwort geschützt.';
  if (name === 'InvalidPDFException') return 'Die PDF-Datei ist beschädigt und lässt sich nicht lesen.';
  return message;
}

async function readPages(document: PDFDocumentProxy, progress: (percent: number, step: string) => void): Promise<string> {
  const { numPages } = document;
  const pages: PdfTextItem[][] = [];
  const fontNames = new Map<string, string>();
  for (let number = 1; number <= numPages; number++) {
    progress(10 + (55 * number) / numPages, `Analysiere Seite ${number} von ${numPages} …`);
    await yieldToBrowser();
    const page = await document.getPage(number);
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
  progress(68, 'Setze Zeilen und Absätze zusammen …');
  await yieldToBrowser();
  return pdfToHtml(pages);
}

function nameOfFont({ commonObjs }: PDFPageProxy, fontName: string): string {
  return commonObjs.has(fontName) ? (commonObjs.get(fontName).name ?? fontName) : fontName;
}
