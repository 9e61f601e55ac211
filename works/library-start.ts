import { activeWorkId } from '../lib/store/key-value';
import { byId, show } from '../lib/ui/dom';
import { findWork, loadAllWorks, publishLibrary } from './library/library';
import { watchOpenWork } from './library/open-entry';
import { bookStands } from './opening/early-keys';
import { publishSwitch } from './opening/open-work';
import { initFirstWorkIfEmpty, mayRenew, renewWelcomeWork } from './opening/welcome-work';
import { openCreateWorkModal } from './panel/actions';
import { installLibraryPanel } from './panel/panel';
import { beginBook } from './position/position';

/** Decides what the author sees first. The only load of the start. */
async function openFirst() {
  await window.TintenkateRepairReady;
  if (await openWelcome()) {
    beginBook();
    bookStands();
  } else await window.openWorkById?.((findWork(activeWorkId()) ?? loadAllWorks()[0]!).id, true);
}

/** Opens the welcome work if it is the one to begin with. */
async function openWelcome(): Promise<boolean> {
  if (loadAllWorks().length) {
    const active = findWork(activeWorkId());
    return !!active && (await mayRenew(active)) && renewWelcomeWork();
  }
  await initFirstWorkIfEmpty();
  return true;
}

export async function installWorksLibrary() {
  publishLibrary();
  publishSwitch();
  watchOpenWork();
  installLibraryPanel();
  window.createNewWork = openCreateWorkModal;
  const panel = byId('worksSidePanel');
  panel?.closest<HTMLElement>('.right-panel')?.style.removeProperty('display');
  show(panel);
  window.renderWorksList?.();
  await openFirst();
  window.renderWorksList?.();
}
