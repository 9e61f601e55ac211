import type { EditorFacade } from '../published';

let live: EditorFacade | null = null;

/** The mounted editor. One whose element has left the page is closed here and never handed out. */
export function liveSheet(): EditorFacade | null {
  if (live && !live.view.dom.isConnected) closeSheet();
  return live;
}

export function openSheet(editor: EditorFacade) {
  live = editor;
}

export function closeSheet() {
  live?.destroy();
  live = null;
}
