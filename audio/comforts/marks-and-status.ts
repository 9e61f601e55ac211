import { type EditorFacade, liveEditor } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { publish } from '../../lib/publish';
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, el, setText } from '../../lib/ui/dom';
import { setStatusPill } from '../../shell/published';
import { caretStatus } from './caret-status';

const STATUS = 'tk2-writing-status';
const PILL = 'tk2-paragraph-marks-pill';

let marksVisible = false;

/** Kept under the editor, so that a book that was closed is not held in memory. */
const statusOf = new WeakMap<EditorFacade, ReturnType<typeof caretStatus>>();

/** In chapter mode the sheet may begin in the middle of a long chapter. */
function continuedChapter(): string | undefined {
  const mode = window.TintenkateChapterMode;
  return mode?.isActive() ? mode.chapters().find(({ key, virtualPart }) => virtualPart && key === mode.activeKey())?.title : undefined;
}

function writeStatus() {
  const editor = liveEditor();
  if (!editor) return;
  if (!statusOf.has(editor)) statusOf.set(editor, caretStatus(continuedChapter()));
  setText(STATUS, statusOf.get(editor)!(editor.state, byId('docWords')?.textContent ?? ''));
}

const refreshStatus = oncePerFrame(writeStatus);
/** Waits for a pause: in one frame with a letter, the browser would repaint everything between the two. */
const afterMove = new Debounce(writeStatus);
const PAUSE = 250;

/** A short book's word count follows typing closely; a long one waits for the pipeline's own run. */
const afterInput = new Debounce(() => {
  if (!document.body.classList.contains('continuous-writing-mode')) return;
  if (!window.isLongManuscript?.()) window.stats?.();
  refreshStatus();
});

function showMarks(visible: boolean) {
  marksVisible = visible;
  document.body.classList.toggle('tk2-show-paragraph-marks', visible);
  setStatusPill(PILL, visible);
  refreshStatus();
}

/** Paragraph marks, and the line at the window's foot that says where the caret stands. */
export function installMarksAndStatus() {
  publish({
    TintenkateWritingComfort: {
      get marksVisible() {
        return marksVisible;
      },
      toggleMarks: () => showMarks(!marksVisible),
      refreshStatus,
    },
  });
  byId('tk2-menu-paragraph-marks')!.addEventListener('click', () => {
    showMarks(!marksVisible);
    writeText(studioKeys.paragraphMarks.name, String(marksVisible));
  });
  const status = el('div', { id: STATUS, role: 'status', 'aria-live': 'off' }, 'Kapitel: – · Wörter: – · Absatz: – · Position: –');
  document.body.append(el('div', { class: 'writing-status-room' }, status));

  document.addEventListener('selectionchange', () => afterMove.start(PAUSE));
  addEventListener('tintenkate:work-changed', refreshStatus);
  byId('pagesStack')?.addEventListener('keyup', () => afterMove.start(PAUSE));
  byId('pagesStack')?.addEventListener('input', () => {
    afterMove.start(PAUSE);
    afterInput.start(650);
  });
  showMarks(textOr(studioKeys.paragraphMarks.name, '') === 'true');
}
