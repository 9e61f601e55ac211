import type { Unzipped } from 'fflate';
import type { ManuscriptBlock } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { runInWorker } from '../../lib/async/worker-job';
import { germanNumber } from '../../lib/text';
import { isNestedTooDeep, tooDeepText } from '../../lib/too-deep';
import { openArchive } from '../archive';
import { binaryText } from '../bytes';
import type { StartPages } from '../published';
import { nameChapters } from '../readers/chapter-names';
import type { FileKind } from '../readers/file-kind';
import { type ForeignHtmlOptions, readForeignHtml, withoutLayout } from '../readers/foreign-html';
import { markTitlePage } from '../readers/looks';
import { odtToHtml } from '../readers/odt';
import { readPdf } from '../readers/pdf';
import { type ConvertedDocument, remarksOn } from '../readers/remarks';
import { rtfToHtml } from '../readers/rtf';
import { decodeHtml, decodeText, paragraphsOf } from '../readers/text';
import { drawGaps, dropEmptyHeadings, dropTypedIndents, partStanzas } from '../readers/typed-setting';
import { formattedText, PageCutter, plainText } from './start-pages';

export interface ReadText {
  pages: StartPages;
  words: number;
  /** What the author has to know about what came along and what did not. */
  remarks: readonly string[];
}

export type Progress = (percent: number, step?: string) => void;

function inert(html: string): Document {
  if (isNestedTooDeep(html)) throw new Error(tooDeepText);
  return new DOMParser().parseFromString(html, 'text/html');
}

/**
 * Reads the text of a document and cuts it into start pages. Changes nothing. Rejects with a sentence for the author when the file
 * is damaged, protected, or holds no text.
 */
export async function readDocument(
  kind: Exclude<FileKind, 'project'>,
  bytes: Uint8Array<ArrayBuffer>,
  progress: Progress,
): Promise<ReadText> {
  const cutter = new PageCutter(kind === 'text' ? plainText : formattedText);
  const pace = new Pace();
  const { blocks, remarks = [] } = await readers[kind](bytes, progress);
  for (const block of blocks) {
    cutter.add(block);
    await pace.next();
  }
  const pages = cutter.take();
  if (!cutter.words && !pages.some(page => page.includes('<img'))) {
    throw new Error(
      kind === 'pdf' ? 'Die PDF-Datei enthält keinen Text, vermutlich nur eingescannte Seiten.' : 'Die Datei enthält keinen Text.',
    );
  }
  return { pages, words: cutter.words, remarks };
}

/** What authors type in a word processor becomes what the book has for it. */
const fromTyped = (blocks: ManuscriptBlock[]) => partStanzas(drawGaps(nameChapters(dropTypedIndents(dropEmptyHeadings(blocks)))));

type Reader = (bytes: Uint8Array<ArrayBuffer>, progress: Progress) => Promise<{ blocks: ManuscriptBlock[]; remarks?: string[] }>;

const readArchive =
  (toHtml: typeof odtToHtml, step: string): Reader =>
  async (bytes, progress) => {
    progress(25, step);
    const { html, pictures, remarks } = await toHtml(await openArchive(bytes, 'Das Dokument ist beschädigt und lässt sich nicht lesen.'));
    progress(70, 'Berechne Buchseiten …');
    return { blocks: fromTyped(await readBlocks(inert(html), progress, { pictures })), remarks };
  };

const startWordReader = () => new Worker(new URL('../readers/docx-worker.ts', import.meta.url), { type: 'module' });

/** Aside from the window: the converter takes its time. */
function docxToHtml(entries: Unzipped): Promise<ConvertedDocument> {
  const transfer = [...new Set(Object.values(entries).map(({ buffer }) => buffer as ArrayBuffer))];
  return runInWorker(startWordReader, entries, { transfer });
}

/** What makes blocks of each kind of file. */
export const readers: Record<Exclude<FileKind, 'project'>, Reader> = {
  docx: readArchive(docxToHtml, 'Entpacke Word-Dokument …'),
  odt: readArchive(odtToHtml, 'Entpacke ODT-Dokument …'),
  async pdf(bytes, progress) {
    return { blocks: await readBlocks(inert(await readPdf(bytes, progress)), progress) };
  },
  async text(bytes, progress) {
    progress(30, 'Lese Textdatei …');
    return { blocks: partStanzas(paragraphsOf(decodeText(bytes))) };
  },
  async html(bytes, progress) {
    progress(30, 'Lese Textdatei …');
    return { blocks: await readBlocks(inert(withoutLayout(decodeHtml(bytes))), progress) };
  },
  async rtf(bytes, progress) {
    progress(30, 'Lese Textdatei …');
    const rtf = binaryText(bytes);
    const blocks = await readBlocks(inert(rtfToHtml(rtf)), progress);
    return { blocks: fromTyped(blocks), remarks: remarksOn('rtf', rtf) };
  },
};

function readBlocks(document: Document, progress: Progress, options: ForeignHtmlOptions = {}) {
  markTitlePage(document);
  return readForeignHtml(document, {
    ...options,
    progress: (done, all) =>
      progress(70 + (11 * done) / (all || 1), `Verarbeite Textblock ${germanNumber(done)} von ${germanNumber(all)} …`),
  });
}
