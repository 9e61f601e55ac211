/*
 * Builds the elements that show one work in the library: large for the open work, as a card for
 * another. The outer element carries the work's id in data-work-id and the buttons a data-action;
 * the click listener in clicks.ts puts the two together. Only the status badge has a click handler
 * of its own. Nothing is kept here: panel.ts reuses an element while its comparison finds no
 * change, so whatever a card shows must be part of that comparison.
 */
import { germanNumber } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { hasCover, renderWorkCover } from '../covers/covers';
import type { WorkRecord } from '../published';
import { toggleStatus } from './actions';
import { formatTimeAgo, getWorkProgress, getWorkStatusInfo } from './figures';

/**
 * The fallbacks for title and genre are for display only; chooseWorks searches the stored values.
 */
const titleOf = (work: WorkRecord) => work.title || 'Unbenanntes Werk';
const genreOf = (work: WorkRecord) => work.genre || 'Belletristik';

function statusBadge(work: WorkRecord) {
  const { label, cls } = getWorkStatusInfo(work.status);
  const onclick = (event: Event) => {
    // The click ends here and doesn't reach the listener on the document.
    event.stopPropagation();
    toggleStatus(work.id);
  };
  return el(
    'button',
    { type: 'button', class: `library-status-badge ${cls}`, 'data-action': 'toggle-status', title: 'Status ändern', onclick },
    label,
  );
}

/**
 * menu.ts relies on this shape: the summary is a direct child of the details, and one element has
 * a popover attribute. As a manual popover it isn't closed by the browser on a click elsewhere.
 */
function actionsMenu(work: WorkRecord) {
  const withCover = hasCover(work);
  const entry = (action: string, sign: string, label: string, cls?: string) =>
    el('button', { type: 'button', class: cls, 'data-action': action }, el('i', { 'aria-hidden': 'true' }, sign), label);
  return el(
    'details',
    { class: 'library-more-menu' },
    el('summary', { title: 'Weitere Aktionen', 'aria-label': `Weitere Aktionen für „${titleOf(work)}“` }, '•••'),
    el(
      'div',
      { popover: 'manual' },
      entry('rename', '✎', 'Umbenennen'),
      entry('save', '▣', 'Werk speichern'),
      entry('cover', '▧', withCover ? 'Cover ändern' : 'Cover auswählen'),
      withCover && entry('cover-remove', '×', 'Cover entfernen'),
      el('div', { class: 'menu-divider' }),
      entry('delete', '♲', 'Löschen', 'library-menu-delete'),
    ),
  );
}

/** The open work, large and on top. */
export function heroOf(work: WorkRecord): HTMLElement {
  // The title gets its extra class from 14 characters in a row without a space: "Donaudampfschiff"
  // has 16, "Moorkind" only 8.
  return el(
    'section',
    { class: 'work-library-hero', 'data-work-id': String(work.id) },
    el('span', { class: 'tk-kicker' }, 'DEIN AKTUELLES WERK'),
    renderWorkCover(work, true),
    el(
      'div',
      {},
      el('div', { class: 'tk-pills' }, statusBadge(work), el('span', { class: 'tk-badge tk-ok' }, '● Aktiv')),
      el('h3', { class: /\S{14}/.test(titleOf(work)) ? 'has-long-word' : undefined }, titleOf(work)),
      el('small', {}, genreOf(work)),
    ),
    actionsMenu(work),
  );
}

function progressRow(percent: number) {
  const bar = el('div', { class: 'tk-bar' }, el('span', { style: `width:${percent}%` }));
  return el('div', { class: 'library-card-progress' }, bar, el('span', {}, `${percent} %`));
}

export function cardOf(work: WorkRecord, words: number): HTMLElement {
  // A missing or negative goal comes back as 0 and leaves out the progress row; 1000 words of
  // 50000 give 2 %.
  const { goal, percent } = getWorkProgress(work, words);
  return el(
    'article',
    { class: 'library-work-card', 'data-work-id': String(work.id) },
    renderWorkCover(work),
    el('header', {}, statusBadge(work), actionsMenu(work)),
    el('h4', { title: titleOf(work) }, titleOf(work)),
    el('small', {}, genreOf(work)),
    el(
      'div',
      { class: 'library-card-stats' },
      el('span', {}, el('b', {}, germanNumber(words)), words === 1 ? ' Wort' : ' Wörter'),
      el('span', {}, formatTimeAgo(work.updatedAt)),
    ),
    goal > 0 && progressRow(percent),
    el('button', { type: 'button', class: 'library-open-button', 'data-action': 'open' }, '📖 Öffnen'),
  );
}
