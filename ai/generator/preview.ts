/** Generated text waits here, open to changes, until the author appends it to the end of the book. */
import { runsText } from '../../core/model/published';
import { activeWorkId } from '../../lib/store/key-value';
import { byId, hide, setText, show } from '../../lib/ui/dom';
import { CUT_OFF, copyAnswer, insertAnswer, isAskedWork } from '../answers';
import { bookBlocks } from '../manuscript-text';
import { chapterText, nextChapterNumber } from './chapter-text';

const modes = {
  new_chapter: {
    label: '✓ Als neues Kapitel anhängen',
    insert: (text: string) => window.insertTextIntoManuscript?.(chapterText(text, nextNumberInBook())),
    notice: ['Kapitel angehängt', '✓ Neues Kapitel wurde erfolgreich an dein Manuskript angehängt!', '📖'],
  },
  extend: {
    label: '✓ An Kapitel anfügen',
    insert: (text: string) => window.insertTextIntoManuscript?.(text),
    notice: ['Eingefügt', '✓ Text wurde nahtlos an dein aktuelles Kapitel angefügt!', '✓'],
  },
} as const;

export type InsertMode = keyof typeof modes;

const card = byId('novelPreviewCard')!;
const field = byId<HTMLTextAreaElement>('novelPreviewText')!;
let currentInsertMode: InsertMode = 'new_chapter';
let askedWorkId = '';
let isInserting = false;

/** By the headings of the whole book, also in chapter mode. */
export const nextNumberInBook = () =>
  nextChapterNumber(bookBlocks().flatMap(block => (/^h\d$/.test(block.type) ? runsText(block.runs) : [])));

export function showPreview(title: string, text: string, mode: InsertMode, isCut: boolean) {
  currentInsertMode = mode;
  askedWorkId = activeWorkId();
  field.value = text;
  setText('novelPreviewTitle', `📖 ${title} (Vorschau):`);
  setText('btnInsertNovelPreview', modes[mode].label);
  Object.assign(byId('novelPreviewNote')!, { textContent: CUT_OFF, hidden: !isCut });
  show(card);
  card.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

/** Has the sheet end where the book ends: in chapter mode by opening the last section. False when it stayed elsewhere. */
async function openBookEnd(): Promise<boolean> {
  const mode = window.TintenkateChapterMode;
  if (!mode?.isActive()) return true;
  window.ManuscriptCore?.syncFromEditor();
  const last = mode.chapters().at(-1);
  return !!last && (last.key === mode.activeKey() || mode.enter(last.key));
}

async function insertPreview() {
  const text = field.value.trim();
  const workId = askedWorkId;
  const { insert, notice } = modes[currentInsertMode];
  if (isInserting || card.hidden || !text || !isAskedWork(workId)) return;
  isInserting = true;
  try {
    const isAtEnd = await openBookEnd();
    if (!insertAnswer(workId, () => isAtEnd && insert(text))) return;
    hide(card);
    void window.customAlert?.(notice[0], notice[1], notice[2], 'KAPITEL');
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
