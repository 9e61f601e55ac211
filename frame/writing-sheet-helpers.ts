import { yieldToBrowser } from '../lib/async/pause';
import { publish } from '../lib/publish';
import { buildContinuousEditorChunked, pageTemplate, renumberPages } from './plain-sheet/build';
import { getCaretOffset, restoreCaretOffset, setCaretEnd } from './sheet/caret';
import { currentEd, editors, papers, setActive } from './sheet/elements';

/** Publishes what other rooms need to find their way on the sheet, and to build one without the editor. */
export function installWritingSheetHelpers() {
  const nothing = () => {};
  publish({
    editors,
    papers,
    setActive,
    currentEd,
    setCaretEnd,
    getCaretOffset,
    restoreCaretOffset,
    pageTemplate,
    renumberPages,
    buildContinuousEditorChunked,
    HUGE_MANUSCRIPT_CHAR_THRESHOLD: 250_000,
    yieldToBrowser,
    // From the time of separate page editors. The sheet no longer breaks or freezes pages, but callers remain.
    reflowAll: nothing,
    freezeDistantPages: nothing,
    scheduleFreezeDistantPages: nothing,
    ensureContinuousSegmentStyles: nothing,
    reflowImportedDocumentInBatches: async () => {},
  });
}
