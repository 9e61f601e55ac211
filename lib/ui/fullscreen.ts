/** Fills the screen with the page, or gives it back. Rejects when the browser refuses. */
export function toggleFullscreen(): Promise<void> {
  return document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen();
}
