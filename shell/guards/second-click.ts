/** Where each of several quick clicks is meant: the next hit, the next page, one step more, undo, another sign in the text. */
const steppers = [
  '#undoBtn,#redoBtn,#coverUndoBtn,#coverRedoBtn',
  '#btnFindPrev,#btnFindNext,#btnReplaceManuscript,.fw-chip,.fw-nav .tk-icon',
  '#tk2PreviewNavigation button,#beStandalonePrev,#beStandaloneNext,.wr-banner [data-jump]',
  '[data-act=smaller],[data-act=bigger],#zenZoomOutBtn,#zenZoomInBtn,#tkImageSmaller,#tkImageLarger',
  '[data-cmd=outdent],[data-cmd=indent],[data-symbol]',
  '#coverDuplicateElementBtn,#coverLayerBackBtn,#coverLayerFrontBtn,.kt-stepper button',
  '.library-status-badge',
].join();

/** Whether the last first click was on a button that acts once. */
let actsOnce = false;

/**
 * Many authors double-click on everything. On a button the second click does nothing, whether it finds the same button, what the first
 * one has opened, or the text.
 */
export function installSecondClickGuard() {
  for (const type of ['mousedown', 'click'] as const) addEventListener(type, onPress, true);
}

function onPress(event: MouseEvent) {
  if (event.detail === 2 && actsOnce) {
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (event.type === 'mousedown') {
    const button = (event.target as Element).closest('button,summary,[role=button]');
    actsOnce = event.detail < 2 && !!button && !button.matches(steppers);
  }
}
