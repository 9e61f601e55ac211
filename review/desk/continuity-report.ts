/*
 * Draws the result of a continuity scan: badges with counts, cards for the contradictions and a
 * folding list of the checks that passed. `renderContinuityReport` is called again with the same
 * report when another pillar is wanted; it replaces the container's content, while the counts keep
 * describing the whole report. The work's id travels from the report into each card's actions,
 * because the author may have opened another work since the scan.
 */
import { counted } from '../../lib/text';
import { byId, type Child, el, fill, setText, show } from '../../lib/ui/dom';
import type { ContinuityFindings, ContinuityIssue, ContinuityPassed } from './continuity-request';
import { findingAction, findingActions, findingClear } from './findings';
import { appendToWork, refusesOtherWork } from './notices';
import { jumpToLektorQuote } from './quote-jump';

/** The findings of a scan, and the work that they speak of. */
export interface ContinuityReport extends ContinuityFindings {
  workId: string;
  /** How much of the text was examined, as a line for the author. */
  read: string;
  /** Whether that was all of it. */
  isWhole: boolean;
}

/**
 * Its size also serves as the number of checks in the "Bestanden" badge, so a pillar added here
 * raises that count.
 */
const pillarLabels = new Map([
  ['char', '👤 Figur'],
  ['knowledge', '🧠 Wissen'],
  ['location', '🏰 Schauplatz'],
  ['time', '🕐 Zeit'],
  ['item', '🗡️ Item/Plot'],
]);

async function offerSolution(solution: string, workId: string) {
  // Asked before the dialog opens, so that nobody confirms a solution for a work that is no longer
  // meant. The id goes along with the text again afterwards, as the open work may change while the
  // dialog waits.
  if (refusesOtherWork(workId)) return;
  const question = `Möchtest du diesen Lösungsvorschlag ins Buch übernehmen?\n\n„${solution}“`;
  // Without `customConfirm` the answer is undefined, which counts as a no.
  const agreed = await window.customConfirm?.('Lösungsvorschlag', question, '✓ Übernehmen', 'Abbrechen', false, 'KONTINUITÄT');
  if (agreed) appendToWork(` ${solution} `, workId, 'KONTINUITÄT');
}

function issueCard({ pillar, severity, target, page, quote, issue, solution }: ContinuityIssue, workId: string) {
  // Whatever is not "critical" gets the yellow look of a warning.
  const isCritical = severity === 'critical';
  return el(
    'article',
    { class: `continuity-issue ${isCritical ? 'critical' : 'warning'}` },
    el(
      'header',
      { class: 'finding-head' },
      el('span', {}, `${isCritical ? '🔴' : '🟡'} ${pillarLabels.get(pillar) ?? '⚠️'}: `, el('b', {}, target)),
      el('span', { class: 'finding-page' }, `Seite ${page || 1}`),
    ),
    el('p', {}, issue),
    quote ? el('blockquote', { class: 'finding-quote' }, `„${quote}“`) : null,
    findingActions(
      quote || target ? findingAction('📍 Zum Text', () => jumpToLektorQuote(quote || target, workId)) : null,
      solution ? findingAction('💡 Lösung', () => offerSolution(solution, workId)) : null,
    ),
  );
}

function passedChecks(passed: readonly ContinuityPassed[], open: boolean) {
  const entry = ({ pillar, target, summary }: ContinuityPassed) =>
    el(
      'div',
      {},
      el('span', {}, `✓ ${pillarLabels.get(pillar) ?? 'Prüfung'}: `, el('b', {}, target || 'Bestanden')),
      el('small', {}, summary || 'Keine Unstimmigkeiten festgestellt.'),
    );
  const arrow = el('span', { 'aria-hidden': 'true' }, '▼');
  const summary = el(
    'summary',
    {},
    '🟢 ',
    el('b', {}, counted(passed.length, 'bestandene Prüfung', 'bestandene Prüfungen')),
    ' einsehen ',
    arrow,
  );
  // Unfolded from the start when there are no issues above it, since it is then all there is to
  // see.
  return el('details', { class: 'continuity-passed', open }, summary, ...passed.map(entry));
}

function findings(report: ContinuityReport, filter: string): Child[] {
  // Judged before filtering: nothing found at all is a result, while an empty pillar only gets a
  // small line below. The heading speaks of a passed check only if the whole text was read.
  if (!report.issues.length && !report.passed.length) {
    const text = 'Keine Widersprüche bei Figuren, Wissensständen, Schauplätzen, Zeitangaben oder Gegenständen gefunden.';
    return [findingClear(report.isWhole ? '🟢 5-Säulen-Prüfung bestanden!' : '🟢 Im gelesenen Teil fand sich nichts.', text)];
  }
  const isShown = ({ pillar }: { pillar: string }) => filter === 'all' || pillar === filter;
  const issues = report.issues.filter(isShown);
  const passed = report.passed.filter(isShown);
  if (!issues.length && !passed.length) return [el('small', {}, 'Keine Meldungen in dieser Säule.')];
  // The comparison with 0 leaves `false` for an empty list, where the bare length would put the
  // number 0 among the children.
  return [...issues.map(issue => issueCard(issue, report.workId)), passed.length > 0 && passedChecks(passed, !issues.length)];
}

function openPassedChecks() {
  // Looked up at the click, since each drawing replaces the element. It is missing when the chosen
  // pillar has no passed checks.
  const checks = document.querySelector<HTMLDetailsElement>('.continuity-passed');
  if (!checks) return;
  checks.open = true;
  checks.scrollIntoView({ behavior: 'smooth', block: 'start' });
}

/** Draws the counts of the whole report and the findings of one pillar, or of "all". */
export function renderContinuityReport(report: ContinuityReport, filter: string) {
  const container = byId('continuityReportContainer')!;
  const count = (severity: string) => report.issues.filter(issue => issue.severity === severity).length;
  const [critical, warnings] = [count('critical'), count('warning')];
  setText('countCrit', `🔴 ${critical} Kritisch`);
  setText('countWarn', `🟡 ${counted(warnings, 'Warnung', 'Warnungen')}`);
  // Three passed checks show 3. With none listed, a whole text without issues shows 5, one for
  // each pillar; a text read in part, or one with issues, shows 0.
  setText('countOk', `🟢 ${report.passed.length || (report.isWhole && !report.issues.length ? pillarLabels.size : 0)} Bestanden`);
  // Runs at each drawing, but the browser ignores a listener that is already registered. This
  // depends on handing over the same named function; an inline arrow function would pile up.
  byId('countOk')?.addEventListener('click', openPassedChecks);
  show(byId('continuityStatusBadges'));
  show(byId('continuityFilterRow'));
  fill(container, el('small', {}, report.read), ...findings(report, filter));
}
