import { liveEditor } from '../../core/editor/published';
import { publish } from '../../lib/publish';
import { byId, el } from '../../lib/ui/dom';
import { hidePopover, isPopoverShown, jumpToOccurrence } from '../popover/popover';
import { watchMarkClicks } from '../popover/word-popovers';
import type { IgnoreKind, IgnoreScope } from '../published';
import { isIgnoredDiagnosticV53, normalizeIgnoredWordV53, readIgnoreSetV53, writeIgnoreSetV53 } from '../words/ignore-lists';
import { rememberAnchor } from './live-window';
import { type Desk, PauseTimer, timings } from './pause-timer';
import { forgetRepetitions, runRepetitionScan } from './repetitions';
import { forgetSpellErrors, runAiDudenSpellCheck } from './spelling';

const LARGEST_SELECTION = 5000;

function selectionLength(): number {
  const selection = liveEditor()?.state.selection;
  return selection ? selection.to - selection.from : String(getSelection() ?? '').length;
}

const desk: Desk = {
  isSaving: () => (window.saveJobsOutstanding?.() ?? 0) > 0,
  lastKeystroke: () => window.lastKeystrokeTime ?? 0,
  isBusy: () => isPopoverShown() || !!liveEditor()?.view.composing || selectionLength() > LARGEST_SELECTION,
};

const liveScanTimer = new PauseTimer(runRepetitionScan, timings.repetition, desk);
const aiSpellTimer = new PauseTimer(runAiDudenSpellCheck, timings.spelling, desk);

function scheduleLiveWatchers() {
  const isLong = !!window.isLongManuscript?.();
  liveScanTimer.arm(isLong);
  aiSpellTimer.arm(isLong);
}

function runAllWatchers() {
  runRepetitionScan();
  runAiDudenSpellCheck();
}

function ignoreDiagnosticV53(kind: IgnoreKind, word: string, scope?: IgnoreScope) {
  const normal = normalizeIgnoredWordV53(word);
  if (!normal) return;
  writeIgnoreSetV53(kind, scope, readIgnoreSetV53(kind, scope).add(normal));
  runAllWatchers();
}

function unignoreDiagnosticV53(kind: IgnoreKind, word: string, scope?: IgnoreScope) {
  const words = readIgnoreSetV53(kind, scope);
  words.delete(normalizeIgnoredWordV53(word));
  writeIgnoreSetV53(kind, scope, words);
  runAllWatchers();
}

/** A long book gets no first check, and would otherwise show the findings of the work before it. */
function forgetFindings() {
  hidePopover();
  forgetRepetitions();
  forgetSpellErrors();
}

/** Another section of the same book has findings of its own. A load ends with a first check anyway. */
function followSection() {
  const present = () => ({ editor: liveEditor(), workId: window.TintenkateSession?.workId });
  let before = present();
  window.TintenkateSession?.onChange(({ phase }) => {
    const now = present();
    if (phase !== 'live' || now.editor === before.editor) return;
    const isSameWork = now.workId === before.workId;
    before = now;
    if (!isSameWork) return;
    forgetFindings();
    // The mount has not ended yet, and the timers ask the sheet how long it is.
    queueMicrotask(scheduleLiveWatchers);
  });
}

async function startBookCheck() {
  const { checkWholeBook } = await import('../book-check/book-check-dialog');
  liveScanTimer.cancel();
  aiSpellTimer.cancel();
  await checkWholeBook();
}

function addBookCheckButton() {
  if (byId('checkWholeBookBtn')) return;
  const title = 'Wortwiederholungen im ganzen Buch und lokale Rechtschreibregeln prüfen';
  const button = el(
    'button',
    { type: 'button', id: 'checkWholeBookBtn', class: 'tk-small', title, onclick: startBookCheck },
    'Buch prüfen',
  );
  byId('repetitionBadgesList')?.parentElement?.append(button);
}

/** Starts the checks around the caret, their popover and the lists of ignored words. */
export function installLiveAnalysis() {
  document.addEventListener('selectionchange', rememberAnchor);
  window.addEventListener('tintenkate:work-changed', forgetFindings);
  followSection();
  watchMarkClicks();
  addBookCheckButton();
  publish({
    scheduleLiveWatchers,
    runAllWatchers,
    // The hints are found and drawn in one turn, so none is ever under way.
    invalidateLiveSpellCheck() {},
    jumpToRepOccurrence: (occurrence, word) => jumpToOccurrence('repetition', occurrence, word),
    jumpToSpellOccurrence: (occurrence, wrong) => jumpToOccurrence('spelling', occurrence, wrong),
    TintenkateIgnoredWords: {
      ignore: ignoreDiagnosticV53,
      unignore: unignoreDiagnosticV53,
      isIgnored: isIgnoredDiagnosticV53,
      list: (kind, scope) => [...readIgnoreSetV53(kind, scope)],
    },
  });
}
