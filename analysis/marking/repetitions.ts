import { byId, el, fill } from '../../lib/ui/dom';
import { flags } from '../book-check/book-check';
import { openRepetitionSynonymPopover } from '../popover/word-popovers';
import { ignoredWords } from '../words/ignore-lists';
import { type Repetition, WordCount } from '../words/word-count';
import { badgeElement, notChecked } from './badges';
import { getLiveAnalysisContext } from './live-window';
import { drawMarks } from './marks';

const MOST_WORDS = 4;
const SHORTEST_TEXT = 5;

const badgeList = () => byId('repetitionBadgesList');

function badgeFor({ word, count }: Repetition) {
  return badgeElement({
    kind: 'repetition',
    word,
    attributes: { class: 'rep-word-badge', 'data-word': word },
    face: [el('span', {}, '🔁 ', el('b', {}, word)), el('span', { class: 'rep-count-pill' }, `${count}x`)],
    ignore: { class: 'v53-ignore-rep tk-plain', title: 'Diese Wortwiederholung für dieses Werk ausblenden' },
    openPopover: (anchor, pointer) => void openRepetitionSynonymPopover(word, anchor, pointer),
  });
}

/** Fills the strip with these words; without any it says so. */
function showRepetitions(repetitions: readonly Repetition[]) {
  const list = badgeList();
  if (list) fill(list, ...repetitions.map(badgeFor), !repetitions.length && el('span', { class: 'rep-empty-hint' }, '✓ Keine'));
}

/** Empties the strip, for a text that has not been looked at yet. */
export const forgetRepetitions = () => badgeList()?.replaceChildren(notChecked());

/**
 * Shows and marks the most repeated words around the caret. The badges count the cut text, the marks cover its whole blocks, so there
 * may be more marks than a badge says.
 */
export function runRepetitionScan() {
  if (flags.bookCheckRunning || !badgeList()) return;
  const { roots, text } = getLiveAnalysisContext(18, 7000);
  if (!text.trim() || text.length < SHORTEST_TEXT) return showRepetitions([]);
  const repetitions = new WordCount(ignoredWords('repetition')).add(text).repeated().slice(0, MOST_WORDS);
  showRepetitions(repetitions);
  const words = repetitions.map(({ word }) => ({ word }));
  drawMarks('repetition', words, roots);
}
