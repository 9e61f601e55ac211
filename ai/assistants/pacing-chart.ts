/** Draws the scores of the chapters: curve, diagnosis and cards. */
import { germanNumber } from '../../lib/text';
import { byId, type Child, el, fill, setText, svg } from '../../lib/ui/dom';
import { bandOf, diagnose, type PacingRow } from './pacing-scores';

const MARGIN = 40;
/**
 * The y of the lowest score, and the base line of the filled area.
 */
const FLOOR = 145;

/**
 * Needs at least one row, because the area is closed at the first point.
 */
function curve(rows: readonly PacingRow[]): SVGElement {
  // Gives each chapter 85 units but never goes below 500: five chapters get 500, six get 510.
  const width = Math.max(500, 85 * rows.length);
  // A single chapter is centred, which also avoids dividing by zero. Three chapters in a width of
  // 500 stand at x = 40, 250 and 460. Score 1 lies at y = 145 and score 10 at y = 25, the lowest
  // and highest guide lines.
  const points = rows.map((row, index) => ({
    row,
    x: rows.length === 1 ? width / 2 : MARGIN + (index * (width - 2 * MARGIN)) / (rows.length - 1),
    y: FLOOR - ((row.score - 1) / 9) * 120,
  }));
  // Both control points lie halfway between two chapters, one at the old height and one at the
  // new. The curve thus leaves and reaches each point level and never swings beyond the scores.
  // From (40, 145) to (250, 25) the step is “C145 145 145 25 250 25”.
  const steps = points.map(({ x, y }, index) => {
    const before = points[index - 1];
    return before ? `C${(before.x + x) / 2} ${before.y} ${(before.x + x) / 2} ${y} ${x} ${y}` : `M${x} ${y}`;
  });
  const line = steps.join('');
  const stop = (band: string, offset: number, opacity: number) => svg('stop', { class: band, offset, 'stop-opacity': opacity });
  // The area reuses the line, drops to the floor at the last point and runs back below the first.
  const drawing = svg(
    'svg',
    { class: 'pacing-svg', viewBox: `0 0 ${width} 170`, preserveAspectRatio: 'none', role: 'img', 'aria-label': 'Pacing-Kurve' },
    svg('linearGradient', { id: 'pacingArea', x2: 0, y2: 1 }, stop('climax', 0, 0.26), stop('medium', 0.5, 0.16), stop('calm', 1, 0.06)),
    ...[25, 85, FLOOR].map(y => svg('line', { class: 'pacing-guide', x1: MARGIN, x2: width - MARGIN, y1: y, y2: y })),
    svg('path', { fill: 'url(#pacingArea)', d: `${line}V${FLOOR}H${points[0]!.x}Z` }),
    svg('path', { class: 'chart-line', d: line }),
    ...points.map(({ row, x, y }) =>
      svg(
        'g',
        { class: `pacing-point ${bandOf(row.score)}` },
        svg('circle', { cx: x, cy: y, r: 6 }),
        svg('text', { class: 'pacing-score', x, y: y - 10 }, row.score, svg('tspan', {}, '/10')),
        svg('text', { x, y: 164 }, svg('tspan', {}, 'Kap. '), row.chapter),
      ),
    ),
  );
  drawing.style.setProperty('--wide', String(width));
  return drawing;
}

/** Narrows the curve to the dialog as far as its labels bear; beyond that it scrolls. */
export function fitCurve() {
  const container = byId('pacingGraphContainer');
  const drawing = container?.querySelector('svg');
  // A hidden container has no width, so the curve can be fitted only while the dialog is laid out.
  if (!container?.clientWidth || !drawing) return;
  const room = container.clientWidth - 2 * Number.parseFloat(getComputedStyle(container).paddingLeft) - 1;
  // With 850 units of room, 20 chapters are 1700 wide and give 2, while 40 chapters would give 4
  // and are held at 3.5. A curve that fits stays at 1 and is not stretched.
  const squeeze = Math.min(3.5, Math.max(1, drawing.viewBox.baseVal.width / room));
  drawing.style.setProperty('--squeeze', String(squeeze));
  drawing.classList.toggle('is-dense', squeeze > 2);
}

/**
 * Without a pair the rhythm is praised; diagnose() reports the first pair at most.
 */
function verdict(calmPair?: readonly [number, number]): Child[] {
  if (!calmPair) {
    return [
      '✓ ',
      el('b', {}, 'Sehr ausgewogene Rhythmik:'),
      ' Ruhige und spannende Passagen wechseln sich ab, sodass der Leser gefesselt bleibt.',
    ];
  }
  return [
    '⚠️ ',
    el('b', {}, `Achtung bei Kapitel ${calmPair.join(' & ')}:`),
    ' Zwei ruhige Kapitel hintereinander können den Lesefluss verlangsamen. Überlege, einen kleinen Konflikt einzubauen. ',
  ];
}

/**
 * The pill shows just the first word of the tempo: “Dynamisch & Ausgewogen” becomes “Dynamisch”.
 * The separator appears only with a critique.
 */
function card({ title, wordCount, score, pacing, emotion, critique }: PacingRow) {
  return el(
    'div',
    { class: `pacing-chap-card ${bandOf(score)}` },
    el(
      'div',
      { class: 'pacing-chap-head' },
      el('span', {}, el('b', {}, `§ ${title}`), ' ', el('small', {}, `(${germanNumber(wordCount)} W.)`)),
      el('span', { class: 'pacing-score-pill' }, `Stufe ${score} / 10 · ${pacing.split(/\s/)[0]}`),
    ),
    el('p', {}, el('b', {}, 'Stimmung:'), ` ${emotion}`, critique && ' · ', el('i', {}, critique)),
  );
}

/** Takes at least one row. */
export function drawPacing(rows: readonly PacingRow[]) {
  const { average, calmPair } = diagnose(rows);
  fill(byId('pacingGraphContainer')!, curve(rows));
  setText('pacingDiagnosisTitle', `📊 Gesamt-Pacing: Ø ${average} / 10`);
  const tempo = el('b', {}, `${average} / 10`);
  fill(byId('pacingDiagnosisText')!, 'Der Roman hat ein durchschnittliches Tempo von ', tempo, '. ', ...verdict(calmPair));
  fill(byId('pacingChaptersList')!, ...rows.map(card));
  // Comes after the curve has been put into the container, where fitCurve() looks for it.
  fitCurve();
}
