import { byId, el, fill } from '../../lib/ui/dom';
import type { SpellHint } from '../../review/published';
import { flags } from '../book-check/book-check';
import { openSpellCorrectionPopover } from '../popover/word-popovers';
import { ignoredWords, normalizeIgnoredWordV53 } from '../words/ignore-lists';
import { badgeElement, notChecked } from './badges';
import { getLiveAnalysisContext } from './live-window';
import { drawMarks } from './marks';

const MOST_HINTS = 6;
const MOST_BADGES = 4;

const badgeList = () => byId('spellBadgesList');

/** What the local spelling rules say of a text, without the words that the author ignores. */
export function hintsIn(text: string): SpellHint[] {
  // A word that ends a heading or a line and begins the next one is not doubled.
  const hints = window.TintenkateLektorQuality?.localHints(text.trim().replaceAll('\n', ' ¶ ')) ?? [];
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

/** Empties the strip, for a text that has not been looked at yet. */
export const forgetSpellErrors = () => badgeList()?.replaceChildren(notChecked());

/** Shows and marks what the local rules find around the caret. In spite of its name it asks no model. */
export function runAiDudenSpellCheck() {
  const list = badgeList();
  if (flags.bookCheckRunning || !list) return;
  const { roots, text } = getLiveAnalysisContext(18, 4000);
  const hints = hintsIn(text).slice(0, MOST_HINTS);
  const none = el('span', { class: 'spell-empty-hint' }, 'Keine lokalen Hinweise · keine vollständige Prüfung');
  fill(list, ...(hints.length ? hints.slice(0, MOST_BADGES).map(badgeFor) : [none]));
  const items = hints.map(({ wrong, correct, reason }) => ({ word: wrong.trim(), correct, reason }));
  drawMarks('spelling', items, roots);
}
