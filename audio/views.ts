import { liveEditor, sheetIsBack } from '../core/editor/published';
import { publish } from '../lib/publish';
import { writeText } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { byId, hide, isShown, setText, show } from '../lib/ui/dom';
import { toggleFullscreen } from '../lib/ui/fullscreen';
import { isAnythingOpen } from '../lib/ui/layers';
import { shortcutOf } from '../lib/ui/shortcuts';

const has = (mark: string) => document.body.classList.contains(mark);

/** The element that the author writes in. */
export function writingEditor(): HTMLElement | null {
  return liveEditor()?.view.dom ?? document.querySelector<HTMLElement>('#pagesStack .page-editor:not(:has(.page-editor))');
}

/** Gives the sheet the keyboard. Focused by itself, its element would put the caret at the book's start. */
export function focusSheet() {
  const live = liveEditor();
  if (live) live.view.focus();
  else writingEditor()?.focus({ preventScroll: true });
}

/** Switches between the writing sheet and the printed pages. The window always opens with the sheet. */
export function installViews() {
  publish({ showTintenkateWritingView: showWritingView, updateViewMenuPills });
  byId('backToWritingBtn')?.addEventListener('click', () => showWritingView());
  document.addEventListener('keydown', onKey);
  document.body.classList.add('continuous-writing-mode');
  updateViewMenuPills('writing');
}

export function showWritingView({ focus = true, end = false }: { focus?: boolean; end?: boolean } = {}) {
  if (has('system-view') || has('cover-view') || has('works-view')) {
    document.body.classList.remove('system-view', 'cover-view', 'works-view');
    hide(byId('systemPanel'));
    hide(byId('coverStudioPanel'));
    const panel = document.querySelector<HTMLElement>('.right-panel');
    panel?.removeAttribute('data-system-hidden');
    panel?.removeAttribute('data-cover-hidden');
    if (panel) panel.style.display = '';
  }
  // A build of pages that is still running ends here: in a hidden view it could measure nothing.
  window.__tkPreviewBuildTokenV1 = (window.__tkPreviewBuildTokenV1 ?? 0) + 1;
  document.body.classList.add('continuous-writing-mode');
  document.body.classList.remove('page-preview-mode');
  show(byId('pagesStack'));
  hide(byId('pagePreviewView'));
  updateViewMenuPills('writing');
  writeText(studioKeys.view.name, 'writing');
  sheetIsBack();
  if (!focus) return;
  focusSheet();
  const editor = writingEditor();
  if (editor && end) window.setCaretEnd?.(editor);
}

function updateViewMenuPills(view: 'writing' | 'pages') {
  const pill = (id: string, active: boolean, otherwise: string) => {
    setText(id, active ? 'Aktiv' : otherwise);
    byId(id)?.classList.toggle('active', active);
  };
  pill('writingViewStatusPill', view === 'writing', '');
  pill('pageViewStatusPill', view === 'pages', 'Vorschau');
}

function onKey(event: KeyboardEvent) {
  if (event.key === 'F11') {
    event.preventDefault();
    event.stopPropagation();
    toggleFullscreen().catch(error => console.warn('[Tintenkate] Browser-Vollbild konnte nicht umgeschaltet werden:', error));
  } else if (event.key === 'Escape') {
    if (!event.defaultPrevented && leaveOneThing()) event.preventDefault();
  } else if (shortcutOf(event) === 'change view' && !isTypingElsewhere(event.target)) {
    event.preventDefault();
    window.closeAllMenus?.();
    // Nothing changes behind the back of a dialog.
    if (isAnythingOpen()) return;
    if (has('page-preview-mode')) showWritingView();
    else openPages();
  }
}

/** Closes an open menu, else zen mode, else the page view, unless the key belongs to a dialog. */
function leaveOneThing(): boolean {
  if (document.querySelector('.menu-dropdown-panel.show-menu:not([hidden])')) {
    window.closeAllMenus?.();
    return true;
  }
  if (isAnythingOpen()) return false;
  if (isShown(byId('zen'))) {
    window.tintenkateCloseZenMode?.();
    return true;
  }
  if (!has('page-preview-mode')) return false;
  showWritingView();
  return true;
}

function isTypingElsewhere(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement) || target.closest('.page-editor')) return false;
  return target.isContentEditable || target.matches('input,textarea,select');
}

async function openPages() {
  try {
    await window.showTintenkatePagePreview?.();
  } catch (error) {
    // Saving has already told the author why it failed; the sheet stays open.
    console.warn('[Ansicht] Seitenansicht nicht geöffnet:', error);
  }
}
