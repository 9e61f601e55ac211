/** Generated text waits here, open to changes, until the author appends it to the end of the book. */
import { runsText } from '../../core/model/published';
import { endsWithWindow } from '../../lib/long-work';
import { plainTitle } from '../../lib/text';
import { byId, hide, setText, show } from '../../lib/ui/dom';
import { isHalfWritten, settleDraft } from '../../lib/ui/drafts';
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

const card = byId('novelPreviewCard')!;
const field = byId<HTMLTextAreaElement>('novelPreviewText')!;
let currentInsertMode: InsertMode = 'new_chapter';
let place: ChapterEnd | null = null;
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

export function showPreview(title: string, text: string, mode: InsertMode, end: ChapterEnd, note: string) {
  currentInsertMode = mode;
  place = end;
  field.value = text;
  settleDraft(field);
  setText('novelPreviewTitle', `📖 ${title} (Vorschau):`);
  setText('btnInsertNovelPreview', modes[mode].label);
  Object.assign(byId('novelPreviewNote')!, { textContent: note, hidden: !note });
  show(card);
  card.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

async function insertPreview() {
  const text = field.value.trim();
  if (isInserting || card.hidden || !text || !place) return;
  const { textFor, notice } = modes[currentInsertMode];
  isInserting = true;
  try {
    const tell = () => void window.customAlert?.(notice[0], notice[1], notice[2], 'KAPITEL');
    if (await appendAnswer(place, textFor(text), tell)) hide(card);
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
byId('btnDiscardNovelPreview')?.addEventListener('click', () => hide(card));
endsWithWindow(() => !card.hidden && isHalfWritten(field) && 'Deine Änderungen an der Kapitelvorschau');
