const bars = '.topbar,.ribbon,.document-strip,.side-nav,.kt-sidebar-tab,.kt-panel-tools';

/** Whoever presses a control of the frame with the mouse goes on writing where the caret is. */
export function installWritingFocus() {
  document.addEventListener('mousedown', event => {
    const target = event.target as Element;
    const isWriting = !!document.activeElement?.closest('.page-editor');
    if (isWriting && target.closest(bars) && !target.closest('select,input,textarea')) event.preventDefault();
  });
}
