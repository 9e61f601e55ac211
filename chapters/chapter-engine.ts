import { liveEditor } from '../core/editor/published';
import { publish } from '../lib/publish';
import { ChangeGuard } from './chapter-changes';
import { deletePlainChapter, describePlainChapter, duplicatePlainChapter, movePlainChapter, plainChapters } from './plain-chapters';
import type { ChapterInfo } from './published';

const guard = new ChangeGuard();
let isAskingForTitle = false;

export const isInChapterMode = () => !!window.TintenkateChapterMode?.isActive();

/** Calls back when a sheet with one section has taken the place of a whole book, or the other way round; also at a work switch. */
export function onChapterModeChange(listener: (isOn: boolean) => void) {
  let wasOn = isInChapterMode();
  const look = () => {
    if (window.TintenkateSession?.phase === 'live' && isInChapterMode() !== wasOn) listener((wasOn = !wasOn));
  };
  // The mode is settled only at the end of the turn that mounts the sheet.
  window.TintenkateSession?.onChange(() => queueMicrotask(look));
}

/** Publishes the list of chapters and what can be done with one. */
export function installChapterEngine() {
  publish({ extractChapters, moveChapter, duplicateChapter, deleteChapter, addNewChapter });
}

/** The chapters of the whole book, read from whatever holds its text at this moment. */
export function extractChapters(): ChapterInfo[] {
  const listed = (chapters: readonly { title: string; headingTag: string; wordCount: number }[]) =>
    chapters.map(({ title, headingTag, wordCount }) => ({
      title,
      headingTag: headingTag as ChapterInfo['headingTag'],
      htmlParts: [],
      pageIndex: 0,
      wordCount,
    }));
  if (isInChapterMode()) return listed(window.ManuscriptCore?.listChapters() ?? []);
  const editor = liveEditor();
  if (editor) return listed(window.EditorBridge!.getChaptersCompat(editor));
  const chapters = plainChapters().map(describePlainChapter);
  return chapters.length ? chapters : listed([{ title: 'Kapitel 1', headingTag: 'h2', wordCount: 0 }]);
}

export function moveChapter(index: number, direction: -1 | 1) {
  if (isInChapterMode()) return;
  const editor = liveEditor();
  finish(editor ? window.EditorBridge!.moveChapterByIndex(editor, index, direction) : movePlainChapter(index, direction));
}

export function duplicateChapter(index: number) {
  if (isInChapterMode() || isAskingForTitle || !guard.accept('duplicate', index)) return;
  const editor = liveEditor();
  finish(editor ? window.EditorBridge!.duplicateChapterByIndex(editor, index) : duplicatePlainChapter(index));
}

/** Asks first, by the chapter's title. Nothing is deleted when another chapter stands in its place by the time of the answer. */
export async function deleteChapter(index: number): Promise<void> {
  if (isInChapterMode()) return;
  const chapters = extractChapters();
  const chapter = chapters[index];
  if (!chapter) return;
  const before = liveEditor();
  const confirmed = await window.customConfirm?.(
    'Kapitel löschen',
    `Möchtest du „${chapter.title}“ inklusive Inhalt wirklich aus dem Manuskript löschen?`,
    '🗑️ Löschen',
    'Abbrechen',
    true,
    'GLIEDERUNG',
  );
  const editor = liveEditor();
  const isSame = editor === before && !isInChapterMode() && extractChapters()[index]?.title === chapter.title;
  if (!confirmed || !isSame) return;
  finish(editor ? window.EditorBridge!.deleteChapterByIndex(editor, index) : deletePlainChapter(index));
}

export async function addNewChapter(title?: string | null): Promise<void> {
  if (isInChapterMode()) {
    await window.customAlert?.('Neues Kapitel', 'Im Abschnittsmodus bitte eine Überschrift (H2) in den Text einfügen.');
    return;
  }
  if (isAskingForTitle) return;
  isAskingForTitle = true;
  try {
    const name = (title ?? (await askForTitle()))?.trim();
    if (!name || isInChapterMode() || !guard.accept('add', -1)) return;
    finish(!!window.EditorBridge?.appendChapter(null, name));
    showEnd();
  } finally {
    isAskingForTitle = false;
  }
}

function askForTitle() {
  const next = `Kapitel ${extractChapters().length + 1}`;
  return window.customPrompt?.('Neues Kapitel', 'Titel des neuen Kapitels eingeben:', next, 'GLIEDERUNG');
}

function showEnd() {
  window.showTintenkateWritingView?.({ end: true });
  window.editors?.().at(-1)?.lastElementChild?.scrollIntoView({ behavior: 'smooth', block: 'center' });
}

/** After a change the book is saved and every list of its chapters drawn anew. */
function finish(changed: boolean) {
  if (!changed) return;
  window.stats?.();
  void window.saveLocal?.();
  window.captureHistorySnapshot?.();
  window.syncCurrentEditorToActiveWork?.();
  window.scanChapters?.();
  window.scanAllChaptersForNav?.();
}
