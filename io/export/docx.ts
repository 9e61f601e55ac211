import { frontElement, frontPages } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { byId } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { pageSize, printBlack } from '../../typesetting/published';
import { openTitle } from '../../works/published';
import { packArchive } from '../archive';
import { bookPictures } from '../pictures';
import { DocxBody } from './docx-body';
import { type DocxPage, docxEntries, docxType } from './docx-parts';
import { exportName, takeManuscript } from './source';

/** Writes the whole book as a Word document with the page format and margins of the writing sheet. */
export async function writeDocx() {
  const title = openTitle();
  const book = await takeManuscript();
  const blocks = [...book.children];
  for (const block of blocks.slice(0, frontPages(blocks, frontElement).at(-1)?.to ?? 0)) printBlack(block);
  const page = pageOnScreen();
  const body = new DocxBody(await bookPictures(book), textArea(page));
  const pace = new Pace();
  let text = '';
  for (const node of book.childNodes) {
    text += body.block(node);
    await pace.next();
  }
  const file = await packArchive(docxEntries(text, page, body.pictures, body.lists));
  await downloadFile(exportName(title, 'Mein_Buch', '.docx'), file, docxType);
}

const choice = (id: string) => byId<HTMLSelectElement>(id)?.value;
const pageOnScreen = (): DocxPage => ({
  ...pageSize(choice('pageSize'), choice('orientation')),
  margins: window.getPageMargins?.() ?? { top: 18, right: 16, bottom: 18, left: 18 },
});

const pixelsPerMm = 96 / 25.4;

const textArea = ({ width, height, margins }: DocxPage) => ({
  width: Math.max(20, width - margins.left - margins.right) * pixelsPerMm,
  height: Math.max(20, height - margins.top - margins.bottom - 10) * pixelsPerMm,
});
