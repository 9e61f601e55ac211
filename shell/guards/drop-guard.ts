import { byId, hide, isShown } from '../../lib/ui/dom';

/** Takes away the notice "Datei hier ablegen" when the drag that showed it has ended without telling anyone. */
export function installDropGuard() {
  const close = () => {
    const overlay = byId('dropzoneOverlay');
    if (isShown(overlay)) hide(overlay);
  };
  window.addEventListener('mousemove', event => event.buttons || close(), true);
  for (const type of ['keydown', 'mousedown', 'dragend']) window.addEventListener(type, close, true);
  // Text, cards and pictures that are dragged within the page are no files; their own targets go on hearing of them.
  window.addEventListener('dragover', event => event.dataTransfer?.types.includes('Files') || close(), true);
}
