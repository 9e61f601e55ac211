import { type EditorFacade, liveEditor, type SheetNode } from '../core/editor/published';
import { isChapterHeading, type ManuscriptSection } from '../core/model/published';
import { saveChange } from '../frame/published';
import { publish } from '../lib/publish';
import { rowMeant } from '../lib/ui/rows';
import { ChangeGuard } from './chapter-changes';
import { type ChapterMark, findChapter } from './moved-marks';
import { deletePlainChapter, describePlainChapter, duplicatePlainChapter, movePlainChapter, plainChapters } from './plain-chapters';
import type { ChapterInfo } from './published';
import { numberedChapters } from './status/chapters';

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

/** The sheet, and its text that the manuscript has: what was mounted from it, or taken over since. */
let taken: { editor: EditorFacade | null; doc: SheetNode | null } = { editor: null, doc: null };

function noteMount() {
  const editor = liveEditor();
  if (editor !== taken.editor) taken = { editor, doc: editor?.state.doc ?? null };
}

/** Publishes the list of chapters and what can be done with one. */
export function installChapterEngine() {
  noteMount();
  window.TintenkateSession?.onChange(noteMount);
  publish({ extractChapters, moveChapter, duplicateChapter, deleteChapter, addNewChapter });
}

/** The manuscript's chapters after it has taken over what is written on the sheet; while that can't be read, those of its last state. */
function currentSections(): readonly ManuscriptSection[] {
  const core = window.ManuscriptCore;
  const editor = liveEditor();
  const doc = editor?.state.doc ?? null;
  try {
    if ((!doc || doc !== taken.doc) && core?.syncFromEditor()) taken = { editor, doc };
  } catch (error) {
    console.warn('[Kapitel] Der Text des Schreibblatts ist gerade nicht lesbar:', error);
  }
  return core?.listChapters() ?? [];
}

/** The chapters as they were saved last, without a look at the sheet. None while it has no editor. */
export const savedChapters = (): ChapterInfo[] => (liveEditor() ? describe(window.ManuscriptCore?.listChapters() ?? []) : []);

/** The chapters of the whole book, as they are written at this moment. */
export const extractChapters = (): ChapterInfo[] => describe(currentSections());

function describe(sections: readonly ManuscriptSection[]): ChapterInfo[] {
  const isWholeBook = !isInChapterMode();
  const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
  const idsOf = ({ start, end, key }: ManuscriptSection) => ({
    id: isChapterHeading(blocks[start]!) ? key : '',
    bodyId: start + 1 < end ? blocks[start + 1]!.id : '',
  });
  if (isWholeBook && !liveEditor()) {
    const found = plainChapters();
    // Where the manuscript counts them differently, a position has to do.
    const ids = sections.length === found.length ? sections.map(idsOf) : found.map((_, index) => ({ id: `#${index}`, bodyId: '' }));
    const chapters = found.map((chapter, index) => ({ ...describePlainChapter(chapter), ...ids[index]! }));
    return chapters.length ? chapters : [{ ...noIds, ...chapterInfo('Kapitel 1', 'h2', 0) }];
  }
  return sections.map(section => {
    const { title, headingTag, wordCount, index, isFrontMatter } = section;
    const shown = isWholeBook ? title.replace(/^[-\s#§]+|[-\s#§]+$/g, '') || `Kapitel ${index + 1}` : title;
    const info = chapterInfo(shown, headingTag as ChapterInfo['headingTag'], wordCount);
    return { ...idsOf(section), ...info, ...(isFrontMatter && { isFrontMatter }) };
  });
}

const noIds = { id: '', bodyId: '' };

function chapterInfo(title: string, headingTag: ChapterInfo['headingTag'], wordCount: number) {
  return { title, headingTag, htmlParts: [], pageIndex: 0, wordCount };
}

/** Does something with the chapter of a list's row, wherever it stands by now. When it is gone, the lists are drawn anew instead. */
export function withChapter(chapter: ChapterMark, use: (index: number) => unknown) {
  // While works are being switched, a list still shows the chapters of the one before.
  if (window.TintenkateSession?.mayCapture() === false) return;
  const index = findChapter(chapter, extractChapters());
  if (index >= 0) use(index);
  else drawLists();
}

function drawLists() {
  window.scanChapters?.();
  window.scanAllChaptersForNav?.();
}

export function moveChapter(index: number, direction: -1 | 1) {
  // No chapter goes before the title pages.
  if (isInChapterMode() || extractChapters()[Math.min(index, index + direction)]?.isFrontMatter) return;
  const editor = liveEditor();
  finish(editor ? window.EditorBridge!.moveChapterByIndex(editor, index, direction) : movePlainChapter(index, direction));
}

const chapterMeant = rowMeant<ChapterMark>();

/** Moves the chapter of a row that was clicked. */
export function moveByClick(index: number, direction: -1 | 1, event: MouseEvent) {
  const chapters = extractChapters();
  moveChapter(findChapter(chapterMeant(chapters[index]!, event), chapters), direction);
}

export function duplicateChapter(index: number) {
  if (isInChapterMode() || isAskingForTitle || !guard.accept('duplicate', index)) return;
  const editor = liveEditor();
  finish(editor ? window.EditorBridge!.duplicateChapterByIndex(editor, index) : duplicatePlainChapter(index));
}

/** Asks first, by the chapter's title. Deletes that chapter wherever it stands by the time of the answer. */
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
  if (!confirmed || editor !== before || isInChapterMode()) return;
  const place = findChapter(chapter, extractChapters());
  if (place < 0) return;
  finish(editor ? window.EditorBridge!.deleteChapterByIndex(editor, place) : deletePlainChapter(place));
}

export async function addNewChapter(title?: string | null): Promise<void> {
  if (isInChapterMode()) {
    await window.customAlert?.(
      'Neues Kapitel',
      'Im Kapitelmodus schreibst du den Titel dorthin, wo das Kapitel beginnen soll, und wählst „Einfügen → Kapitelüberschrift“.',
    );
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
  const next = `Kapitel ${numberedChapters(extractChapters()).length + 1}`;
  return window.customPrompt?.('Neues Kapitel', 'Titel des neuen Kapitels eingeben:', next, 'GLIEDERUNG');
}

function showEnd() {
  window.showTintenkateWritingView?.({ end: true });
  window.editors?.().at(-1)?.lastElementChild?.scrollIntoView({ behavior: 'smooth', block: 'center' });
}

/** After a change the book is saved and every list of its chapters drawn anew. */
function finish(changed: boolean) {
  if (!changed) return;
  void saveChange();
  drawLists();
}
