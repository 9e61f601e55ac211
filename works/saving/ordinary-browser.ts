import type { SaveQueue } from './queue';

/** Has an ordinary browser keep the books as well as it can. The desktop window sees to that itself. */
export function keepInBrowser(saves: SaveQueue) {
  if (window.tintenkateLifecycle) return;
  // That somebody listens matters as much: without it the browser ends a busy page at once, and nobody gets to keep the last words.
  addEventListener('beforeunload', event => {
    if (!saves.isAtRisk()) return;
    event.preventDefault();
    // For the author who stays.
    void window.saveLocal?.();
  });
  let isAsked = false;
  saves.onConfirmed(() => {
    if (isAsked) return;
    isAsked = true;
    // Else it may throw the books away when the disk gets full.
    void navigator.storage?.persist?.().catch(() => {});
  });
}
