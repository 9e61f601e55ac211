import { activeWorkId } from '../lib/store/key-value';
import { byId, show } from '../lib/ui/dom';
import { findWork, loadAllWorks, publishLibrary } from './library/library';
import { watchOpenWork } from './library/open-entry';
import { publishSwitch } from './opening/open-work';
import { initFirstWorkIfEmpty, mayRenew, renewWelcomeWork } from './opening/welcome-work';
import { openCreateWorkModal } from './panel/actions';
import { installLibraryPanel } from './panel/panel';
import { beginBook } from './position/position';

/** Decides what the author sees first. The only load of the start. */
async function openFirst() {
  await window.TintenkateRepairReady;
  const works = loadAllWorks();
  if (!works.length) return initFirstWorkIfEmpty().then(beginBook);
  const active = findWork(activeWorkId());
  if (active && (await mayRenew(active)) && (await renewWelcomeWork())) return beginBook();
  await window.openWorkById?.((active ?? works[0]!).id, true);
}

let started = false;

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
  if (started) return;
  started = true;
  await openFirst();
  window.renderWorksList?.();
}
