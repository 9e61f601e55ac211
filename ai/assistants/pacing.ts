/*
 * Rates the pace of the book's chapters and draws it as a curve, by two routes that end in the
 * same chart. Opening the modal scores chapter after chapter locally; the button sends the same
 * kind of chapter list to a model, group by group, and redraws with the rows that come back. Each
 * route reads the manuscript afresh when it starts. The two listeners at the end are attached as
 * soon as the module loads.
 */
import { runsText } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { activeWorkId } from '../../lib/store/key-value';
import { counted, plainTitle } from '../../lib/text';
import { byId } from '../../lib/ui/dom';
import { openModal } from '../../lib/ui/modal';
import { bookBlocks } from '../manuscript-text';
import { AiTool } from '../tool';
import { drawPacing, fitCurve } from './pacing-chart';
import { type ChapterText, localRow, modelRows, PACING_SYSTEM_PROMPT, type PacingRow, pacingPrompt } from './pacing-scores';

/** A local model has no room for the beginnings of all chapters of a novel at once. */
const CHAPTERS_PER_REQUEST = 20;

const tool = new AiTool();
const button = byId<HTMLButtonElement>('pacingAiAnalyzeBtn');

/** Title pages and a heading alone, such as that of a part, have no pace. */
function chaptersWithText(): ChapterText[] {
  const blocks = bookBlocks();
  const textOf = (start: number, end: number) => blocks.slice(start, end).map(block => runsText(block.runs));
  // A chapter needs at least one block that isn't a heading and holds more than spaces; an h1
  // followed by a blank paragraph is left out.
  const hasText = (start: number, end: number) =>
    blocks.slice(start, end).some(({ type, runs }) => !/^h\d$/.test(type) && runsText(runs).trim());
  // Numbers are given after filtering, so they count only the chapters that remain: front matter,
  // a bare part heading and two chapters give 1 and 2.
  return (window.ManuscriptCore?.listChapters() ?? [])
    .filter(({ start, end, isFrontMatter }) => !isFrontMatter && hasText(start, end))
    .map(({ title, start, end }) => ({ title: plainTitle(title), text: textOf(start, end).join('\n').trim() }))
    .map(({ title, text }, index) => ({ number: index + 1, title: title || `Kapitel ${index + 1}`, text }));
}

function say(text: string, isBad = false) {
  const line = byId('pacingAiStatus');
  // An empty text hides the line, which is how say('') clears it.
  if (line) Object.assign(line, { textContent: text, hidden: !text }).classList.toggle('is-bad', isBad);
}

/** Scores the whole book without a model and shows the curve. */
export async function openPacingCurve() {
  // The loop awaits after each chapter, so another work can become active meanwhile. The rows then
  // belong to the old one and are dropped.
  const workId = activeWorkId();
  const pace = new Pace();
  const rows: PacingRow[] = [];
  for (const chapter of chaptersWithText()) {
    rows.push(localRow(chapter));
    await pace.next();
  }
  if (activeWorkId() !== workId) return;
  if (!rows.length) {
    return window.customAlert?.('Kein Text', 'Bitte schreibe zuerst Text in dein Buch, um eine Pacing-Kurve zu berechnen.', '📈', 'PACING');
  }
  if (!button?.disabled) say('');
  openModal(byId('pacingHeatmapModal')!, { focus: byId('closePacingModalBtn') });
  drawPacing(rows);
}

async function analyseWithModel() {
  const chapters = chaptersWithText();
  if (!chapters.length) return;
  await tool.run({
    button,
    busyText: '⏳ Analysiere…',
    async ask(ask, isWanted) {
      const rows: PacingRow[] = [];
      let failure: unknown;
      // With 45 chapters the groups start at 0, 20 and 40, and the last one reads "Kapitel 41 bis
      // 45 von 45".
      for (let start = 0; start < chapters.length; start += CHAPTERS_PER_REQUEST) {
        const some = chapters.slice(start, start + CHAPTERS_PER_REQUEST);
        say(`Die KI liest Kapitel ${start + 1} bis ${start + some.length} von ${chapters.length} …`);
        // A function and not a promise, because a failed group is asked a second time, provided
        // the answer is still wanted. After that its error is kept and the loop goes on.
        const read = async () => modelRows(await ask('lektor', pacingPrompt(some), PACING_SYSTEM_PROMPT), some);
        // One bad answer doesn't cost the good ones; what is missing shows in the count.
        const found = await read()
          .catch(error => (isWanted() ? read() : Promise.reject(error)))
          .catch(error => void (failure = error));
        rows.push(...(found ?? []));
      }
      // Errors count only when no group brought a row; of several, the last one is thrown.
      if (!rows.length) throw failure;
      return rows;
    },
    show(rows, cutOff) {
      drawPacing(rows);
      const read = `Einschätzung der KI für ${rows.length} von ${counted(chapters.length, 'Kapitel', 'Kapiteln')}, jeweils nach ihrem Anfang.`;
      say(`${read} ${cutOff()}`.trim());
    },
    fail(message, error) {
      console.warn('KI Pacing Fallback:', error);
      say(`❌ ${message} Die Kurve bleibt, wie sie war.`, true);
    },
    drop: () => say(''),
  });
}

button?.addEventListener('click', analyseWithModel);
addEventListener('resize', fitCurve);
