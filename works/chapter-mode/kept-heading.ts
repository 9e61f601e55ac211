import { keepingPlace, liveEditor } from '../../core/editor/published';
import type { ChapterMode } from '../published';

const isChapterHeading = (tag: string) => /^h[1-3]$/.test(tag);

/**
 * A chapter keeps its heading: when the author deletes it, or writes something above it, the manuscript has it in front all the same.
 * This brings the sheet in line with that, and answers the heading's text when it had been deleted.
 */
export function showKeptHeading(mode: ChapterMode): string | null {
  const [first] = mode.mountedBlocks() ?? [];
  const editor = liveEditor();
  if (!first || !editor || !isChapterHeading(first.type)) return null;
  const { doc, tr } = editor.state;
  const level = Number(first.type[1]);
  const title = (first.runs ?? []).map(({ text }) => text).join('');
  const top = doc.firstChild!;
  if (top.type.name === 'heading' && top.attrs.level <= 3) return null;
  let place = -1;
  doc.forEach((node, position) => {
    if (place < 0 && node.type.name === 'heading' && node.attrs.level === level && node.textContent === title) place = position;
  });
  const heading =
    place < 0 ? editor._parseHtml(window.ManuscriptCore!.getEditingSectionHtml(first.id!) ?? '').firstChild : doc.nodeAt(place);
  if (heading?.type.name !== 'heading') return null;
  const { head } = editor.state.selection;
  // Who writes in the heading goes on there, so what stands above it moves.
  if (place >= 0 && head > place && head < place + heading.nodeSize) {
    tr.delete(0, place).insert(heading.nodeSize, doc.slice(0, place).content);
  } else {
    if (place >= 0) tr.delete(place, place + heading.nodeSize);
    tr.insert(0, heading);
  }
  // One undo takes it back together with the author's step; else the heading that she gets back would stand there twice.
  keepingPlace(() => editor.view.dispatch(tr.setMeta('appendedTransaction', editor.state.tr)));
  return place < 0 ? title : null;
}
