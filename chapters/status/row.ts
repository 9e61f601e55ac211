import { activeWorkId } from '../../lib/store/key-value';
import { germanNumber } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { duplicateChapter, isInChapterMode, moveChapter } from '../chapter-engine';
import { goToChapter } from '../chapter-navigator';
import { type MarkedChapter, statuses } from './chapters';
import { closeChapterManagerDialog } from './manager';
import { setMark } from './marks';

/** What all rows of a list have in common. */
export interface RowContext {
  workId: string;
  /** The chapters of the whole book. */
  count: number;
  /** The names in the codex. */
  characters: readonly string[];
  strands: readonly { color: string }[];
}

const CUSTOM = '_custom';

async function choosePov(workId: string, position: number, value: string) {
  const typed = () => window.customPrompt?.('POV-Perspektive', 'Eigene POV-Figur eingeben:', '', 'PERSPEKTIVE');
  const isStored = setMark(workId, 'pov', position, value === CUSTOM ? ((await typed())?.trim() ?? '') : value);
  if (value === CUSTOM || !isStored) window.scanChapters?.();
}

function povSelect({ position, pov, title }: MarkedChapter, { workId, characters }: RowContext) {
  const names = new Set([...characters, 'Auktorial', pov].filter(Boolean));
  const select = el(
    'select',
    { class: 'chap-pov-select', 'data-chapter-index': position, 'aria-label': `Perspektive von ${title}` },
    new Option('– Kein POV –', ''),
    ...[...names].map(name => new Option(name, name, name === pov, name === pov)),
    new Option('Eigener…', CUSTOM),
  );
  select.addEventListener('change', () => choosePov(workId, position, select.value));
  return select;
}

function statusSelect({ position, status, title }: MarkedChapter, { workId }: RowContext) {
  const select = el(
    'select',
    { class: 'chapter-status-select chap-state-select', 'data-chapter-index': position, 'aria-label': `Status von ${title}` },
    ...statuses.map(({ value, sign, name }) => new Option(`${sign} ${name}`, value, value === status, value === status)),
  );
  select.addEventListener('change', () => {
    setMark(workId, 'state', position, select.value);
    window.scanChapters?.();
  });
  return select;
}

/** One chapter of the status list. */
export function chapterRow(chapter: MarkedChapter, context: RowContext): HTMLElement {
  const { position, title, wordCount } = chapter;
  const number = `Kapitel ${position + 1}`;
  const button = (text: string, use: () => unknown, attributes: Parameters<typeof el>[1]) => {
    // While a work is being switched, the list still shows the chapters of the one before.
    const onclick = () => context.workId === activeWorkId() && use();
    return el('button', { type: 'button', 'data-chapter-index': position, onclick, ...attributes }, text);
  };
  const isLocked = isInChapterMode();
  const change = (sign: string, name: string, use: () => unknown, isAtEdge = false) =>
    button(sign, use, {
      class: 'btn-card-micro',
      title: isLocked ? `${name}: nur in der Gesamtansicht verfügbar` : name,
      disabled: isLocked || isAtEdge,
    });
  const jump = () => {
    closeChapterManagerDialog();
    goToChapter(position);
  };
  const row = el(
    'div',
    { class: 'chapter-row-modern chapter-row-compact', 'data-position': position },
    el('span', { class: 'chapter-grip', title: number }, '⋮⋮'),
    button(`${position + 1}. ${title}`, jump, { class: 'chapter-title-text tk-plain', title }),
    el('small', { class: 'chapter-number' }, number),
    el('small', { class: 'chapter-words' }, `${germanNumber(wordCount)} W.`),
    el(
      'span',
      { class: 'chapter-actions' },
      button('📸', () => window.createNewSnapshot?.(title, title), {
        class: 'btn-card-micro btn-chap-snap',
        title: 'Schnappschuss sichern',
        'data-snap-chap': title,
        disabled: !window.createNewSnapshot,
      }),
      change('↑', 'Nach oben', () => moveChapter(position, -1), position === 0),
      change('↓', 'Nach unten', () => moveChapter(position, 1), position === context.count - 1),
      change('⋯', 'Duplizieren', () => duplicateChapter(position)),
    ),
    el('span', { class: 'chapter-choices' }, povSelect(chapter, context), statusSelect(chapter, context)),
  );
  row.style.setProperty('--data', context.strands[position]?.color ?? '#c5a45c');
  return row;
}
