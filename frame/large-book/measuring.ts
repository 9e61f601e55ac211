import type { EditorFacade } from '../../core/editor/published';
import { byId } from '../../lib/ui/dom';
import type { BlockRow, SheetGeometry } from '../published';
import { otherViews } from './rules';

/** The live editor, while it stands in the page stack. */
export function sheetEditor(): EditorFacade | null {
  const editor = window.EditorBridge?.getEditor();
  return editor && byId('pagesStack')?.contains(editor.view.dom) ? editor : null;
}

/** Whether the window shows the whole book as one sheet. */
export function showsWholeSheet(): boolean {
  const { classList } = document.body;
  return classList.contains('continuous-writing-mode') && !otherViews.some(name => classList.contains(name));
}

export const hasFocus = (editor: EditorFacade | null) => !!editor?.view.dom.contains(document.activeElement);

/** Where every top-level block lies now. It makes the browser lay out the book. */
export function measureSheet({ view, state }: EditorFacade): SheetGeometry {
  const { top: origin, width, height } = view.dom.getBoundingClientRect();
  const positions = Array.from(view.dom.children, block => {
    const { top, bottom } = block.getBoundingClientRect();
    return { top: top - origin, bottom: bottom - origin };
  });
  return { root: view.dom, doc: state.doc, width, height, positions };
}

/** Whether the sheet is still as wide and as high as it was measured. Another type, spacing or zoom changes one of the two. */
export function hasSize({ root, width, height }: SheetGeometry): boolean {
  const now = root.getBoundingClientRect();
  return Math.abs(now.width - width) <= 2 && Math.abs(now.height - height) <= 2;
}

/** The part of the window in which the sheet can be seen, relative to the sheet's top. */
export function viewportFor(root: HTMLElement): BlockRow {
  const { top } = root.getBoundingClientRect();
  return { top: -top, bottom: innerHeight - top };
}

/** A timer that later calls never push back, so that a stream of events can't keep its action away. */
export function steadyTimer(action: () => void): (delay: number) => void {
  let isPending = false;
  return delay => {
    if (isPending) return;
    isPending = true;
    setTimeout(() => {
      isPending = false;
      action();
    }, delay);
  };
}

/** Calls back when the sheet is built anew, and when the body's classes change. */
export function watchPage(onSheet: () => void, onClasses: () => void) {
  const stack = byId('pagesStack');
  if (stack) new MutationObserver(onSheet).observe(stack, { childList: true });
  new MutationObserver(onClasses).observe(document.body, { attributeFilter: ['class'] });
}
