import { el, fill } from '../../lib/ui/dom';
import { live } from '../active-cover';
import { control } from '../controls';
import { layerNames } from '../design/defaults';
import { ornamentName } from '../design/ornaments';
import type { Cover } from '../design/record';
import type { CoverLayer, CoverOrnament } from '../published';
import { find, type Item, isSelected, remove, select } from './selection';

const list = control<HTMLElement>('coverLayerList');

const groups = [
  { zone: 'front', title: 'Vorderseite', subtitle: 'Titel & Vorderseite' },
  { zone: 'spine', title: 'Buchrücken', subtitle: 'Rücken' },
  { zone: 'back', title: 'Rückseite', subtitle: 'Klappentext & Rückseite' },
];

function toggle(item: Item, flag: 'visible' | 'locked') {
  void live.change(cover => {
    const found = find(cover, item);
    if (!found) return;
    found[flag] = !found[flag];
    if (flag === 'visible' && found.visible) select(item);
  });
}

function rowOf(item: Item, name: string, { visible, locked }: CoverLayer | CoverOrnament) {
  const button = (title: string, sign: string, onclick: () => unknown, pressed?: string) =>
    el('button', { type: 'button', class: 'tk-icon', title, 'aria-label': `${title}: ${name}`, 'aria-pressed': pressed, onclick }, sign);
  const row = el(
    'div',
    {
      class: `cover-layer-row${visible ? '' : ' is-hidden'}`,
      tabindex: 0,
      'data-layer': item.layer,
      'data-ornament': item.ornament,
      onclick: ({ target }: MouseEvent) => (target as Element).closest('button') || select(item),
      onkeydown(event: KeyboardEvent) {
        if (event.target !== row || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        select(item);
      },
    },
    el('i', {}, item.layer ? 'T' : 'O'),
    el('span', {}, name),
    button('Ein-/Ausblenden', visible ? '◉' : '◯', () => toggle(item, 'visible')),
    button('Sperren', locked ? '🔒' : '🔓', () => toggle(item, 'locked'), String(!!locked)),
    button('Löschen', '🗑', () => live.change(cover => remove(cover, item))),
  );
  return row;
}

const tabStops = () => [...list.querySelectorAll<HTMLElement>('.cover-layer-row,button')];

/** Draws the list anew; the focus stays at its place in it. */
export function renderLayerList({ elements, ornaments }: Cover) {
  const focused = tabStops().indexOf(document.activeElement as HTMLElement);
  const sections = groups.flatMap(({ zone, title, subtitle }) => {
    const rows = [
      ...layerNames
        .filter(layer => elements[layer].zone === zone)
        .map(layer => rowOf({ layer }, elements[layer].label.replace(/^(Vorderseite|Buchrücken|Rückseite) · /, ''), elements[layer])),
      ...ornaments.filter(each => each.zone === zone).map(each => rowOf({ ornament: each.id }, ornamentName(each), each)),
    ];
    return rows.length ? [el('div', { class: 'cover-layer-group' }, el('b', {}, title), el('small', {}, subtitle)), ...rows] : [];
  });
  fill(list, ...sections);
  tabStops()[focused]?.focus({ preventScroll: true });
}

export function markSelectedRow() {
  for (const row of list.querySelectorAll<HTMLElement>('.cover-layer-row'))
    row.classList.toggle('active', isSelected({ ...row.dataset } as Item));
}

/** Scrolls the list, and nothing around it: in a narrow window that would pull the stage from under the pointer. */
export function revealSelectedRow() {
  const options = { block: 'nearest', container: 'nearest' } as ScrollIntoViewOptions;
  list.querySelector('.active')?.scrollIntoView(options);
}
