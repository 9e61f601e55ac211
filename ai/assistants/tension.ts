/*
 * Fills the tension modal with a fixed drawing of six stations and opens it. The page and word
 * counts in the heading come from functions on window, which are asked each time the modal is
 * opened.
 */
import { inPages, inWords } from '../../lib/text';
import { byId, el, fill, svg } from '../../lib/ui/dom';
import { openModal } from '../../lib/ui/modal';

/**
 * Name, x and y within the 520 by 160 view box. In SVG y grows downwards, so 30 puts Höhepunkt at
 * the top and 120 puts Auftakt at the bottom.
 */
const points = [
  ['Auftakt', 30, 120],
  ['Inciting', 120, 85],
  ['Midpoint', 230, 70],
  ['Krise', 330, 110],
  ['Höhepunkt', 420, 30],
  ['Auflösung', 490, 115],
] as const;

/**
 * Each segment ends on a station from the list above, such as 230 70 for Midpoint. Move both
 * together, or the circle leaves the line.
 */
const CURVE = 'M30 120C80 110 100 85 120 85C160 85 200 70 230 70C270 70 300 110 330 110C370 110 390 30 420 30C450 30 470 115 490 115';

/** Shows the classic arc of tension. It is the same for every book; only the two counts are the author's. */
export function openTensionCurve() {
  const modal = byId('tensionModal')!;
  const content = byId('tensionContent')!;
  // Comes before the counts, so that they can take in what the editor still holds.
  window.ManuscriptCore?.syncFromEditor();
  const pages = window.bookPageCount?.() ?? 1;
  const words = window.countWords?.(window.fullText?.()) ?? 0;
  fill(
    content,
    el(
      'div',
      { class: 'chart-head' },
      el('b', {}, `📈 Spannungsverlauf (${inPages(pages)} · ${inWords(words)})`),
      el('span', { class: 'tk-badge' }, 'Aktuell: Ausgewogen'),
    ),
    svg(
      'svg',
      { class: 'tension-svg', viewBox: '0 0 520 160', role: 'img', 'aria-label': 'Spannungskurve' },
      svg('path', { class: 'chart-line', d: CURVE }),
      ...points.flatMap(([name, x, y]) => [svg('circle', { cx: x, cy: y, r: 4.5 }), svg('text', { x, y: y - 8 }, name)]),
    ),
    el('small', {}, 'Die Kurve ist ein Modell des klassischen Spannungsbogens und nicht aus deinem Text berechnet.'),
    el(
      'div',
      { class: 'tk-note' },
      el('b', {}, '💡 Dramaturgie-Tipp:'),
      ' Halte den Spannungsbogen vor dem großen Höhepunkt stetig ansteigend.',
    ),
  );
  openModal(modal, { focus: byId('closeTensionBtn') });
}
