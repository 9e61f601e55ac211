import { activeWorkId } from '../../lib/store/key-value';
import { byId, type Child, el } from '../../lib/ui/dom';

// The parts that the desk's reports are made of.

/** A small button in a report. */
export function findingAction(label: Child, onclick: (event: MouseEvent) => unknown, more: Record<string, string | number> = {}) {
  return el('button', { type: 'button', ...more, class: `tk-quiet tk-small ${more.class ?? ''}`.trim(), onclick }, label);
}

/** The row of such buttons at the foot of a finding. */
export const findingActions = (...buttons: Child[]) => el('div', { class: 'finding-actions' }, ...buttons);

/** The green box for a check that found nothing. */
export const findingClear = (headline: string, text: string) =>
  el('div', { class: 'finding-clear' }, el('b', {}, headline), el('span', {}, text));

const reportWorks = new Map<string, { workId: string; line: HTMLElement }>();

function nameWorks() {
  for (const { workId, line } of reportWorks.values()) {
    const work = window.loadAllWorks?.().find(({ id }) => String(id) === workId);
    line.textContent = work ? `Diese Auswertung gehört zu „${work.title}“.` : 'Diese Auswertung gehört zu einem anderen Werk.';
    line.hidden = workId === activeWorkId();
  }
}

/** A report waits for the author's return to its work. Until then a line below its button says whose it is. */
export function bindReport(buttonId: string, workId: string) {
  if (!reportWorks.size) addEventListener('tintenkate:work-changed', nameWorks);
  const line = reportWorks.get(buttonId)?.line ?? el('strong', {});
  byId(buttonId)?.after(line);
  reportWorks.set(buttonId, { workId, line });
  nameWorks();
}
