/*
 * Draws the library panel from the stored works and wires its search field, status pills and
 * clicks. Each drawing reads the library anew, filters it, and puts the open work on top and the
 * others in a grid. Elements are kept between drawings and built again only when what they say has
 * changed. A change of the library therefore needs no update of single elements, just another call
 * of renderWorksList.
 */
import { activeWorkId } from '../../lib/store/key-value';
import { byId, el, fill } from '../../lib/ui/dom';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { moveCoversOut } from '../covers/covers';
import { loadAllWorks } from '../library/library';
import { showTotal, wordsOf } from '../library/total';
import type { WorkRecord } from '../published';
import { cardOf, heroOf } from './card';
import { listenToLibrary } from './clicks';
import { chooseWorks, formatTimeAgo, type StatusFilter } from './figures';
import { closeActionsMenu, refocusMenuOf } from './menu';

/**
 * Undefined until the panel is installed with its pills; drawing then shows every status.
 */
let filter: Choice<StatusFilter> | undefined;

/** The elements of all books in the library, also of those that the search leaves out. */
const drawn = new Map<string, { says: string; element: HTMLElement }>();

/** The element of a book. One that says the same as before keeps it, and with it its picture. */
function bookOf(work: WorkRecord, shape: 'hero' | 'card'): HTMLElement {
  const words = wordsOf(work);
  // The pages are left out of the comparison, since JSON drops undefined properties; the word
  // count stands in for them. The time is compared as text, so a card is renewed when "vor 2 Min."
  // becomes "vor 3 Min.", though the work itself is unchanged.
  const says = JSON.stringify([shape, { ...work, pages: undefined }, words, shape === 'card' && formatTimeAgo(work.updatedAt)]);
  const known = drawn.get(work.id);
  if (known?.says === says) return known.element;
  const element = shape === 'hero' ? heroOf(work) : cardOf(work, words);
  drawn.set(work.id, { says, element });
  return element;
}

/** Draws the panel from the stored library. */
export function renderWorksList() {
  const list = byId('worksListContainer')!;
  // An empty library first gives the editor a chance to hand over its text, which is why the works
  // are read again below.
  if (!loadAllWorks().length) window.syncCurrentEditorToActiveWork?.();
  const works = loadAllWorks();
  showTotal(works);

  closeActionsMenu();
  // Remembered before the list is filled, because replacing the focused button drops the focus to
  // the body.
  const focused = document.activeElement?.closest<HTMLElement>('[data-work-id]')?.dataset.workId;
  const ids = new Set(works.map(work => work.id));
  // Goes by the whole library, not by the search, so a book that is filtered out for a while keeps
  // its element.
  for (const id of drawn.keys()) if (!ids.has(id)) drawn.delete(id);

  const active = activeWorkId();
  const chosen = chooseWorks(works, byId<HTMLInputElement>('worksSearchInput')?.value ?? '', filter?.value ?? 'all');
  if (!chosen.length) return fill(list, emptyState());
  // Undefined when the search leaves out the open work; the others then stand under "DEINE WERKE".
  const hero = chosen.find(work => String(work.id) === active);
  const others = chosen.filter(work => work !== hero);
  fill(
    list,
    hero && bookOf(hero, 'hero'),
    others.length > 0 && heading(hero ? 'WEITERE WERKE' : 'DEINE WERKE', others.length),
    others.length > 0 && el('div', { class: 'library-work-grid' }, ...others.map(work => bookOf(work, 'card'))),
  );
  refocusMenuOf(focused);
}

const heading = (text: string, count: number) =>
  el('div', { class: 'library-section-heading' }, el('span', {}, text), el('span', {}, count));

const emptyState = () =>
  el(
    'div',
    { class: 'library-empty-state' },
    el('span', { 'aria-hidden': 'true' }, '⌕'),
    el('b', {}, 'Kein Werk gefunden'),
    el('span', {}, 'Ändere die Suche oder den Statusfilter.'),
  );

/** Publishes the panel and makes it answer. It draws when the library starts. */
export function installLibraryPanel() {
  window.renderWorksList = renderWorksList;
  listenToLibrary();
  byId('worksSearchInput')?.addEventListener('input', renderWorksList);
  const pills = byId('worksStatusFilterRow');
  if (pills) filter = filterPills(pills, { attribute: 'data-workfilter', onChoose: renderWorksList });
  // Draws once more only if covers were really moved.
  void moveCoversOut().then(haveMoved => haveMoved && renderWorksList());
}
