import { keepUndoSteps, resumeUndoSteps } from '../core/editor/published';
import { byId } from '../lib/ui/dom';
import { session } from './session';

/** The work and the section that the latest sheet was built for. */
let place = '';

/**
 * Puts text into the writing sheet: for a load, and for chapter mode when it changes what is mounted. The only way there, so
 * that the session always knows what the sheet holds. `commit` runs in the same turn, after the editor stands and before anybody
 * is told, for state that must change together with the sheet. False when no editor came about: the sheet then shows a notice,
 * `commit` has not run and nothing can be captured. `left` is what the book has where the sheet's section was.
 */
export function mountSheet(html: string, workId: string, commit?: () => void, left?: string | null): boolean {
  let live = false;
  keepUndoSteps(place, left);
  try {
    const host = window.EditorBridge?.mountContinuousEditor(byId('pagesStack'), html || '<p><br></p>', {
      onChange: () => window.updateUndoRedoButtons?.(),
    });
    live = !!host && !!window.EditorBridge?.getEditor();
    if (live) {
      commit?.();
      place = `${workId} ${window.TintenkateChapterMode?.activeKey() ?? ''}`;
      resumeUndoSteps(place, html);
    }
  } catch (error) {
    console.error('[Tintenkate] Das Schreibblatt konnte nicht aufgebaut werden:', error);
    // An editor that stands all the same would take text that nobody saves.
    window.EditorBridge?.destroy();
    live = false;
  }
  session.mounted(workId, live);
  if (live && !window.TintenkateChapterMode?.isActive()) {
    void window.ManuscriptCore?.readAhead(() => window.EditorBridge?.getEditor()?.getBlocks() ?? []);
  }
  return live;
}
