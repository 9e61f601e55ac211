import { byId } from '../../lib/ui/dom';
import { wireForm } from './form';

/** Prompts, progress and preview are loaded with the first request. */
const actions = {
  generateChapterBtn: async () => (await import('./actions')).generateChapter(),
  continueNextChapterBtn: async () => (await import('./actions')).continueNextChapter(),
  cliffhangerBtn: async () => (await import('./actions')).generateCliffhanger(),
};

export function installChapterGenerator() {
  wireForm();
  for (const [id, action] of Object.entries(actions)) byId(id)?.addEventListener('click', action);
}
