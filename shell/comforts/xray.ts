import { drawMarks, type SheetNode, type TextMark } from '../../core/editor/published';
import { el } from '../../lib/ui/dom';
import { setStatusPill } from './status-pill';
import { findXrayMarks } from './xray-marks';

let active = false;

/** Colours speech, filler words and very long sentences on the sheet, or takes the colours away. The text stays as it is. */
export function toggleXray() {
  active = !active;
  setStatusPill('xrayStatusPill', active);
  legend().hidden = !active;
  drawMarks('xray', active ? marksIn : null);
}

function legend(): HTMLElement {
  const present = document.querySelector<HTMLElement>('.xray-legend-bar');
  if (present) return present;
  const dot = (colour: string) => el('span', { class: 'tk-dot', style: `background:${colour}` });
  const bar = el(
    'div',
    { class: 'xray-legend-bar' },
    el('b', {}, '🔬 Röntgen:'),
    el('span', {}, dot('#f5c84b'), 'Dialoge'),
    el('span', {}, dot('#c43828'), '> 25 W.'),
    el('span', {}, dot('#934ab8'), 'Füllwörter'),
    el('button', { type: 'button', title: 'Röntgen-Stilanalyse ausschalten', onclick: toggleXray }, '✕'),
  );
  document.body.append(bar);
  return bar;
}

function marksIn(block: SheetNode): TextMark[] {
  if (block.type.name !== 'paragraph') return [];
  return findXrayMarks(block.textBetween(0, block.content.size, '', '\n')).map(({ kind, from, to, words }) => {
    const attributes: Record<string, string> = { class: `xray-${kind}` };
    if (words) attributes.title = `Bandwurmsatz: ${words} Wörter`;
    return { from, to, attributes };
  });
}
