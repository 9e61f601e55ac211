import { countsForBlock, type ManuscriptBlock, renderBlocks, splitBlockByWords } from '../../core/model/published';
import type { StartPages } from '../published';

/** How a text is cut. Real pages come from the page view; these only keep a novel from being one endless text. */
interface Cut {
  /** Words on a page. */
  target: number;
  /** Words of each part of a paragraph that is longer than that; the parts stand on pages of their own. Without it they fill up pages. */
  part?: number;
}

export const formattedText: Cut = { target: 300, part: 280 };
export const plainText: Cut = { target: 280 };
const emptyPage = '<p><br></p>';

/** Gathers blocks into pages. A paragraph that no page can hold is cut between two words, and says so where it goes on. */
export class PageCutter {
  #pages: string[] = [];
  #html = '';
  #onPage = 0;
  words = 0;

  constructor(private readonly cut: Cut) {}

  add(block: ManuscriptBlock) {
    const { target, part } = this.cut;
    const { words: count, textWords } = countsForBlock(block);
    this.words += textWords;
    const isLong = count > target;
    if (this.#onPage && (isLong ? part : this.#onPage + count > target)) this.#close();
    const parts = isLong ? splitBlockByWords(block, part ?? target, part ?? target - this.#onPage) : [block];
    for (const [index, piece] of parts.entries()) {
      const html = renderBlocks([piece]);
      this.#html += index ? html.replace(' data-block-id=', ' data-import-continuation="1" data-block-id=') : html;
      this.#onPage += countsForBlock(piece).words;
      if (this.#onPage >= target || (isLong && part)) this.#close();
    }
  }

  #close() {
    if (this.#html) this.#pages.push(this.#html);
    this.#html = '';
    this.#onPage = 0;
  }

  take(): StartPages {
    this.#close();
    return this.#pages.length ? this.#pages : [emptyPage];
  }
}

export function cutPages(blocks: readonly ManuscriptBlock[], cut: Cut): StartPages {
  const cutter = new PageCutter(cut);
  for (const block of blocks) cutter.add(block);
  return cutter.take();
}
