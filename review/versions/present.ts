import { countsForBlock, type ManuscriptModel, renderBlocksInSlices, runsText } from '../../core/model/published';
import { Pace, yieldToBrowser } from '../../lib/async/pause';
import type { SnapshotRecord } from '../published';

/** The plain text of a whole book, blocks apart by an empty line, and its words. Leaves the window its turns. */
export async function readWords({ blocks }: ManuscriptModel): Promise<Pick<SnapshotRecord, 'fullText' | 'wordCount'>> {
  const pace = new Pace();
  const texts: string[] = [];
  let wordCount = 0;
  for (const block of blocks) {
    const text = runsText(block.runs);
    texts.push(text);
    wordCount += countsForBlock(block).textWords;
    await pace.next();
  }
  const fullText = texts.join('\n\n').trim();
  await pace.next();
  return { fullText, wordCount };
}

/** What a version keeps of the book. */
export async function readBook(model: ManuscriptModel): Promise<Pick<SnapshotRecord, 'pages' | 'fullText' | 'wordCount'>> {
  const html = await renderBlocksInSlices(model.blocks);
  await yieldToBrowser();
  return { pages: [html], ...(await readWords(model)) };
}
