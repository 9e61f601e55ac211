import { byId } from '../../lib/ui/dom';
import { wireForm } from './form';

/** Prompts, progress and preview are loaded with the first request. */
const actions = {
  generateChapterBtn: async () => (await import('./actions')).generateChapter(),
  continueNextChapterBtn: async () => (await import('./actions')).continueNextChapter(),
  cliffhangerBtn: async () => (await import('./actions')).generateCliffhanger(),
};

let isInstalled = false;

export function installChapterGenerator() {
  if (isInstalled || !byId('novelTabPanelGenerator')) return;
  isInstalled = true;
  wireForm();
  for (const [id, action] of Object.entries(actions)) byId(id)?.addEventListener('click', action);
}
