import { drawInitials, drawSigns, type SheetBlock } from '../../core/editor/published';
import { nextTask, Pace, yieldToBrowser } from '../../lib/async/pause';
import { keepNumbers } from '../../lib/text';
import { alignTabs, areWordsDivided, booksetDefaults, keepLinesAboveText, markCaptions } from '../../typesetting/published';
import { openTitle } from '../../works/published';
import { contentKey, layoutKey, sheetTypography } from '../book-state';
import type { PreviewBuildProgress, PreviewPage } from '../published';
import { familiesIn, fontsReady, picturesReady } from '../ready';
import { hasLongTitle, loadHyphenation } from './hyphens';
import { isChapter, isSecondLine, type PageRules } from './page-start';
import { drawHeads, fillPage, previewPages } from './pages';
import { type MadePage, type PageOrigin, type PagesSoFar, paginate } from './paginate';
import { markAround } from './pictures';
import { BlockSupply, buildSource, markSecondLines, readSource } from './source';
import { placeContents } from './title-pages';
import { Typesetter } from './typesetter';

export interface BuildResult {
  pages: number;
  /** False when another build, or the way back to the sheet, ended this one before the last page stood. */
  complete: boolean;
}

/** What the present pages were made of; null while they are incomplete. */
let built: {
  layout: string;
  families: ReadonlySet<string>;
  sheetBlocks: readonly SheetBlock[] | null;
  otherParts: string;
  joined: readonly number[];
  origins: readonly (PageOrigin | null)[];
} | null = null;

const log = { fullBuilds: 0, cacheHits: 0, lastMs: null as number | null, lastPages: 0, lastMode: 'noch nicht geöffnet' };
export const buildLog = () => ({ ...log });

/** The pages of another work are of no use any more. */
export function forgetPages() {
  built = null;
  document.getElementById('pagePreviewStack')?.replaceChildren();
  window.TintenkatePageNavigation?.afterBuild();
}

/** Before the view is shown: pages of which none can be kept would be styled only to be thrown away. */
export function forgetOutdatedPages() {
  const key = window.lastPreviewCacheKey;
  if (!built || !key || (!built.sheetBlocks && key !== contentKey())) forgetPages();
}

/** How many pages stand, when they are still those of the book as it is now; else null. */
export function currentPageCount(): number | null {
  const stack = document.getElementById('pagePreviewStack');
  return stack && isUpToDate(stack, sheetTypography(), contentKey()) ? previewPages().length : null;
}

const isUpToDate = (stack: HTMLElement, typography: string, content: string) =>
  !!built && window.lastPreviewCacheKey === content && built.layout === layoutKey(stack, typography, built.families);

/** So many are shown as soon as they stand: they fill the bird's-eye view. */
const firstPages = 6;
/** Milliseconds for which finished pages are kept back at most. */
const longestBatch = 1000;

/** Between two slices the window can draw and take input. An export has the window for itself and waits less often. */
const slice = () => (window.__tkPreviewFastExport ? 250 : 40);
/** Milliseconds by which a slice may go on, to end at a good moment. */
const overtime = 30;

/**
 * Lays the book out in pages, or keeps those that still hold. Raising `__tkPreviewBuildTokenV1` ends it at its next pause, and so
 * does hiding the page view, in which nothing can be measured.
 */
export async function layOutBook(): Promise<BuildResult> {
  const started = performance.now();
  const token = (window.__tkPreviewBuildTokenV1 ?? 0) + 1;
  window.__tkPreviewBuildTokenV1 = token;
  const stack = document.getElementById('pagePreviewStack');
  if (!stack) return { pages: 0, complete: false };
  const isCurrent = () => window.__tkPreviewBuildTokenV1 === token && stack.getClientRects().length > 0;
  const finish = (lastMode: string): BuildResult => {
    drawHeads();
    const pages = previewPages().length;
    Object.assign(log, { lastMs: Math.round(performance.now() - started), lastPages: pages, lastMode });
    window.TintenkatePageNavigation?.afterBuild();
    return { pages, complete: true };
  };

  const typography = sheetTypography();
  const content = contentKey();
  if (!window.lastPreviewCacheKey) built = null;
  if (isUpToDate(stack, typography, content)) {
    log.cacheHits++;
    report({ pages: previewPages().length, blocks: 1, totalBlocks: 1, phase: 'cache' });
    return finish('Cache (kein Neusatz)');
  }

  window.TintenkatePageNavigation?.beforeBuild();
  const { supply, titlePagesEnd, ...book } = await readBook(typography);
  if (!isCurrent()) return { pages: 0, complete: false };
  const layout = layoutKey(stack, typography, book.families);
  const isSameLayout = built?.layout === layout && built.otherParts === book.otherParts;
  const origins = isSameLayout ? reusable(built!.origins, firstChange(built!, book)) : [];
  built = null;

  const start = origins.pop();
  const kept = previewPages().slice(0, origins.length);
  stack.replaceChildren(...kept);
  const rules = pageRules();
  if (start) supply.skipTo(start.block);
  const typesetter = new Typesetter(stack, typography, supply, rules);
  try {
    let measured: MadePage[] = [];
    let finished: PreviewPage[] = [];
    const fillMeasured = () => {
      for (const { page, content } of measured) fillPage(page, content);
      finished.push(...measured.map(({ page }) => page));
      measured = [];
      typesetter.cleared();
    };
    let sliceEnd = performance.now() + slice();
    let batchEnd = performance.now() + longestBatch;
    for (const made of paginate(typesetter, rules, typography, { ...soFar(kept, supply.breaksBefore), titlePagesEnd })) {
      measured.push(made);
      origins.push(made.origin);
      const late = performance.now() - sliceEnd;
      const isDue = late >= (typesetter.isRunningOut ? 0 : overtime) || (origins.length === firstPages && !window.__tkPreviewFastExport);
      if (isDue || typesetter.mustClear) fillMeasured();
      if (!isDue) continue;
      report({ pages: origins.length, blocks: typesetter.position, totalBlocks: supply.total, phase: 'layout' });
      // Every page in the view makes each frame dearer, so after the first ones they join it in few large batches.
      const shown = origins.length - finished.length;
      if (shown <= firstPages || performance.now() > batchEnd) {
        stack.append(...finished);
        finished = [];
        batchEnd = performance.now() + longestBatch;
        announcePages(origins.length);
      }
      await (shown ? nextTask() : yieldToBrowser());
      if (!isCurrent()) return { pages: origins.length, complete: false };
      sliceEnd = performance.now() + slice();
    }
    fillMeasured();
    stack.append(...finished);
  } finally {
    typesetter.close();
  }
  built = { ...book, layout, origins };
  window.lastPreviewCacheKey = content;
  log.fullBuilds++;
  return finish('vollständig/teilweise neu gesetzt');
}

/** The blocks to lay out, with everything there that decides how much room they take. In a long book each step stops the window for a moment. */
async function readBook(typography: string) {
  const { parts, sheetBlocks } = readSource();
  await nextTask();
  const { box, blocks } = await buildSource(parts);
  await nextTask();
  const titlePagesEnd = placeContents(blocks, openTitle());
  const sections = [...box.querySelectorAll(':scope > [data-v48-kind]')].map(part => part.outerHTML);
  // Before `keepLinesAboveText`: lines that are kept with the next one don't count among those from which a caption is told.
  const captioned = markCaptions(blocks).map(picture => Number(picture.dataset.tk2DocIndex));
  const rules = pageRules();
  keepLinesAboveText(blocks, { signs: rules.keepSceneDividerWithNext, titles: rules.keepHeadingWithNext });
  const otherParts = [...sections, mainTextStart(box), titlePagesEnd, ...alignTabs(blocks)].join();
  const families = familiesIn(box).add(/font-family: ([^;]+)/.exec(typography)?.[1] ?? 'serif');
  const topSpace = Math.max(0, Number(window.TintenkateBookset?.settings.chapterTopSpaceMm) || 0);
  const present = blocks.filter(block => block instanceof HTMLElement);
  const hyphenate = areWordsDivided() || present.some(hasLongTitle) ? await loadHyphenation(areWordsDivided()) : null;
  const pace = new Pace(40);
  for (const block of present) {
    // A picture begins to load here, which takes its time.
    document.adoptNode(block);
    await pace.next();
  }
  await Promise.all([fontsReady(families), picturesReady(present)]);
  const joined = [...markSecondLines(blocks, titlePagesEnd), ...captioned].toSorted((one, other) => one - other);
  // On a title page that the author has set by hand, her name may stand above the title, with room between them.
  const title = present.find(isChapter);
  const supply = new BlockSupply(blocks, block => {
    if (isChapter(block)) block.style.marginTop = isSecondLine(block) && block !== title ? '0' : `${topSpace}mm`;
    drawInitials(block);
    drawSigns(block);
    markAround(block);
    if (block.querySelector('sup')) block.innerHTML = keepNumbers(block.innerHTML);
    hyphenate?.(block);
  });
  return { supply, titlePagesEnd, families, otherParts, joined, sheetBlocks };
}

const mainTextStart = (box: Element) => box.querySelector(':scope > [data-v48-matter=main]')?.getAttribute('data-tk2-doc-index');

function announcePages(count: number) {
  window.TintenkatePageNavigation?.onPageAdded();
  try {
    window.__tkBirdEyeOnPage?.(count + 1);
  } catch (error) {
    console.warn('[Seitenansicht] Vogelperspektive:', error);
  }
}

function pageRules(): PageRules {
  const rules = window.TintenkateBookset?.settings ?? booksetDefaults;
  return { ...rules, mainTextStartsRight: window.TintenkateBookMatter?.load().mainTextStartsRight ?? true };
}

function report(progress: Omit<PreviewBuildProgress, 'percent'>) {
  const percent = progress.phase === 'cache' ? 88 : 8 + Math.round(78 * (progress.blocks / Math.max(1, progress.totalBlocks)));
  try {
    window.__tkOnPreviewBuildProgress?.({ ...progress, percent });
  } catch (error) {
    console.warn('[Seitenansicht] Fortschritt:', error);
  }
}

interface Blocks {
  sheetBlocks: readonly SheetBlock[] | null;
  /** The places of the headings that go on with the one above, and of the pictures with a caption below. */
  joined: readonly number[];
}

/** The place of the first block that is not what it was; 0 when nothing can be said. */
function firstChange(before: Blocks, now: Blocks): number {
  if (!before.sheetBlocks || !now.sheetBlocks) return 0;
  const block = firstDifference(before.sheetBlocks, now.sheetBlocks);
  // Whether two blocks belong together depends on what follows, too.
  const place = firstDifference(before.joined, now.joined);
  return Math.min(block, before.joined[place] ?? block, now.joined[place] ?? block);
}

function firstDifference<Item>(before: readonly Item[], now: readonly Item[]): number {
  const index = before.findIndex((item, place) => item !== now[place]);
  return index < 0 ? before.length : index;
}

/** So many blocks below a page's end may stand the text to which its last lines belong: a few empty ones lie between. */
const furthestText = 4;

/** The pages that still hold, and behind them the one that has to be laid out first; nothing when that is the first page. */
function reusable(origins: readonly (PageOrigin | null)[], firstChange: number): (PageOrigin | null)[] {
  const page = origins.findLastIndex(origin => origin && origin.block < firstChange && origin.last + furthestText < firstChange);
  return page > 0 ? origins.slice(0, page + 1) : [];
}

function soFar(kept: readonly PreviewPage[], breaks: readonly HTMLElement[]): Omit<PagesSoFar, 'titlePagesEnd'> {
  const last = kept.at(-1)?.dataset;
  return {
    count: kept.length,
    matter: last?.bookMatter ?? 'front',
    chapterTitle: last?.chapterTitle ?? '',
    mainTextStarted: kept.some(page => page.dataset.mainTextStart === '1'),
    breaks,
  };
}
