import type { SheetNode } from '../../core/editor/published';
import { countsForBlock } from '../../core/model/published';
import { publish } from '../../lib/publish';
import { activeWorkId } from '../../lib/store/key-value';
import { germanNumber } from '../../lib/text';
import { byId, setText } from '../../lib/ui/dom';
import type { TintenkateSession } from '../../works/published';
import { blockText, type Counts, countDocument, countWords } from './count-document';
import { dailyTarget, percent } from './daily-goal';
import { writingDay } from './writing-time';

const TYPING_PAUSE = 400;

const textOf = new WeakMap<SheetNode, string>();

interface Counted {
  counts: Counts;
  work: string;
  doc: SheetNode | null;
  revision: number;
}

/** What was counted last, and what it was counted from. */
let last: Counted | null = null;

const liveDocument = () => window.EditorBridge?.getEditor()?.state.doc ?? null;
const isInChapterMode = () => !!window.TintenkateChapterMode?.isActive();

/** The plain text of the whole work. */
export function fullText(): string {
  if (isInChapterMode()) return window.ManuscriptCore?.getPlainText() ?? '';
  const doc = liveDocument();
  if (!doc) return plainSheetText();
  let text = textOf.get(doc);
  if (text === undefined) textOf.set(doc, (text = doc.children.map(blockText).join('\n\n')));
  return text;
}

/** The text of a sheet without editor, read from its elements. */
function plainSheetText(): string {
  const text = (node: Node): string =>
    node.nodeName === 'BR' ? '\n' : node.childNodes.length ? [...node.childNodes].map(text).join('') : (node.textContent ?? '');
  return (window.editors?.() ?? []).map(editor => [...editor.children].map(text).join('\n\n')).join('\n');
}

/** Counts what has changed since the last time. Null while the sheet doesn't hold a work's text. */
export function currentCounts(): Counts | null {
  const session = window.TintenkateSession;
  const work = session ? session.workId : activeWorkId();
  if (work === null) return null;
  const doc = liveDocument();
  const revision = window.__tintenkateUiRevision ?? 0;
  const isCounted = last?.work === work && last.revision === revision && last.doc === doc && doc && !isInChapterMode();
  if (isCounted) return last!.counts;
  const counts = countWork(doc);
  // Another book's words were not written today.
  if (last && last.work !== work) writingDay.moveStart(counts.words - last.counts.words);
  last = { counts, work, doc, revision };
  return counts;
}

function countWork(doc: SheetNode | null): Counts {
  if (isInChapterMode()) return countInChapterMode(doc);
  if (doc) return countDocument(doc);
  const text = fullText();
  return { words: countWords(text), chars: text.length };
}

/** The whole book as stored, but with the mounted section as it stands on the sheet: it is stored only some time later. */
function countInChapterMode(doc: SheetNode | null): Counts {
  const { getMetrics, getState } = window.ManuscriptCore!;
  const { words, chars: withGaps } = getMetrics();
  // The manuscript counts an empty line between its blocks, which nobody has written.
  const chars = withGaps - 2 * Math.max(0, (getState()?.blocks.length ?? 0) - 1);
  const stored = window.TintenkateChapterMode!.mountedBlocks()?.map(countsForBlock);
  if (!doc || !stored) return { words, chars };
  const now = countDocument(doc);
  return {
    words: words + now.words - stored.reduce((sum, counts) => sum + counts.textWords, 0),
    chars: chars + now.chars - stored.reduce((sum, counts) => sum + counts.chars, 0),
  };
}

/** Brings the figures in the document strip and beside the work's goal up to date, unless the author is typing. */
export function stats() {
  if (Date.now() - (window.lastKeystrokeTime ?? 0) < TYPING_PAUSE) {
    window.scheduleStats?.(TYPING_PAUSE);
    return;
  }
  const counts = currentCounts();
  if (!counts) return;
  const { words, chars } = counts;
  setText('docWords', `Wörter: ${germanNumber(words)}`);
  setText('docChars', `Zeichen: ${germanNumber(chars)}`);
  setText('goalMiniCount', `${germanNumber(words)} W.`);
  window.TintenkateWritingComfort?.refreshStatus();
  const today = writingDay.wordsToday(words);
  const target = dailyTarget();
  setText('todayWordsCount', `+${germanNumber(today)}`);
  setText('todayWordsTarget', germanNumber(target));
  const bar = byId('todayMiniBar');
  if (bar) bar.style.width = `${percent(today, target)}%`;
}

/** What was counted last when the sheet was locked; undefined while it is free. */
let beforeLock: Counted | null | undefined;

/**
 * Words typed right before a switch, an import or a restore still belong to the book that was open. What has become of that book when
 * the sheet is free again nobody has written.
 */
function countAroundLock({ lockedBy }: TintenkateSession) {
  if (!lockedBy === (beforeLock === undefined)) return;
  const before = beforeLock;
  currentCounts();
  const now = last;
  beforeLock = lockedBy ? now : undefined;
  if (!before || before.work !== now?.work || before.counts.words === now.counts.words) return;
  writingDay.moveStart(now.counts.words - before.counts.words);
  stats();
}

/** A restored backup becomes the open work by a reload, under the lock. */
function onPageHide() {
  if (last && (beforeLock || last.work !== activeWorkId())) writingDay.carryOver(last.counts.words);
}

export function installWordStatistics() {
  addEventListener('pagehide', onPageHide);
  window.TintenkateSession?.onChange(countAroundLock);
  publish({ fullText, countWords, stats });
}
