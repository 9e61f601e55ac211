import { activeWorkId } from '../../lib/store/key-value';
import { germanNumber } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { duplicateChapter, extractChapters, moveByClick, withChapter } from '../chapter-engine';
import { goToChapter } from '../chapter-navigator';
import { type MarkedChapter, statuses } from './chapters';
import { closeChapterManagerDialog } from './manager';
import { type MarkKind, setMark } from './marks';

/** A chapter as its row shows it. */
export interface ShownChapter extends MarkedChapter {
  workId: string;
  isLast: boolean;
  /** In chapter mode chapters can't be moved or copied. */
  isLocked: boolean;
  canSnap: boolean;
  /** The points of view to choose from. */
  names: string[];
  /** Of its first strand. */
  color: string;
}

const CUSTOM = '_custom';

/** Stores a mark for the chapter, wherever it stands by now, and shows what is stored. */
function mark(chapter: ShownChapter, select: HTMLSelectElement, kind: MarkKind, value: () => Promise<string> | string) {
  withChapter(chapter, async position => {
    const chapters = extractChapters();
    setMark(chapter.workId, kind, chapters, position, await value());
    // A row that needs no new drawing keeps its controls.
    select.value = kind === 'pov' ? chapter.pov : chapter.status;
    window.scanChapters?.();
  });
}

function povSelect(chapter: ShownChapter) {
  const { position, pov, title, names } = chapter;
  const select = el(
    'select',
    { class: 'chap-pov-select', 'data-chapter-index': position, 'aria-label': `Perspektive von ${title}` },
    new Option('– Kein POV –', ''),
    ...names.map(name => new Option(name, name, name === pov, name === pov)),
    new Option('Eigener…', CUSTOM),
  );
  const typed = async () => (await window.customPrompt?.('POV-Perspektive', 'Eigene POV-Figur eingeben:', '', 'PERSPEKTIVE'))?.trim() ?? '';
  select.addEventListener('change', () => {
    const { value } = select;
    mark(chapter, select, 'pov', () => (value === CUSTOM ? typed() : value));
  });
  return select;
}

function statusSelect(chapter: ShownChapter) {
  const { position, status, title } = chapter;
  const select = el(
    'select',
    { class: 'chapter-status-select chap-state-select', 'data-chapter-index': position, 'aria-label': `Status von ${title}` },
    ...statuses.map(({ value, sign, name }) => new Option(`${sign} ${name}`, value, value === status, value === status)),
  );
  select.addEventListener('change', () => {
    const { value } = select;
    mark(chapter, select, 'state', () => value);
  });
  return select;
}

/** One chapter of the status list. */
export function chapterRow(chapter: ShownChapter): HTMLElement {
  const { position, number, title, wordCount, workId, isLast, isLocked, canSnap, color } = chapter;
  const name = `Kapitel ${number}`;
  const button = (text: string, use: (index: number, event: MouseEvent) => unknown, attributes: Parameters<typeof el>[1]) => {
    // While a work is being switched, the list still shows the chapters of the one before.
    const onclick = (event: MouseEvent) => workId === activeWorkId() && withChapter(chapter, index => use(index, event));
    return el('button', { type: 'button', 'data-chapter-index': position, onclick, ...attributes }, text);
  };
  const change = (sign: string, name: string, use: Parameters<typeof button>[1], isAtEdge = false) =>
    button(sign, use, {
      class: 'btn-card-micro',
      title: isLocked ? `${name}: nur im Gesamtbuch („Kapitel → Gesamtbuch öffnen“)` : name,
      disabled: isLocked || isAtEdge,
    });
  const jump = (index: number) => {
    closeChapterManagerDialog();
    goToChapter(index);
  };
  const row = el(
    'div',
    { class: 'chapter-row-modern chapter-row-compact' },
    el('span', { class: 'chapter-grip', title: name }, '⋮⋮'),
    button(`${number}. ${title}`, jump, { class: 'chapter-title-text tk-plain', title }),
    el('small', { class: 'chapter-number' }, name),
    el('small', { class: 'chapter-words' }, `${germanNumber(wordCount)} W.`),
    el(
      'span',
      { class: 'chapter-actions' },
      // A version always holds the whole book, and restoring it takes back every other chapter too.
      button('📸', () => window.createNewSnapshot?.(`Ganzes Buch, gesichert bei ‚${title}‘`), {
        class: 'btn-card-micro btn-chap-snap',
        title: 'Schnappschuss sichern',
        'data-snap-chap': title,
        disabled: !canSnap,
      }),
      change('↑', 'Nach oben', (index, event) => moveByClick(index, -1, event), number === 1),
      change('↓', 'Nach unten', (index, event) => moveByClick(index, 1, event), isLast),
      change('⋯', 'Duplizieren', duplicateChapter),
    ),
    el('span', { class: 'chapter-choices' }, povSelect(chapter), statusSelect(chapter)),
  );
  row.style.setProperty('--data', color);
  return row;
}
