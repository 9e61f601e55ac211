import { sheetAround } from '../../frame/published';
import { Debounce } from '../../lib/async/clock';
import { byId, interfaceZoom } from '../../lib/ui/dom';
import { focusHome } from '../../lib/ui/focus';

/** Where the selection lies in the window, when it is text of the sheet that can be seen. */
function selectionBox(): DOMRect | null {
  const selection = getSelection();
  if (!selection?.rangeCount || selection.isCollapsed) return null;
  // A chosen picture or break is nothing to comment on or to park.
  if ('node' in (window.EditorBridge?.getEditor()?.state.selection ?? {})) return null;
  // The sheet keeps its place behind the cover studio.
  if (!sheetAround(selection.anchorNode)?.checkVisibility({ visibilityProperty: true })) return null;
  const box = selection.getRangeAt(0).getBoundingClientRect();
  return box.width ? box : null;
}

/** Lets the bubble come up over every selection in the sheet. */
export function installBubble(onComment: () => void) {
  const bubble = byId('floatingCommentBubble')!;
  const hide = () => {
    if (!bubble.hidden) bubble.hidden = true;
  };
  const look = new Debounce(() => {
    const box = selectionBox();
    if (!box) return hide();
    bubble.hidden = false;
    // Without room between the bars and the selection it stands below that one, or right below the bars when the selection fills the window.
    const bars = document.querySelector('.document-strip')?.getBoundingClientRect().bottom ?? 0;
    const { width, height } = bubble.getBoundingClientRect();
    const highest = bars + height + 10;
    const below = box.bottom + height + 12;
    const top = box.top >= highest || box.bottom <= bars ? box.top : below < innerHeight ? below : highest;
    // Beside the sheet it would cover the tool panel or slip under a drawer.
    const sheet = byId('pagesStack')!.getBoundingClientRect();
    const middle = Math.max(sheet.left + width / 2, Math.min(box.left + box.width / 2, sheet.right - width / 2));
    const zoom = interfaceZoom();
    bubble.style.left = `${(middle + scrollX) / zoom}px`;
    bubble.style.top = `${(top + scrollY) / zoom}px`;
  });
  document.addEventListener('selectionchange', () => look.start(80));
  // The sheet may move aside for a drawer, or give way to another view, without the selection changing.
  const follow = () => {
    if (!bubble.hidden) look.start(80);
  };
  new ResizeObserver(follow).observe(byId('pagesStack')!);
  window.addEventListener('resize', follow);
  window.addEventListener('tintenkate:work-changed', hide);
  // Dragged words may be meant for the line that it covers.
  document.addEventListener('dragstart', hide);

  // For the keyboard it follows the text, wherever it stands in the page.
  const first = byId('btnFloatingAddComment')!;
  document.addEventListener('keydown', event => {
    const isNext = event.key === 'Tab' && !event.shiftKey && !event.defaultPrevented;
    if (!isNext || bubble.hidden || !document.activeElement?.matches('.page-editor')) return;
    event.preventDefault();
    first.focus();
  });
  bubble.addEventListener('keydown', event => {
    const isBack = event.key === 'Escape' || (event.key === 'Tab' && event.shiftKey && event.target === first);
    if (!isBack) return;
    event.preventDefault();
    focusHome();
  });

  bubble.addEventListener('mousedown', event => event.preventDefault());
  first.addEventListener('click', () => {
    look.cancel();
    hide();
    onComment();
  });
}
