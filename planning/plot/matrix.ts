import { type ChapterInfo, numberedChapters } from '../../chapters/published';
import { germanNumber } from '../../lib/text';
import { el, fill } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { coloured, onClick, part } from '../controls';
import type { ChapterSubplotMap, Subplot } from '../published';
import { onWorkLeft, shownWork } from '../shown-work';
import { chaptersOf, strandMarks, strandMarksOf, subplots, toggleStrand } from './plot-data';

/** From so many chapters on the head of the table is a ruler. */
const manyChapters = 16;

function renderSubplotMatrix() {
  const wrap = part('subplotMatrixTableWrap');
  const all = chaptersOf(shownWork()) ?? [];
  const chapters = numberedChapters(all);
  if (!chapters.length) return fill(wrap, el('p', { class: 'tk-empty' }, 'Noch keine Kapitel vorhanden.'));
  const heads = chapters.map(({ title, wordCount, number }) =>
    el('th', { scope: 'col', title }, el('span', {}, 'Kap.'), ` ${number}`, el('small', {}, `${germanNumber(wordCount)} W.`)),
  );
  fill(
    wrap,
    el(
      'table',
      { class: chapters.length >= manyChapters ? 'matrix-table is-ruler' : 'matrix-table' },
      el('thead', {}, el('tr', {}, el('th', { scope: 'col' }, 'Handlungsstrang'), ...heads)),
      el('tbody', {}, ...subplots.read().map(strand => rowOf(strand, chapters))),
    ),
  );
  showMarks(strandMarksOf(shownWork(), all));
}

function rowOf({ id, title, color }: Subplot, chapters: ReturnType<typeof numberedChapters<ChapterInfo>>): HTMLElement {
  const cells = chapters.map(chapter => {
    const toggle = el('button', {
      type: 'button',
      class: 'matrix-cell-toggle',
      'data-chap': chapter.position,
      'data-sp': id,
      'aria-label': `${title}, Kapitel ${chapter.number}`,
      onclick: () => toggleStrand(chapter, id),
    });
    return el('td', {}, toggle);
  });
  const head = el('th', { scope: 'row', title }, el('span', { class: 'data-dot' }), title);
  return coloured(el('tr', { class: 'matrix-row' }, head, ...cells), color);
}

/** The toggles stay what they are, so that a click keeps focus and scroll position. */
function showMarks(map: ChapterSubplotMap) {
  for (const toggle of part('subplotMatrixTableWrap').querySelectorAll<HTMLElement>('.matrix-cell-toggle')) {
    const isActive = !!map[toggle.dataset.chap!]?.includes(toggle.dataset.sp!);
    if (toggle.ariaPressed === String(isActive)) continue;
    toggle.ariaPressed = String(isActive);
    toggle.classList.toggle('active', isActive);
    toggle.textContent = isActive ? '●' : '';
    toggle.title = isActive ? 'Strang in diesem Kapitel aktiv' : 'Klicken zum Aktivieren';
  }
}

/** The grid in which the author marks which strand runs in which chapter. */
export function installMatrix() {
  const dialog = part('subplotMatrixModal');
  onClick({
    openSubplotMatrixBtn() {
      renderSubplotMatrix();
      openModal(dialog, { focus: part('closeSubplotMatrixBtn'), onClose: () => fill(part('subplotMatrixTableWrap')) });
    },
  });
  strandMarks.onChange(showMarks);
  onWorkLeft(() => closeModal(dialog));
}
