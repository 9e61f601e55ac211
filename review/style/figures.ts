/*
 * Turns the counts of a style analysis into the display strings of the cockpit. Shares are taken
 * from the word and sentence totals, rounded, and then put into words by thresholds. It keeps no
 * state; a caller must make sure `words` isn't 0, since several figures divide by it.
 */
import { counted, germanDecimal } from '../../lib/text';
import type { FillerStat, StyleAnalysis } from './analysis';

/** How many filler words there are in all. */
export const fillerTotal = (fillers: readonly FillerStat[]) => fillers.reduce((sum, { count }) => sum + count, 0);

/**
 * Each bound belongs to the upper band: 55 is still "Flüssig", 54 already "Anspruchsvoll".
 */
const easeInWords = (ease: number) =>
  ease >= 70 ? 'Sehr leicht' : ease >= 55 ? 'Flüssig' : ease >= 35 ? 'Anspruchsvoll' : 'Verschachtelt';
const dialogueInWords = (share: number) => (share > 55 ? 'Sehr dialogreich' : share < 20 ? 'Beschreibend' : 'Ausgewogen');

/** The texts of the cockpit's figures by the ids of their elements, for a text that has words. */
export function styleFigures({ words, syllables, dialogueWords, sentences, issues, fillers }: StyleAnalysis) {
  // At least 1, so that the divisions below stay finite when no sentence was counted.
  const sentenceCount = Math.max(1, sentences.short + sentences.medium + sentences.long);
  const sentenceLength = words / sentenceCount;
  // Flesch's reading ease in its German form.
  const ease = Math.min(100, Math.max(0, Math.round(180 - sentenceLength - 58.5 * (syllables / words))));
  const dialogue = Math.round((dialogueWords / words) * 100);
  const passives = issues.filter(({ type }) => type === 'passive').length;
  const short = Math.round((sentences.short / sentenceCount) * 100);
  const medium = Math.round((sentences.medium / sentenceCount) * 100);
  // The long share is what the other two leave, so thirds give 33, 33 and 34. Rounding can
  // overshoot: 12.5 and 87.5 become 13 and 88, hence the floor at 0.
  return {
    metricFlesch: String(ease),
    metricFleschText: easeInWords(ease),
    metricDialog: `${dialogue} %`,
    metricDialogText: dialogueInWords(dialogue),
    metricPassive: `${passives}x`,
    metricPassiveText: passives ? counted(passives, 'Satz', 'Sätze') : 'Sehr aktiv',
    metricFillers: `${germanDecimal((fillerTotal(fillers) / words) * 100)} %`,
    metricFillersText: counted(fillerTotal(fillers), 'Prüfstelle', 'Prüfstellen'),
    pctShort: `${short}%`,
    pctMed: `${medium}%`,
    pctLong: `${Math.max(0, 100 - short - medium)}%`,
    avgSentenceLen: `Ø ${Math.round(sentenceLength)} W. / Satz`,
  };
}
