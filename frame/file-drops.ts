import { byId, hide, show } from '../lib/ui/dom';

/** Places that take files themselves. */
const zones = '#rechercheDrawer,#backupRestoreDropzone,#coverImageDrop';
const inZone = (event: DragEvent) => event.target instanceof Element && !!event.target.closest(zones);
const carriesFiles = (event: DragEvent) => !!event.dataTransfer?.types.includes('Files');
const overlay = () => byId('dropzoneOverlay');

/** A document dropped anywhere on the window is opened as a new work. Dragged text and cards are none of its business. */
export function installFileDrops() {
  document.addEventListener('dragover', onDragOver, true);
  document.addEventListener('dragleave', onDragLeave, true);
  document.addEventListener('drop', onDrop, true);
}

function onDragOver(event: DragEvent) {
  if (!carriesFiles(event)) return;
  if (inZone(event)) return hide(overlay());
  event.preventDefault();
  event.stopPropagation();
  event.dataTransfer!.dropEffect = 'copy';
  show(overlay(), 'grid');
}

function onDragLeave({ clientX, clientY }: DragEvent) {
  if (clientX <= 0 || clientY <= 0 || clientX >= innerWidth || clientY >= innerHeight) hide(overlay());
}

function onDrop(event: DragEvent) {
  if (inZone(event) || !carriesFiles(event)) return;
  event.preventDefault();
  event.stopPropagation();
  hide(overlay());
  const file = event.dataTransfer!.files[0];
  if (file) window.handleUniversalImport?.(file);
}
