import { RequestGuard } from '../lib/async/request-guard';
import { publish } from '../lib/publish';
import { textOr, writeText } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { byId, setText } from '../lib/ui/dom';
import { wireHelp } from '../lib/ui/modal';
import { tabs } from '../lib/ui/tabs';

const probes = new RequestGuard();

/** Names the model. Its label begins with the provider, so "OLLAMA:" stands there for local routes only. */
async function updateNovelBadge() {
  const choice = window.aiChoiceFor?.('novel');
  const badge = byId('novelActiveModelLabel');
  if (!choice || !badge) return;
  badge.textContent = choice.label;
  badge.dataset.place = choice.place;
  const isCurrent = probes.begin();
  setText('novelReadiness', '');
  if (byId('novelStudioPanel')?.hidden) return;
  const readiness = await window.aiReadiness?.(choice.route);
  if (!readiness || !isCurrent()) return;
  setText('novelReadiness', readiness.isReady ? '✓ KI bereit' : readiness.reason);
  byId('novelReadiness')?.classList.toggle('is-bad', !readiness.isReady);
}

/** The frame around chapter generator and chapter status: model, tabs and help. */
export function installNovelPanel() {
  const panel = byId('novelStudioPanel')!;
  const choice = tabs(panel.querySelector<HTMLElement>('.tk-tabs')!, {
    attribute: 'data-noveltab',
    panel: tab => panel.querySelector(`[data-noveltab-panel="${tab}"]`),
    onChoose(tab) {
      writeText(studioKeys.novelTab.name, tab);
      if (tab === 'status') window.scanChapters?.();
    },
  });
  const setNovelTab = (tab?: string) => choice.choose(tab === 'status' ? tab : 'generator');
  publish({ setNovelTab, updateNovelBadge });
  if (textOr(studioKeys.novelTab.name, '') === 'status') setNovelTab('status');
  void updateNovelBadge();
  addEventListener('tintenkate:ai-changed', updateNovelBadge);
  wireHelp('openNovelHelpBtn', 'novelHelpModal');
}
