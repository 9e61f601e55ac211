/*
 * Runs the check of the whole book from its button and shows progress and findings in a card.
 * `checkWholeBook` opens the card, `examine` feeds the blocks to `examineBook`, and `report` turns
 * the findings into elements. The shared `flags` tie this together: a second click, closing the
 * card, an edit or another work sets `cancelBookCheck`, and the pass sees it before its next step.
 * What was found until then is still reported.
 */
import { runsText } from '../../core/model/published';
import { Pace, yieldToBrowser } from '../../lib/async/pause';
import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { openCard } from '../../lib/ui/card';
import { type Child, el, fill, setText } from '../../lib/ui/dom';
import { textOfBlock } from '../marking/live-window';
import { hintsIn } from '../marking/spelling';
import { ignoredWords } from '../words/ignore-lists';
import { type BookFindings, examineBook, flags } from './book-check';

const MOST_WORDS = 100;
const MOST_HINTS = 200;

/** A reader for each block of the book. In chapter mode the sheet holds one section, and only the manuscript holds them all. */
function bookBlocks(): (() => string)[] {
  // Both ways return functions, so the text of a block is read only when the pass gets to it, not
  // for a whole novel at once.
  if (!window.TintenkateChapterMode?.isActive()) {
    return (window.editors?.() ?? []).flatMap(editor => [...editor.children].map(block => () => textOfBlock(block)));
  }
  // The sync comes first so that the blocks include what was last typed in the open section.
  const manuscript = window.ManuscriptCore?.syncFromEditor();
  if (!manuscript) throw new Error('Das Buch ist gerade nicht lesbar.');
  return manuscript.blocks.map(block => () => runsText(block.runs));
}

function listOr(empty: string, className: string, items: Child[][]): HTMLElement {
  return items.length ? el('ul', { class: className }, ...items.map(item => el('li', {}, ...item))) : el('p', {}, empty);
}

/**
 * The lists are cut but the heading is not: with 350 hints it says 350 above a list of 200.
 */
function report({ repetitions, hints }: BookFindings): Child[] {
  const words = repetitions.slice(0, MOST_WORDS).map(({ word, count }) => [`${word}: `, el('span', {}, `${count}×`)]);
  const spelling = hints
    .slice(0, MOST_HINTS)
    .map(({ wrong, correct, reason }) => [el('b', {}, wrong), ` → ${correct}`, el('span', {}, ` – ${reason}`)]);
  return [
    el('h3', {}, 'Wortwiederholungen'),
    listOr('Keine gefunden.', 'check-words', words),
    el('h3', {}, `Hinweise zur Rechtschreibung (${hints.length})`),
    listOr('Keine Hinweise nach lokalen Regeln.', 'check-hints', spelling),
    el('p', { class: 'check-note' }, `Anzeige: höchstens ${MOST_WORDS} wiederholte Wörter und ${MOST_HINTS} Rechtschreibhinweise.`),
  ];
}

const scopeNote =
  'Wortwiederholungen im gesamten Buch und Rechtschreibung nach lokalen Regeln. ' +
  'Beides geschieht auf deinem Rechner. Während du schreibst, wird nur der Text um den Cursor geprüft.';

/** No `<dialog>`: it makes the sheet inert, and with the caret in a whole novel Chromium then takes half a second for every frame. */
function openDialog() {
  const progress = el('p', { class: 'check-progress tk-status', role: 'status', 'aria-busy': 'true' }, 'Prüfung läuft …');
  const results = el('div', { class: 'check-results', tabindex: 0 });
  const button = el('button', { type: 'button', 'data-close': true }, 'Abbrechen / Schließen');
  openCard({
    class: 'book-check',
    title: 'Buchprüfung',
    content: [progress, el('p', { class: 'check-note' }, scopeNote), results],
    actions: [button],
    focus: button,
    // Also runs when the card is closed after the check has ended. The flag then stays set without
    // effect, as the next start resets it.
    onClose() {
      flags.cancelBookCheck = true;
    },
  });
  return { progress, results, button };
}

async function examine(progress: HTMLElement): Promise<BookFindings> {
  // Work and revision are noted before the first pause, so a change during that pause already
  // cancels the check.
  const workId = activeWorkId();
  const revision = window.__tintenkateUiRevision;
  await yieldToBrowser();
  const blocks = bookBlocks();
  const pace = new Pace();
  // One text node is kept and only its data changes, so counting up doesn't replace elements at
  // each step.
  const counter = new Text(progress.textContent);
  fill(progress, counter);
  return examineBook({
    blocks,
    textOf: read => read(),
    hintsIn,
    ignored: ignoredWords('repetition'),
    async mayGoOn(done) {
      counter.data = `Geprüfte Abschnitte: ${done} / ${blocks.length}`;
      // The flag is looked at after the pause, because a click or an edit can come in while the
      // browser has its turn.
      await pace.next();
      // `||=` keeps a cancellation once it is set, even if the work is switched back.
      flags.cancelBookCheck ||= activeWorkId() !== workId || window.__tintenkateUiRevision !== revision;
      return !flags.cancelBookCheck;
    },
  });
}

/** Checks the whole book and reports in a dialog; while a check runs, it cancels that. An edit or another work cancels it too. */
export async function checkWholeBook() {
  // One line for both cases: during a check this sets the flag to true and the running pass ends
  // itself; otherwise it clears what an earlier run or a closed card has left.
  flags.cancelBookCheck = flags.bookCheckRunning;
  if (flags.bookCheckRunning) return;
  const { progress, results, button } = openDialog();
  flags.bookCheckRunning = true;
  setText('checkWholeBookBtn', 'Prüfung abbrechen');
  try {
    // A cancelled pass returns normally with partial findings, so they are shown here too; only
    // the status line and the missing `is-ok` tell the difference.
    fill(results, ...report(await examine(progress)));
    progress.textContent = flags.cancelBookCheck ? 'Prüfung abgebrochen – bisherige Ergebnisse.' : 'Buchprüfung abgeschlossen.';
    progress.classList.toggle('is-ok', !flags.cancelBookCheck);
  } catch (error) {
    progress.textContent = `Prüfung fehlgeschlagen: ${reasonOf(error)}`;
    progress.classList.add('is-bad');
  } finally {
    // Has to happen after a failure as well, or the next click would be taken for a cancellation
    // and no check could start again.
    flags.bookCheckRunning = false;
    progress.removeAttribute('aria-busy');
    button.textContent = 'Schließen';
    setText('checkWholeBookBtn', 'Buch prüfen');
  }
}
