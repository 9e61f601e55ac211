/** Entering and leaving the System view. What it shows is loaded when it opens for the first time. */

import { whenIdle } from '../../lib/async/pause';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, hide, show } from '../../lib/ui/dom';
import { Drawer } from '../../lib/ui/drawer';
import { focusHome } from '../../lib/ui/focus';
import { installedLocalModels } from '../routing/local';
import { announceChange, log, updateCoachBadge } from '../routing/news';
import { hasRelay } from '../routing/relay';
import { setting } from '../routing/routes';

const rightPanel = () => document.querySelector<HTMLElement>('.right-panel');
const sideViews = [
  'worksSidePanel',
  'novelStudioPanel',
  'coachPanelCard',
  'codexSidePanel',
  'dramaSidePanel',
  'lektorSidePanel',
  'audioSidePanel',
];

const isOpen = () => document.body.classList.contains('system-view');

async function showSystem() {
  Drawer.closeOpen();
  document.body.classList.add('system-view');
  show(byId('systemPanel'));
  for (const id of sideViews) hide(byId(id));
  rightPanel()?.setAttribute('data-system-hidden', '1');
  rightPanel()?.style.setProperty('display', 'none');
  for (const button of document.querySelectorAll('.side-nav button')) button.classList.toggle('active', button.id === 'systemNavBtn');
  scrollTo({ top: 0, behavior: 'instant' });
  (await import('./centre')).refreshAll();
}

function showManuscript() {
  document.body.classList.remove('system-view');
  hide(byId('systemPanel'));
  rightPanel()?.removeAttribute('data-system-hidden');
  rightPanel()?.style.removeProperty('display');
  window.setRightSidebarView?.('coach');
  updateCoachBadge();
  focusHome();
}

/** Nobody has asked for anything yet, so a failure goes only to the log. */
async function startServerUnasked() {
  const answer = await window.desktopOllama?.start();
  if (!answer) return;
  if (answer.ok) log(answer.alreadyRunning ? 'Ollama läuft bereits.' : '✓ Ollama-Server gestartet.');
  else log(`❌ Start fehlgeschlagen: ${answer.error}`);
  announceChange();
  if (isOpen()) (await import('./centre')).refreshAll();
}

/** A model that was installed already serves the tasks that no relay can, before anybody asks. */
async function adoptModelUnasked() {
  if (!window.tintenkateGemini || (await hasRelay())) return;
  const installed = await installedLocalModels(2500).catch(() => []);
  if (installed.length) await (await import('./assignments')).adoptLocalModel(installed);
}

async function prepareUnasked() {
  if (setting(studioKeys.autoStartOllama) === 'true') await startServerUnasked();
  await adoptModelUnasked();
}

export function installAiCentre() {
  byId('systemNavBtn')?.addEventListener('click', showSystem);
  byId('systemBackBtn')?.addEventListener('click', showManuscript);
  whenIdle(prepareUnasked, 2000);
}
