import { liveEditor } from '../../core/editor/published';
import { focusHome } from '../../lib/ui/focus';
import { writesText } from '../../lib/ui/keys';

const bars = '.topbar,.ribbon,.document-strip,.side-nav,.kt-sidebar-tab,.kt-panel-tools';

/** What the mouse has pressed last. Such a button may have the focus, but takes no letters. */
let pressed: Element | null = null;

/** Whoever presses a control with the mouse goes on writing where the caret is. */
export function installWritingFocus() {
  document.addEventListener('mousedown', event => {
    const target = event.target as Element;
    pressed = target.closest('button,summary');
    const isWriting = !!document.activeElement?.closest('.page-editor');
    if (isWriting && target.closest(bars) && !target.closest('select,input,textarea')) event.preventDefault();
  });
  document.addEventListener('keydown', takeLetterHome, true);
}

const toolOverSheet = '.mobile-tools-open';

/** A letter that nothing else takes goes to the text, if that is in sight. It replaces nothing that is selected there. */
function takeLetterHome(event: KeyboardEvent) {
  if (!writesText(event) || /\s/.test(event.key) || event.defaultPrevented) return;
  const focused = document.activeElement;
  if (focused !== document.body && focused !== pressed) return;
  const view = liveEditor()?.view;
  if (!view?.editable || !view.state.selection.empty) return;
  if (view.dom.checkVisibility({ visibilityProperty: true }) && !document.querySelector(toolOverSheet)) focusHome();
}
