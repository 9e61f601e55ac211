import type { ManuscriptBlock } from '../../core/model/published';
import { byId, el } from '../../lib/ui/dom';
import { endClick } from '../../lib/ui/second-click';
import type { ChapterMode } from '../published';
import { sectionAt, sectionTitle } from './sections';

const ids = { back: 'chapterGoesBack', on: 'chapterGoesOn' };

/**
 * Says above and below the text that a long chapter began earlier or goes on, and leads there. Otherwise an author takes the end of a
 * part for the end of the chapter, and writes on in its middle. Both lines belong to the sheet, never to its text.
 */
export function showNeighbours(mode: ChapterMode) {
  for (const id of Object.values(ids)) byId(id)?.remove();
  const editor = byId('pagesStack')?.querySelector('.page-editor');
  if (!editor) return;
  editor.removeAttribute('aria-describedby');
  editor.parentElement!.style.removeProperty('--goes-on-with');
  const mounted = mode.isActive() ? mode.mountedBlocks() : null;
  if (!mounted?.length) return;
  const { blocks } = window.ManuscriptCore!.getState()!;
  const start = blocks.indexOf(mounted[0]!);
  const end = start + mounted.length;
  const number = numberAt(blocks, start);
  if (number > 1) editor.parentElement!.style.setProperty('--goes-on-with', String(number));
  // The parts' borders move with what is written, so only the chapter tells whether the sheet ends within it.
  const chapterAround = (border: number) =>
    window.ManuscriptCore!.listChapters().find(chapter => chapter.start < border && border < chapter.end);
  const lead = (id: string, words: string, title: string, block: number, from: number) =>
    el('button', { type: 'button', id, class: 'chapter-way', onclick: () => goTo(mode, blocks[block]!.id!, from) }, `${words} „${title}“`);

  const begun = chapterAround(start);
  if (begun) editor.before(lead(ids.back, 'Fortsetzung von', sectionTitle(begun), start - 1, Number.POSITIVE_INFINITY));
  const next = chapterAround(end) && sectionAt(mode.chapters(), blocks, blocks[end]!.id!);
  if (next) editor.parentElement!.append(lead(ids.on, 'Das Kapitel geht weiter:', sectionTitle(next), end, 0));
  // Who hears the sheet instead of seeing it learns it on coming into the text.
  const shown = Object.values(ids).filter(byId);
  if (shown.length) editor.setAttribute('aria-describedby', shown.join(' '));
}

/** The number with which a list goes on at this block; 1 where none does. */
function numberAt(blocks: readonly ManuscriptBlock[], index: number): number {
  const isNumbered = (block?: ManuscriptBlock) => /^ol( |$)/.test(block?.within ?? block?.listType ?? '');
  let number = 1;
  for (let at = index; isNumbered(blocks[at]) && blocks[at]!.joins !== 0 && isNumbered(blocks[at - 1]); at--) {
    if ((blocks[at]!.joins ?? 1) === 1) number++;
  }
  return number;
}

async function goTo(mode: ChapterMode, blockId: string, from: number) {
  endClick();
  const section = sectionAt(mode.chapters(), window.ManuscriptCore?.getState()?.blocks ?? [], blockId);
  if (!section || !(await mode.enter(section)) || mode.activeKey() === blockId) return;
  await window.showPassage?.({ blockId, from }, { behavior: 'instant' });
}
