import { byId, onEnter } from '../../lib/ui/dom';
import { wireHelp } from '../../lib/ui/modal';
import { openWorkCoverPicker, removeWorkCover } from '../covers/choose';
import { deleteWork, handleConfirmCreateWork, openCreateWorkModal, renameWork, saveFromMenu } from './actions';
import { closeActionsMenu, refocusMenuOf, watchActionsMenus } from './menu';

let opening: string | null = null;

/** A double click on a button asks three times; only the first one counts while the book is being opened. */
async function openWork(id: string) {
  if (opening === id) return;
  opening = id;
  try {
    await window.openWorkById?.(id);
  } finally {
    if (opening === id) opening = null;
  }
}

const cards = '.library-work-card,.work-library-hero';

/** What a click on an element means; the first entry that fits acts. An action of a book is told which, and is for nobody outside one. */
const clicks: [selector: string, act: (element: HTMLElement) => unknown][] = [
  ['#createNewWorkBtn,.projectname', openCreateWorkModal],
  ['#confirmNewWorkBtn', handleConfirmCreateWork],
  ['#importWorkBtn', () => byId('workFileInput')?.click()],
  ['[data-action=cover]', ofBook(openWorkCoverPicker, closeActionsMenu)],
  ['[data-action=cover-remove]', ofBook(removeWorkCover, closeActionsMenu)],
  ['[data-action=open]', ofBook(openWork)],
  ['[data-action=rename]', ofBook(thenBackToMenu(renameWork), closeActionsMenu)],
  ['[data-action=save]', ofBook(saveFromMenu)],
  ['[data-action=delete]', ofBook(thenBackToMenu(deleteWork), closeActionsMenu)],
];

function thenBackToMenu(ask: (id: string) => Promise<unknown>) {
  return (id: string) => ask(id).finally(() => refocusMenuOf(id));
}

function ofBook(act: (id: string, element: HTMLElement) => unknown, first?: () => void) {
  return (element: HTMLElement) => {
    const id = element.closest<HTMLElement>(cards)?.dataset.workId;
    if (id === undefined) return;
    first?.();
    return act(id, element);
  };
}

function onClick(event: MouseEvent) {
  if (!(event.target instanceof Element)) return;
  for (const [selector, act] of clicks) {
    const element = event.target.closest<HTMLElement>(selector);
    if (!element) continue;
    event.preventDefault();
    act(element);
    return;
  }
}

function onDoubleClick({ target }: MouseEvent) {
  const id = target instanceof Element && target.closest<HTMLElement>(cards)?.dataset.workId;
  if (id) void openWork(id);
}

function onFileChosen({ target }: Event) {
  if (!(target instanceof HTMLInputElement) || target.id !== 'workFileInput') return;
  const file = target.files?.[0];
  // Emptied, so that the same file can be chosen again.
  target.value = '';
  if (file) void window.handleUniversalImport?.(file);
}

export function listenToLibrary() {
  document.addEventListener('click', onClick);
  document.addEventListener('dblclick', onDoubleClick);
  document.addEventListener('change', onFileChosen);
  onEnter(byId('newWorkTitleInput'), handleConfirmCreateWork);
  watchActionsMenus(byId('worksListContainer')!);
  wireHelp('openWorksHelpBtn', 'worksHelpModal');
}
