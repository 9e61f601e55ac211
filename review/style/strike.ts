/*
 * Strikes one filler word after the author has seen a preview and agreed. The occurrence is looked
 * up twice, before and after the question, because the text may change while the dialog is open.
 * Only when both contexts are equal is the word struck and the change saved.
 */
import { saveChange } from '../../frame/published';
import { refusesOtherWork, showJumpMissing } from '../desk/notices';
import { type OccurrenceContext, removeWordFromText } from './fillers';
import { clearStyleMarks, collectFillerOccurrences } from './occurrences';

/** Which occurrence of which filler word, counted from 0. */
export interface FillerPlace {
  word: string;
  index: number;
}

function question({ word, index }: FillerPlace, total: number, context: OccurrenceContext): string {
  const { before, match, after, cutBefore, cutAfter, inDialogue, sentenceStart } = context;
  // The excerpt is a text of its own, so the word begins in it at `before.length`, not at its
  // offset in the paragraph.
  const text = before + match + after;
  const framed = (excerpt: string) => `${cutBefore ? '…' : ''}${excerpt}${cutAfter ? '…' : ''}`;
  return [
    `Prüfstelle „${word}“ – Fundstelle ${index + 1} von ${total}`,
    `Vorher:\n${framed(text)}`,
    `Nachher:\n${framed(removeWordFromText(text, before.length, before.length + match.length, sentenceStart))}`,
    inDialogue && '⚠️ Diese Stelle steht in wörtlicher Rede. Solche Wörter gehören dort oft zur Stimme der Figur.',
    'Nur streichen, wenn das Wort hier keine inhaltliche Funktion hat.',
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** Shows what striking one occurrence would do, and does and saves it if the author agrees. True when the text has changed. */
export async function removeCurrentFillerOccurrence(place: FillerPlace, workId: string): Promise<boolean> {
  if (refusesOtherWork(workId)) return false;
  const occurrences = collectFillerOccurrences(place.word);
  const previewed = occurrences[place.index]?.context();
  // An index of -1 or one past the end finds nothing and ends here, before any question is asked.
  if (!previewed) return false;
  const message = question(place, occurrences.length, previewed);
  const agreed = await window.customConfirm?.('Diese Stelle wirklich streichen?', message, '✕ Streichen', 'Behalten', false, 'STIL');
  // Without a `customConfirm` the answer is undefined and counts as a refusal. The work is checked
  // again, as another one may have been opened meanwhile.
  if (!agreed || refusesOtherWork(workId)) return false;

  // Must come before collecting: in a sheet without editor it joins text nodes, and an occurrence
  // found earlier could hold a node that is gone.
  clearStyleMarks();
  const occurrence = collectFillerOccurrences(place.word)[place.index];
  if (!occurrence) return false;
  // The word alone proves nothing: every other occurrence reads the same.
  if (JSON.stringify(occurrence.context()) !== JSON.stringify(previewed) || !window.TintenkateSession?.mayCapture()) {
    void showJumpMissing('Die Textstelle wurde zwischenzeitlich verändert. Bitte erneut analysieren.');
    return false;
  }
  occurrence.strike();
  await saveChange();
  return true;
}
