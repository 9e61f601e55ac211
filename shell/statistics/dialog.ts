/*
 * Shows the statistics window and lets the author change the daily target in it. Opening it
 * collects the manuscript's counts, today's writing and the stored target, turns them into texts
 * and bars, and only then shows the modal. No figures are kept here between two drawings, so a
 * changed target becomes visible by storing it and drawing again.
 */
import { counted, germanDecimal, germanNumber } from '../../lib/text';
import { byId, el, fill } from '../../lib/ui/dom';
import { openModal } from '../../lib/ui/modal';
import { dailyTarget, pace, percent, setDailyTarget, streak } from './daily-goal';
import { currentCounts, stats } from './word-statistics';
import { formatTimer, readDailyStats, writingDay } from './writing-time';

const MANUSCRIPT_PAGE = 1500;
const READ_SILENTLY = 220;
const READ_ALOUD = 130;
const USUAL_BOOK = 80_000;

/** Lets the author open the statistics from the document strip. */
export function installStatisticsDialog() {
  window.openStatsDashboard = openStatsDashboard;
  byId('docStatsStrip')?.addEventListener('click', event => {
    event.preventDefault();
    openStatsDashboard();
  });
}

function openStatsDashboard() {
  draw();
  openModal(byId('statsModal')!, { focus: byId('closeStatsModalBtn') });
}

function draw() {
  // Without an open work there are no counts, and the window shows zeros instead of failing.
  const { words, chars } = currentCounts() ?? { words: 0, chars: 0 };
  const seconds = writingDay.activeSeconds;
  // Comes before the day records are read below: the first count of a day stores its start.
  // Without that record today might not count yet, and `streak` would stop at once and return 1
  // even after a week of writing.
  const today = writingDay.wordsToday(words);
  const target = dailyTarget();
  // An absent, empty, zero or non-numeric goal field falls back to 80,000 words.
  const bookGoal = Number(byId<HTMLInputElement>('goal')?.value) || USUAL_BOOK;
  // Records that can't be read give null; the empty object then yields the shortest streak, 1.
  const days = streak(readDailyStats() ?? {}, Date.now());
  const targetField = el('input', { type: 'number', id: 'editDailyTargetInput', step: 100, value: target });
  // Rounded up, so that a started minute counts: 1,000 words read silently are 1000 / 220 = 4.5…,
  // shown as 5.
  const minutes = (wordsPerMinute: number) => `ca. ${germanNumber(Math.ceil(words / wordsPerMinute))} Min.`;
  fill(
    byId('statsModalContent')!,
    el(
      'div',
      { class: 'tk-card tk-current stats-routine' },
      el('div', {}, kicker('🔥 SCHREIB-ROUTINE'), el('b', {}, `${counted(days, 'Tag', 'Tage')} in Folge geschrieben!`)),
      el('div', {}, kicker('⚡ TEMPO'), el('b', {}, `Ø ${germanNumber(pace(today, seconds))} W. / Std.`)),
    ),
    el(
      'div',
      { class: 'tk-card' },
      ...goal(`🎯 Tagesziel heute: +${germanNumber(today)} / ${germanNumber(target)} Wörter`, percent(today, target)),
      el(
        'div',
        { class: 'stats-target' },
        el('label', { for: 'editDailyTargetInput' }, 'Tagesziel anpassen:'),
        targetField,
        el('button', { type: 'button', id: 'saveDailyTargetBtn', onclick: () => saveTarget(targetField.value) }, 'Speichern'),
      ),
    ),
    el(
      'div',
      { class: 'tk-figures' },
      figure(germanNumber(words), 'Gesamtwörter'),
      pagesFigure(window.bookPageCount?.() ?? 1),
      figure(germanDecimal(chars / MANUSCRIPT_PAGE), 'Normseiten (1.500 Z.)'),
      figure(formatTimer(seconds), 'Schreibzeit heute'),
    ),
    el(
      'div',
      { class: 'tk-card' },
      ...goal(`🏁 Roman-Gesamtziel: ${germanNumber(words)} / ${germanNumber(bookGoal)} Wörter`, percent(words, bookGoal)),
    ),
    el(
      'p',
      { class: 'stats-reading' },
      ...['📖 ', el('b', {}, 'Lesezeit (still):'), ` ${minutes(READ_SILENTLY)}`],
      ' · ',
      ...['🎙 ', el('b', {}, 'Vorlesezeit:'), ` ${minutes(READ_ALOUD)}`],
    ),
  );
}

const kicker = (text: string) => el('span', { class: 'tk-kicker' }, text);
const figure = (value: string, label: string) => el('div', {}, el('div', { class: 'tk-figure' }, value), el('small', {}, label));

/**
 * Returns two siblings, the text row and the bar, which the caller spreads into its card.
 * `reached` comes from `percent` and so stays within 0 to 100, which keeps the bar inside its
 * frame.
 */
function goal(text: string, reached: number) {
  return [
    el('div', { class: 'stats-goal' }, el('b', {}, text), el('span', {}, `${reached} %`)),
    el('div', { class: 'tk-bar' }, el('span', { style: `width:${reached}%` })),
  ];
}

/**
 * An empty or zero value is stored as the usual target, and the redrawn field shows what was
 * really stored. Drawing builds a new button, so the focus has to be set on that one for keyboard
 * users to keep their place.
 */
function saveTarget(value: string) {
  setDailyTarget(value);
  stats();
  draw();
  byId('saveDailyTargetBtn')?.focus();
}

function pagesFigure(pages: number) {
  return figure(germanNumber(pages), pages === 1 ? 'Buchseite' : 'Buchseiten');
}
