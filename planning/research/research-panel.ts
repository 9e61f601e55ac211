import { RequestGuard } from '../../lib/async/request-guard';
import { publish } from '../../lib/publish';
import { el, fill } from '../../lib/ui/dom';
import { closeModal } from '../../lib/ui/modal';
import { nativeConfirm } from '../../lib/ui/native-box';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { emptyFields, part, typed } from '../controls';
import { storedText } from '../plan';
import type { NewResearchItem } from '../published';
import { mayChangePlans, onWorkLeft, onWorkShown, shownWork } from '../shown-work';
import { installAddForms } from './add-forms';
import { installAssistant } from './assistant';
import { itemCard, releaseAddresses } from './item-card';
import { isFound, type ShownItem, shownItem } from './items';
import { changeResearch, research } from './research-list';

const drawings = new RequestGuard();
let kindFilter: Choice<string>;

function showInList(build: () => HTMLElement[]) {
  releaseAddresses();
  fill(part('rechercheItemsList'), ...build());
}

const showHint = (hint: string) => showInList(() => [el('p', { class: 'tk-empty' }, hint)]);

/** The drawer keeps no copy of the list: others write to it too. */
async function renderItems() {
  if (!part('rechercheDrawer').classList.contains('active')) return;
  const workId = shownWork();
  const isCurrent = drawings.begin(workId);
  const [stored] = await Promise.allSettled([research.of(workId).read()]);
  if (!isCurrent(shownWork())) return;
  if (stored.status === 'rejected') return showHint('Deine Recherche lässt sich gerade nicht lesen. Sie bleibt, wie sie ist.');
  const search = typed('rechercheSearchInput');
  const items = stored.value.map(shownItem).filter(item => isFound(item, kindFilter.value, search));
  if (!items.length) return showHint(search ? 'Keine Treffer für diese Suche.' : 'Noch kein Recherche-Material in dieser Kategorie.');
  showInList(() => items.map(item => itemCard(item, () => deleteItem(item, workId))));
}

async function deleteItem({ id, title }: ShownItem, workId: string) {
  if (!(await nativeConfirm(`„${title}“ wirklich löschen?`)) || !mayChangePlans() || shownWork() !== workId) return;
  await changeResearch(workId, list => {
    // Items of other writers may share an id, or have none.
    const index = list.findIndex(item => storedText(item.id) === id && storedText(item.title) === title);
    return list.filter((_, at) => at !== index);
  });
}

/** Brings an item of the open drawer into sight with its whole text, whatever the list was filtered by. */
export async function showItem(id: string) {
  emptyFields('rechercheSearchInput');
  kindFilter.choose('all');
  await renderItems();
  const card = part('rechercheItemsList').querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`);
  card?.querySelector('.recherche-item-text')?.setAttribute('aria-expanded', 'true');
  card?.scrollIntoView({ block: 'start' });
  card?.focus({ preventScroll: true });
}

/** What the author has just added is seen, whatever the list was filtered by. */
function showAdded(items: readonly NewResearchItem[]) {
  const search = typed('rechercheSearchInput');
  if (items.every(item => isFound(shownItem(item), kindFilter.value, search))) return;
  emptyFields('rechercheSearchInput');
  kindFilter.choose('all');
}

/** Brings the research drawer to life. */
export function install() {
  installAddForms(part('rechercheDrawer'), showAdded);
  installAssistant();
  part('rechercheSearchInput').addEventListener('input', renderItems);
  kindFilter = filterPills(part('rechercheFilterRow'), { attribute: 'data-type', onChoose: renderItems });
  onWorkLeft(() => {
    closeModal(part('rechercheLightbox'));
    showInList(() => []);
  });
  onWorkShown(renderItems);
  publish({ renderResearchPanel: renderItems });
  void renderItems();
}
