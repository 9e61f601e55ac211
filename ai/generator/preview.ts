/** Generated text waits here, open to changes, until the author appends it to the end of the book. */
import { runsText } from '../../core/model/published';
import { activeWorkId } from '../../lib/store/key-value';
import { plainTitle } from '../../lib/text';
import { byId, setText } from '../../lib/ui/dom';
import { isHalfWritten, keepDraftWithWork, nameDraft, settleDraft, whenWorkChanges } from '../../lib/ui/drafts';
import { openWork, titleInBook } from '../../works/published';
import { copyAnswer } from '../answers';
import { appendAnswer, type ChapterEnd } from '../chapter-end';
import { bookBlocks, isProse } from '../manuscript-text';
import { chapterText, nextChapterNumber } from './chapter-text';

const modes = {
  new_chapter: {
    label: '✓ Als neues Kapitel anhängen',
    textFor: (text: string) => chapterText(text, nextNumberInBook()),
    notice: ['Kapitel angehängt', '✓ Neues Kapitel wurde erfolgreich an dein Manuskript angehängt!', '📖'],
  },
  extend: {
    label: '✓ An Kapitel anfügen',
    textFor: (text: string) => text,
    notice: ['Eingefügt', '✓ Text wurde nahtlos an dein aktuelles Kapitel angefügt!', '✓'],
  },
} as const;

export type InsertMode = keyof typeof modes;

interface Preview {
  title: string;
  mode: InsertMode;
  /** Where the text goes. */
  end: ChapterEnd;
  note: string;
}

const card = byId('novelPreviewCard')!;
const field = byId<HTMLTextAreaElement>('novelPreviewText')!;
/** What stands around the text, by the work that it was written for. */
const previews = new Map<string, Preview>();
let isInserting = false;

/** By the headings of the whole book, also in chapter mode. The title above the text is no chapter. */
export function nextNumberInBook(): number {
  const blocks = bookBlocks();
  const headings = blocks.flatMap(block => (/^h\d$/.test(block.type) ? runsText(block.runs) : []));
  const chapters = window.ManuscriptCore?.listChapters() ?? [];
  const withText = chapters.filter(({ start, end }) => /^h\d$/.test(blocks[start]?.type ?? '') && blocks.slice(start, end).some(isProse));
  const own = plainTitle(titleInBook(openWork()) ?? '');
  return nextChapterNumber(
    headings,
    withText.map(({ title }) => title).filter(title => plainTitle(title) !== own),
  );
}

export function showPreview(text: string, preview: Preview) {
  previews.set(preview.end.workId, preview);
  field.value = text;
  settleDraft(field);
  drawFrame();
  card.hidden = false;
  card.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

function drawFrame() {
  const preview = previews.get(activeWorkId());
  if (!preview) return;
  const { title, mode, note } = preview;
  setText('novelPreviewTitle', `📖 ${title} (Vorschau):`);
  setText('btnInsertNovelPreview', modes[mode].label);
  Object.assign(byId('novelPreviewNote')!, { textContent: note, hidden: !note });
}

function closePreview() {
  settleDraft(field);
  card.hidden = true;
}

/** Asks before the text goes that the author has changed in the preview. */
export async function mayDiscard(): Promise<boolean> {
  if (!isHalfWritten(field)) return true;
  const loss = 'Du hast den Text in der Vorschau geändert. Er steht noch nicht im Buch und geht verloren.';
  const isSure = await window.customConfirm?.('Vorschau verwerfen', loss, 'Text verwerfen', 'Abbrechen', true, 'VORSCHAU');
  if (isSure) settleDraft(field);
  return !!isSure;
}

async function insertPreview() {
  const text = field.value.trim();
  const preview = previews.get(activeWorkId());
  if (isInserting || card.hidden || !text || !preview) return;
  const { textFor, notice } = modes[preview.mode];
  isInserting = true;
  try {
    const tell = () => void window.customAlert?.(notice[0], notice[1], notice[2], 'KAPITEL');
    if (await appendAnswer(preview.end, textFor(text), tell)) closePreview();
  } finally {
    isInserting = false;
  }
}

async function copyPreview() {
  const text = field.value.trim();
  if (text && (await copyAnswer(text)))
    await window.customAlert?.('Kopiert', 'Der Text wurde in die Zwischenablage kopiert.', '📋', 'VORSCHAU');
}

byId('btnInsertNovelPreview')?.addEventListener('click', insertPreview);
byId('btnCopyNovelPreview')?.addEventListener('click', copyPreview);
byId('btnDiscardNovelPreview')?.addEventListener('click', async () => (await mayDiscard()) && closePreview());
keepDraftWithWork(card);
nameDraft(card, 'Deine Änderungen an der Kapitelvorschau');
whenWorkChanges(drawFrame);
