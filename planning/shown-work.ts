import { activeWorkId } from '../lib/store/key-value';

// A switch makes the next work active some time before it is loaded and announced. Until then the panels still show the work
// before, and nothing that is done in them may be stored.

let shownId: string | null = null;
const shownListeners = new Set<() => void>();
const leftListeners = new Set<(workId: string) => void>();

/** The work whose plans are on the screen. */
export const shownWork = () => (shownId ??= activeWorkId());

/** Calls back whenever a work was loaded, also the same one again. */
export function onWorkShown(draw: () => void) {
  shownListeners.add(draw);
}

/** Calls back with its id when a work has given way to another, before that is drawn: its forms, drags and questions end here. */
export function onWorkLeft(end: (workId: string) => void) {
  leftListeners.add(end);
}

/** Whether what is on the screen belongs to the active work, so that a change of it may be stored. */
export function mayChangePlans(): boolean {
  if (shownWork() === activeWorkId()) return true;
  catchUp();
  return false;
}

/** Has the planning follow the active work, also when one becomes active unannounced. */
export function followActiveWork() {
  shownWork();
  addEventListener('tintenkate:work-changed', showActiveWork);
  window.TintenkateSession?.onChange(catchUp);
}

function catchUp() {
  if (!window.TintenkateSession?.lockedBy && shownWork() !== activeWorkId()) showActiveWork();
}

function showActiveWork() {
  const before = shownWork();
  shownId = activeWorkId();
  if (before !== shownId) for (const end of leftListeners) end(before);
  for (const draw of shownListeners) draw();
}
