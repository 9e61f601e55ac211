import { eachTextBlock, positionedText } from '../../chapters/published';
import { type EditorView, liveEditor, type SheetNode } from '../../core/editor/published';
import { Pace } from '../../lib/async/pause';

/** The text of a paragraph or heading, whose character i stands at position `start + i` of the document. */
export interface BlockMap {
  text: string;
  start: number;
}

/** The editor of the sheet, while it is in the page. */
export function connectedEditor(): EditorView | null {
  const view = liveEditor()?.view;
  return view?.dom.isConnected ? view : null;
}

/** Every text block of a document in order, also those inside lists and quotations. */
export function textBlockMaps(doc: SheetNode): BlockMap[] {
  const maps: BlockMap[] = [];
  doc.forEach((child, offset) => {
    eachTextBlock(child, offset, (block, start) => maps.push({ text: positionedText(block), start }));
  });
  return maps;
}

/** Every piece of text of a sheet without editor, in order. */
export function plainTextNodes(): Text[] {
  const nodes: Text[] = [];
  for (const root of window.editors?.() ?? []) {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    while (walker.nextNode()) nodes.push(walker.currentNode as Text);
  }
  return nodes;
}

/** What the sheet holds, with an empty line between blocks: in chapter mode one section. */
export function sheetText(): string {
  const view = connectedEditor();
  if (view)
    return textBlockMaps(view.state.doc)
      .map(({ text }) => text)
      .join('\n\n');
  // biome-ignore lint/performance/useDomNodeTextContent: without a document only the layout knows where a paragraph ends
  return (window.editors?.() ?? []).map(root => root.innerText).join('\n\n');
}

/** The same for a sheet that may hold a whole novel: the text as it is now, read without holding the window up. */
export async function readSheetText(): Promise<string> {
  const doc = connectedEditor()?.state.doc;
  if (!doc) return sheetText();
  const pace = new Pace();
  const texts: string[] = [];
  for (const child of doc.children) {
    eachTextBlock(child, 0, block => texts.push(positionedText(block)));
    await pace.next();
  }
  return texts.join('\n\n');
}
