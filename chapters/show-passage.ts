import { liveEditor, type SheetNode } from '../core/editor/published';
import { isTextBlock, type ManuscriptBlock, runsText } from '../core/model/published';
import type { Passage, PassageView } from './published';
import { eachTextBlock, positionedText } from './search-text';
import { showPosition } from './show-position';

/**
 * Where the text of one of the mounted blocks begins in the sheet's document. Blocks carry no id there, so it is found by its
 * text, among equal ones by its turn. Null when the sheet says something else by now.
 */
function startInSheet(doc: SheetNode, mounted: readonly ManuscriptBlock[], index: number): number | null {
  const text = runsText(mounted[index]!.runs);
  const holdsText = (block: ManuscriptBlock) => text !== '' || isTextBlock(block);
  const turn = mounted.slice(0, index).filter(block => runsText(block.runs) === text && holdsText(block)).length;
  const starts: number[] = [];
  doc.forEach((child, offset) => {
    eachTextBlock(child, offset, (block, start) => {
      if (block.content.size === text.length && positionedText(block) === text) starts.push(start);
    });
  });
  return starts[turn] ?? null;
}

/** The blocks that the sheet holds once the section with this block is in it; null when it could not be opened. */
async function mountBlock(blockId: string): Promise<readonly ManuscriptBlock[] | null> {
  const mode = window.TintenkateChapterMode;
  const blocks = () => window.ManuscriptCore?.getState()?.blocks ?? [];
  if (!mode?.isActive()) return blocks();
  const indexOf = (id: string | null) => blocks().findIndex(block => block.id === id);
  const index = indexOf(blockId);
  const section = mode.chapters().find(({ start, end }) => start <= index && index < end);
  if (!section) return null;
  if (section.key !== mode.activeKey() && !(await mode.enter(section.key))) return null;
  return blocks().slice(Math.max(0, indexOf(mode.activeKey())));
}

export async function showPassage({ blockId, from = 0, to = from }: Passage, { block = 'center', ...how }: PassageView = {}) {
  const workId = window.TintenkateSession?.workId;
  const mounted = await mountBlock(blockId);
  const editor = liveEditor();
  const index = mounted?.findIndex(({ id }) => id === blockId) ?? -1;
  if (!mounted || !editor || index < 0 || window.TintenkateSession?.workId !== workId) return null;
  const start = startInSheet(editor.state.doc, mounted, index);
  if (start === null) return null;
  const { length } = runsText(mounted[index]!.runs);
  const place = { from: start + Math.min(from, length), to: start + Math.min(to, length) };
  showPosition(editor.view, place.from, { to: place.to, block, ...how });
  return place;
}
