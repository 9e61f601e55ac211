import { journalTrouble, keysAreSafe } from '../../lib/store/key-journal';
import { RefusalNotice } from '../../lib/store/refusals';
import type { WorkRecordHandle } from '../../lib/store/work-record';
import { counted, holdsSearched, inWords } from '../../lib/text';
import { markDone } from '../../lib/ui/busy';
import { DeletedCards } from '../../lib/ui/deleted-cards';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { keepDraftWithWork, nameDraft } from '../../lib/ui/drafts';
import { Drawer } from '../../lib/ui/drawer';
import { askToFill } from '../../lib/ui/missing';
import { nativeAlert } from '../../lib/ui/native-box';
import { endClick } from '../../lib/ui/second-click';
import type { ParkedText } from '../published';
import { newItem, parkedTexts, without } from './list';
import { insertParkedTextAtCaret, type Passage, rememberEditorSelection, selectedPassage, syncAfterKofferraum } from './sheet';

// A parked text is always in the drawer, in the stored manuscript or in both: it leaves the one only when the other has it.

type List = WorkRecordHandle<ParkedText[]>;

let drawer: Drawer;
const notice = new RefusalNotice('deine geparkten Texte');

const notParked = () =>
  `Kofferraum konnte nicht gespeichert werden: ${journalTrouble() ?? 'Der Speicher ist voll oder nicht lesbar.'} Der Manuskripttext bleibt erhalten.`;

function beginning(text: string) {
  const words = text.split(/\s+/);
  return `„${words.slice(0, 5).join(' ')}${words.length > 5 ? ' …' : ''}“`;
}

const deleted = new DeletedCards<ParkedText>(
  ({ text }) => beginning(text),
  (list, change) => saveParkedItems(change, list),
);

/** Items whose text is back in the sheet and waits for its save, with what tells one return from the next. */
const returning = new Map<string, symbol>();

const mayChangeSheet = () => window.TintenkateSession?.mayCapture() !== false;

/** The drawer for text that the author takes out of the book without throwing it away. */
export function installParkedText() {
  const element = byId('kofferraumDrawer')!;
  const toggle = byId('kofferraumToggleBtn');
  drawer = new Drawer(element, { bodyClass: 'kofferraum-open', toggle, onOpen: renderParkedItems, onClose: () => deleted.forget() });
  byId('kofferraumClearAllBtn')?.addEventListener('click', emptyDrawer);
  byId('kofferraumSearchInput')?.addEventListener('input', renderParkedItems);
  byId('kofferraumManualAddBtn')?.addEventListener('click', addByHand);
  keepDraftWithWork(byId('kofferraumManualInput')!);
  nameDraft(byId('kofferraumManualInput')!, 'Angefangener Text im Kofferraum');
  const park = byId('btnFloatingParkText');
  park?.addEventListener('mousedown', event => event.preventDefault());
  park?.addEventListener('click', event => {
    event.stopPropagation();
    endClick();
    void parkCurrentSelection();
  });
  document.addEventListener('selectionchange', rememberEditorSelection);
  window.addEventListener('tintenkate:work-changed', renderParkedItems);
  renderParkedItems();
}

function saveParkedItems(change: (items: ParkedText[]) => ParkedText[], list = parkedTexts.of()): boolean {
  const isStored = notice.after(list.change(change));
  renderParkedItems();
  return isStored;
}

async function parkCurrentSelection() {
  if (!mayChangeSheet()) return;
  const isTestMode = window.TintenkateEditor2?.isEnabled();
  const passage = selectedPassage();
  if (!passage?.text) {
    const hint = isTestMode
      ? 'Markiere zuerst eine Textstelle im Manuskript.'
      : 'Markiere zuerst den Text im Manuskript, den du parken möchtest.';
    if (!passage || !isTestMode) void window.customAlert?.('Kofferraum', hint, '🧳', 'TEXT PARKEN');
    return;
  }
  const list = parkedTexts.of();
  const item = newItem(passage.text, list.read(), passage.verses);
  // The book may lose the text only when the drawer's list would survive a crash.
  const isSafe = list.change(items => [item, ...items]) && (await keysAreSafe());
  // Whoever has typed over the passage meanwhile still finds it in the drawer.
  const isCurrent = mayChangeSheet() && passage.isCurrent();
  if (!isSafe || (isCurrent && !cut(passage, list, item))) {
    list.change(without(item.id));
    if (!isSafe) void nativeAlert(notParked());
    return;
  }
  if (isCurrent) void syncAfterKofferraum();
  byId('floatingCommentBubble')?.setAttribute('hidden', '');
  showAllItems();
}

/** An earlier search must not hide what was just parked. */
function showAllItems() {
  byId<HTMLInputElement>('kofferraumSearchInput')!.value = '';
  if (drawer.isOpen) renderParkedItems();
  else drawer.open();
}

function cut(passage: Passage, list: List, item: ParkedText): boolean {
  try {
    // After an undo it stays parked as well: whoever strikes it out of the book then relies on the drawer.
    return passage.cut(item.id, isInBook => void (isInBook || follow(list, item, false)));
  } catch (error) {
    console.error('Kofferraum: Auswahl konnte nicht ausgeschnitten werden', error);
    return false;
  }
}

async function putBack(id: string) {
  const list = parkedTexts.of();
  const item = list.read().find(each => each.id === id);
  if (!item || returning.has(id) || !mayChangeSheet()) return;
  window.showTintenkateWritingView?.({ focus: false });
  if (!insertParkedTextAtCaret(item, isInBook => void follow(list, item, isInBook))) return;
  if (await follow(list, item, true)) drawer.close();
}

/** Moves an item after its text, which has come into the book or gone from it. True once it has left the drawer for the book. */
async function follow(list: List, item: ParkedText, isInBook: boolean): Promise<boolean> {
  const { id } = item;
  if (!isInBook) {
    returning.delete(id);
    if (!list.read().some(each => each.id === id)) saveParkedItems(items => [item, ...items], list);
    return false;
  }
  const turn = Symbol(id);
  returning.set(id, turn);
  const isSaved = await syncAfterKofferraum();
  if (returning.get(id) !== turn) return false;
  returning.delete(id);
  return isSaved && saveParkedItems(without(id), list);
}

function addByHand() {
  const field = byId<HTMLTextAreaElement>('kofferraumManualInput')!;
  const text = field.value.trim();
  if (!text) return askToFill(field, 'Bitte gib den Text ein, den du parken möchtest.');
  if (!saveParkedItems(items => [newItem(text, items), ...items])) return;
  field.value = '';
  showAllItems();
}

async function emptyDrawer() {
  const list = parkedTexts.of();
  const question = 'Möchtest du wirklich alle geparkten Szenen unwiderruflich löschen?';
  const isSure = await window.customConfirm?.('Kofferraum leeren', question, 'Alles löschen', 'Abbrechen', true, 'KOFFERRAUM');
  if (!isSure) return;
  deleted.forget();
  saveParkedItems(() => [], list);
}

function renderParkedItems() {
  const list = parkedTexts.of();
  const items = list.read();
  setText('kofferraumBadgeCount', String(items.length));
  setText(
    'kofferraumStatsSummary',
    `${counted(items.length, 'Szene', 'Szenen')} · ${inWords(items.reduce((sum, item) => sum + item.wordCount, 0))}`,
  );
  byId<HTMLButtonElement>('kofferraumClearAllBtn')!.disabled = !items.length;
  const container = byId('kofferraumListContainer')!;
  if (!drawer.isOpen) return fill(container);
  const query = byId<HTMLInputElement>('kofferraumSearchInput')!.value.trim();
  const matches = ({ text }: ParkedText) => holdsSearched(text, query);
  fill(container, ...deleted.rows(list, item => card(list, item), matches), !items.some(matches) && emptyHint(query));
}

function emptyHint(query: string) {
  const hint = el('small', {}, 'Markiere Text im Manuskript und klicke auf ', el('b', {}, '🧳 Szene parken'), '.');
  return el(
    'div',
    { class: 'tk-empty' },
    el('span', { 'aria-hidden': 'true' }, query ? '🔍' : '🧳'),
    el('b', {}, query ? 'Keine Treffer für diese Suche.' : 'Noch keine Szenen geparkt.'),
    !query && hint,
  );
}

function card(list: List, item: ParkedText) {
  const { id, text, wordCount, dateStr } = item;
  const small = { type: 'button', class: 'tk-small' };
  const copy = el('button', small, '📋 Kopieren');
  copy.addEventListener('click', () =>
    navigator.clipboard?.writeText(text).then(
      () => markDone(copy, '✓ Kopiert!'),
      () => {},
    ),
  );
  const remove = () => deleted.delete(list, item);
  return el(
    'article',
    { class: 'tk-card', 'data-park-id': id },
    el('div', { class: 'tk-meta' }, el('b', {}, `🕓 ${dateStr}`), el('span', {}, `📝 ${inWords(wordCount)}`)),
    el('p', { class: 'tk-quote', tabindex: 0 }, text),
    el(
      'div',
      { class: 'tk-row-actions' },
      el('button', { ...small, onclick: () => putBack(id) }, '↩ An Cursor'),
      copy,
      el('button', { type: 'button', class: 'tk-small tk-icon', title: 'Löschen', 'aria-label': 'Löschen', onclick: remove }, '🗑'),
    ),
  );
}
