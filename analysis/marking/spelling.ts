import { byId, el, fill } from '../../lib/ui/dom';
import type { SpellHint } from '../../review/published';
import { flags } from '../book-check/book-check';
import { openSpellCorrectionPopover } from '../popover/word-popovers';
import { ignoredWords, normalizeIgnoredWordV53 } from '../words/ignore-lists';
import { badgeElement, notChecked } from './badges';
import { getLiveAnalysisContext, type LiveAnalysisContext } from './live-window';
import { drawMarks } from './marks';

const MOST_HINTS = 6;
const MOST_BADGES = 4;

let currentSpellErrors: readonly SpellHint[] = [];

const badgeList = () => byId('spellBadgesList');
const emptyHint = (text: string) => el('span', { class: 'spell-empty-hint' }, text);

function withoutIgnored(hints: readonly SpellHint[]): SpellHint[] {
  if (!hints.length) return [];
  const ignored = ignoredWords('spelling');
  return hints.filter(({ wrong }) => !ignored.has(normalizeIgnoredWordV53(wrong)));
}

function badgeFor({ wrong, correct, reason }: SpellHint) {
  const corrections = correct.split('|');
  return badgeElement({
    kind: 'spelling',
    word: wrong,
    attributes: { class: 'spell-error-badge', 'data-wrong': wrong, 'data-correct': correct, 'data-reason': reason, title: reason },
    face: [el('span', {}, '🔴 ', el('b', {}, wrong), ' ➔ ', corrections[0]!.trim())],
    ignore: { class: 'v53-ignore-spell-badge tk-plain', title: 'Diesen Hinweis für dieses Werk ignorieren' },
    openPopover: (anchor, pointer) => openSpellCorrectionPopover(wrong, corrections, reason, anchor, pointer),
  });
}

const clearSpellHighlights = () => drawMarks('spelling', []);

function highlightSpellErrorsInManuscript(hints: readonly SpellHint[], roots = getLiveAnalysisContext(22, 6500).roots) {
  const items = hints.map(({ wrong, correct, reason }) => ({ word: wrong.trim(), correct, reason }));
  drawMarks('spelling', items, roots);
}

/** Shows the hints that are not ignored as badges and marks. Without arguments: those of the last run once more. */
export function applyFoundSpellErrors(hints = currentSpellErrors, roots?: Element[]) {
  const list = badgeList();
  if (!list) return;
  currentSpellErrors = withoutIgnored(hints);
  const badges = currentSpellErrors.slice(0, MOST_BADGES).map(badgeFor);
  fill(list, ...badges, !badges.length && emptyHint('Keine lokalen Hinweise · keine vollständige Prüfung'));
  if (badges.length) highlightSpellErrorsInManuscript(currentSpellErrors, roots);
  else clearSpellHighlights();
}

/** Forgets the hints, for a text that has not been looked at yet. */
export function forgetSpellErrors() {
  currentSpellErrors = [];
  const list = badgeList();
  if (list) fill(list, notChecked());
}

interface SpellCheck {
  /** Only answers; badges and marks stay as they are. */
  reportOnly?: boolean;
  /** The text around the caret unless given. */
  context?: LiveAnalysisContext;
}

/** Applies the local spelling rules and answers the hints that are not ignored. In spite of its name it asks no model. */
export function runAiDudenSpellCheck({ reportOnly, context }: SpellCheck = {}): SpellHint[] {
  if (flags.bookCheckRunning && !reportOnly) return [];
  const { roots, text } = context ?? getLiveAnalysisContext(18, 4000);
  // A word that ends a heading or a line and begins the next one is not doubled.
  const lines = text.trim().replaceAll('\n', ' ¶ ');
  const hints = withoutIgnored(window.TintenkateLektorQuality?.localHints(lines) ?? []);
  if (!reportOnly) applyFoundSpellErrors(hints.slice(0, MOST_HINTS), roots);
  return hints;
}
