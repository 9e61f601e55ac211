import type { SheetBlock } from '../core/editor/published';
import { joinLists, renderBlocks } from '../core/model/published';
import { Pace } from '../lib/async/pause';

/** The book's text as it stands now. */
export interface Source {
  /** Each part holds whole blocks. */
  html: readonly string[];
  /** The same text block by block; the objects of unchanged blocks stay the same. Null when the sheet does not hold the whole book. */
  sheetBlocks: readonly SheetBlock[] | null;
}

/** Reads from the editor or the manuscript, never from what the sheet shows: that has marks in it, and not always every block. */
export function readSource(): Source {
  const editor = window.EditorBridge?.getEditor();
  const holdsBook = editor && !window.TintenkateChapterMode?.isActive();
  const sheetBlocks = holdsBook ? editor.getBlocks() : null;
  const html = sheetBlocks?.map(block => block.html) ?? wholeBook() ?? window.serializePages?.() ?? [];
  return { html: html.some(part => part.trim()) ? html : ['<p><br></p>'], sheetBlocks };
}

/** In chapter mode the manuscript block by block: as one text a long book would be parsed in one go, and the window would stand. */
function wholeBook(): string[] | undefined {
  if (!window.TintenkateChapterMode?.isActive()) return undefined;
  if (window.TintenkateSession?.mayCapture()) window.TintenkateChapterMode.flush();
  return window.ManuscriptCore?.getState()?.blocks.map(block => renderBlocks([block]));
}

const marks = '.rep-inline-mark, .spell-inline-mark, .search-highlight, [data-diagnostic], [data-transient-mark]';

/** Makes a copy of the text with the book's other parts around it. Nothing in it can act before it joins the page. */
export async function buildSource({ html, sheetBlocks }: Source): Promise<HTMLElement> {
  const inert = document.implementation.createHTMLDocument();
  const box = inert.createElement('div');
  const pace = new Pace();
  let part = '';
  for (let index = 0; index < html.length; index++) {
    part += html[index];
    if (part.length < 200_000 && index < html.length - 1) continue;
    box.insertAdjacentHTML('beforeend', part);
    part = '';
    await pace.next();
  }
  if (!sheetBlocks) {
    joinLists(box);
    for (const guide of box.querySelectorAll('.continuous-page-guides, .writing-ornament')) guide.remove();
    for (const mark of box.querySelectorAll(marks)) mark.replaceWith(...mark.childNodes);
  }
  [...box.children].forEach((block, index) => {
    block.setAttribute('data-tk2-doc-index', String(index));
    block.setAttribute('data-tk2-unit-start', '0');
  });
  window.applyBookMatterToSourceBoxV48?.(box);
  return box;
}

const ownPage = '[data-manual-page-break], [data-intentional-blank], .scene-divider, .book-section-break';

/** The blocks to lay out, in order. A container with a page break in it is taken apart, so that the break can act. */
export function blocksOf(container: Element): HTMLElement[] {
  return [...container.childNodes].flatMap(node => {
    if (node instanceof HTMLElement) {
      const holdsBreak = /^(DIV|P|SECTION)$/.test(node.tagName) && !node.matches(ownPage) && node.querySelector(ownPage);
      return holdsBreak ? blocksOf(node) : [node];
    }
    if (!(node instanceof Text) || !node.data.trim()) return [];
    const paragraph = container.ownerDocument.createElement('p');
    paragraph.append(node);
    return [paragraph];
  });
}
