/*
 * Runs the style analysis for the open work and shows its figures, hints and filler words. A run
 * reads the selection or the sheet, counts it in small steps, and stores the outcome in `shown`,
 * from which the list is drawn. Choosing a filter only draws that list again, without a new count.
 * After a strike in the navigator the sheet is analysed afresh. Since the author can switch works
 * during a run, its work id is fixed at the start and checked before anything is shown.
 */
import { selectedPassage } from '../../ai/published';
import { Pace, yieldToBrowser } from '../../lib/async/pause';
import { RequestGuard } from '../../lib/async/request-guard';
import { activeWorkId } from '../../lib/store/key-value';
import { busy } from '../../lib/ui/busy';
import { byId, type Child, el, fill, setText, show } from '../../lib/ui/dom';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { bindReport, findingClear } from '../desk/findings';
import { tell } from '../desk/notices';
import { readSheetText } from '../desk/sheet-text';
import { analyseStyle, type StyleAnalysis } from './analysis';
import { styleFigures } from './figures';
import { hintCards } from './hint-list';
import type { StyleIssue } from './hints';
import { FillerNavigator } from './navigator';
import { clearStyleMarks } from './occurrences';
import type { FillerPlace } from './strike';

type Filter = 'all' | 'filler' | StyleIssue['type'];

/**
 * The outcome last shown, kept with its work's id so that the cards still refer to that work when
 * a filter redraws them.
 */
interface Shown {
  workId: string;
  issues: StyleIssue[];
  /** Null for a text without filler words. */
  navigator: FillerNavigator | null;
}

/** The filter that a click on each figure's card chooses. */
const shortcuts: Record<string, Filter> = { metricPassive: 'passive', metricFillers: 'filler', metricFlesch: 'long', metricDialog: 'all' };

const analyses = new RequestGuard();
let shown: Shown | undefined;
let activeStyleFilter: Choice<Filter> | undefined;

function wireFilters(row: HTMLElement): Choice<Filter> {
  const choice = filterPills<Filter>(row, { attribute: 'data-stylefilter', onChoose: renderStyleIssuesList });
  for (const [id, filter] of Object.entries(shortcuts)) {
    const card = byId(id)?.closest('.style-metric-card');
    card?.addEventListener('click', () => {
      choice.choose(filter);
      row.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    });
  }
  return choice;
}

/**
 * Praise needs both no hints and no filler words. If just the chosen filter is empty, a small
 * remark says so instead. The navigator appears only under "all" and "filler".
 */
function findings({ workId, issues, navigator }: Shown, filter: Filter): Child[] {
  if (!issues.length && !navigator) {
    return [
      findingClear('🟢 Hervorragender Stil!', 'Keine störenden Passivkonstruktionen, Bandwurmsätze oder gehäuften Füllwörter gefunden.'),
    ];
  }
  const overview = (filter === 'all' || filter === 'filler') && navigator?.element;
  const hints = issues.filter(({ type }) => filter === 'all' || type === filter);
  return overview || hints.length ? [overview, ...hintCards(hints, workId)] : [el('small', {}, 'Keine Bremsen in dieser Kategorie.')];
}

/**
 * Does nothing until a first analysis has set `shown`, and takes "all" while no filter row has
 * been wired.
 */
function renderStyleIssuesList() {
  const container = byId('styleIssuesContainer');
  if (container && shown) fill(container, ...findings(shown, activeStyleFilter?.value ?? 'all'));
}

function showFigures(analysis: StyleAnalysis) {
  const figures = styleFigures(analysis);
  for (const [id, text] of Object.entries(figures)) setText(id, text);
  byId('rhythmBarShort')?.style.setProperty('width', figures.pctShort);
  byId('rhythmBarMedium')?.style.setProperty('width', figures.pctMed);
  byId('rhythmBarLong')?.style.setProperty('width', figures.pctLong);
  for (const id of ['styleMetricsGrid', 'styleRhythmWrap', 'styleIssuesFilterRow']) show(byId(id));
  const row = byId('styleIssuesFilterRow');
  // Wired once and then kept: a second wiring would add another click listener to each card, and
  // the chosen filter outlasts a new analysis.
  if (row) activeStyleFilter ??= wireFilters(row);
}

/** Analyses a text of the open work and shows the outcome; with `reopen` the navigator goes on at that place. */
async function analyse(source: string | Promise<string>, reopen?: FillerPlace) {
  // Read before the text is awaited, so that a switch of works in the meantime is noticed below.
  const workId = activeWorkId();
  const text = await source;
  if (!text.trim() || text.length < 10) return void tell('Kein Text', 'Bitte schreibe zuerst Text in dein Manuskript.', '⚠️', 'STILANALYSE');
  const isCurrent = analyses.begin(workId);
  await yieldToBrowser();
  const pace = new Pace();
  const analysis = await analyseStyle(text, () => pace.next());
  await yieldToBrowser();
  // An outcome that has been overtaken, or that has fewer than five words, is dropped without a
  // message; what was shown before stays.
  if (!isCurrent(activeWorkId()) || analysis.words < 5) return;

  const { issues, fillers } = analysis;
  // Reads the whole sheet again, even if the first run covered only a selection, and does nothing
  // once another work is open.
  const afterStrike = (place: FillerPlace) => activeWorkId() === workId && analyse(readSheetText(), place);
  // Must be set before `renderStyleIssuesList`, which draws from it.
  shown = { workId, issues, navigator: fillers.length ? new FillerNavigator(fillers, workId, afterStrike) : null };
  bindReport('runStyleCockpitBtn', workId);
  showFigures(analysis);
  clearStyleMarks();
  renderStyleIssuesList();
  // Striking the last occurrence removes the word from the new count, and then there is no place
  // to reopen.
  if (reopen && fillers.some(({ word }) => word === reopen.word)) shown.navigator?.openFillerWord(reopen);
}

/** Measures the selection, or else the whole sheet, by rules alone: nothing is sent anywhere. */
export async function runFullStyleAnalysis() {
  // An empty selection also falls back to the whole sheet.
  const text = selectedPassage()?.text || readSheetText();
  await busy(byId<HTMLButtonElement>('runStyleCockpitBtn'), null, () => analyse(text));
}
