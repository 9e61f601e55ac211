import { countsForBlock, type ManuscriptBlock, renderBlocks, splitBlockByWords } from '../core/model/published';
import type { StartPages } from './published';

/** Words on a start page. Real pages come from the page view; these only keep a novel from being one endless text. */
const wordsPerPage = 300;
const emptyPage = '<p><br></p>';

/** Gathers blocks into pages. A paragraph that does not fit is cut between two words, and says so where it goes on. */
export class PageCutter {
  #pages: string[] = [];
  #html = '';
  #onPage = 0;
  words = 0;

  constructor(private readonly target = wordsPerPage) {}

  add(block: ManuscriptBlock) {
    const count = countsForBlock(block).words;
    this.words += count;
    const room = Math.max(1, this.target - this.#onPage);
    // What fits on a page of its own is never cut.
    if (count <= this.target && count > room && this.#onPage) this.#close();
    for (const [index, part] of splitBlockByWords(block, this.target, room).entries()) {
      const html = renderBlocks([part]);
      this.#html += index ? html.replace(' data-block-id=', ' data-import-continuation="1" data-block-id=') : html;
      this.#onPage += countsForBlock(part).words;
      if (this.#onPage >= this.target) this.#close();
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

export function cutPages(blocks: readonly ManuscriptBlock[], target?: number): StartPages {
  const cutter = new PageCutter(target);
  for (const block of blocks) cutter.add(block);
  return cutter.take();
}
