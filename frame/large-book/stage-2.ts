/*
 * Clips the sheet to the blocks around the visible band while the author scrolls, and lifts the
 * clipping as soon as she does something else. Scrolling leads to `update`, which checks that
 * hiding is allowed, gets the blocks' places from stage 1 or measures them itself, and hands a
 * window to `show`. Other actions go through `suspendUntilScroll`, after which nothing is hidden
 * until the next scroll. It works only while stage 1 is active, whose published object must exist
 * before `setMode` is called.
 */
import type { EditorFacade } from '../../core/editor/published';
import { publish } from '../../lib/publish';
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, setRules } from '../../lib/ui/dom';
import { drawMenuSwitch } from '../../lib/ui/menu-entry';
import type { LargeBookMode, LargeBookWindow, SheetGeometry } from '../published';
import { hasFocus, hasSize, measureSheet, sheetEditor, showsWholeSheet, steadyTimer, viewportFor, watchPage } from './measuring';
import { mostBlocks, type ReadingWindow, stage2Class, stillCovers, windowAround, windowRule } from './rules';

// Stage 2: while the author only scrolls, the blocks far from view are not drawn at all. Anything else brings them back.

type State = ReturnType<LargeBookWindow['getState']>;

const entryId = 'menuViewLargeBookStage2';
const fewestBlocks = 450;
const scrollKeys = ['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp'];

let mode: LargeBookMode = 'pilot';
/**
 * Set by whatever needs the whole sheet, and lifted by scrolling or a change of mode. Until then
 * `isAllowed` refuses, even when a timer runs out.
 */
let isWaiting = false;
let isPrinting = false;
let geometry: SheetGeometry | null = null;
let source: State['geometrySource'] = 'none';
let scanTime = 0;
/** Null while nothing is hidden. */
let shown: ReadingWindow | null = null;

const updateAfter = steadyTimer(update);
const schedule = (delay = 70) => mode === 'dynamic' && updateAfter(delay);
const isStage1Active = () => !!window.TintenkateLargeBookPilot?.active();

/**
 * The one place where `shown` changes, so that variable, body class and menu switch agree. With
 * null the old rule stays in the style element, but without the class it matches nothing.
 */
function show(next: ReadingWindow | null) {
  shown = next;
  if (next && geometry)
    setRules('tintenkate-largebook-stage2-style', windowRule(next, geometry.positions, geometry.root.currentCSSZoom || 1));
  document.body.classList.toggle(stage2Class, !!next);
  drawMenuSwitch(entryId, { on: mode === 'dynamic', lit: !!next, ...status() });
}

function status() {
  if (mode === 'pilot') return { pill: 'Stufe 1', title: 'Einschalten, damit beim Scrollen nur die Absätze in der Nähe gezeichnet werden' };
  if (!shown) return { pill: 'Bereit', title: 'Eingeschaltet; wirkt nur beim Scrollen in sehr langen Gesamtbüchern' };
  const title = 'Gezeichnet werden nur die Absätze in der Nähe. Sobald du schreibst oder markierst, ist wieder alles da.';
  return { pill: 'Aktiv', title };
}

function isAllowed(editor: EditorFacade): boolean {
  if (mode !== 'dynamic' || !isStage1Active() || isPrinting || isWaiting || document.hidden || hasFocus(editor)) return false;
  const root = editor.view.dom;
  const selection = getSelection();
  // Text can stay selected after the focus has left it, so the focus alone does not tell.
  if (selection && !selection.isCollapsed && root.contains(selection.anchorNode)) return false;
  return editor.state.doc.childCount >= fewestBlocks && root.childElementCount <= mostBlocks;
}

/**
 * Exact, unlike stage 1's own check: the window is a pair of indexes into these rows, and one
 * block more or less would put its edges in the wrong place.
 */
const fits = (known: SheetGeometry | null | undefined, { view, state }: EditorFacade): known is SheetGeometry =>
  known?.root === view.dom && known.doc === state.doc && known.positions.length === view.dom.childElementCount && hasSize(known);

function scanGeometry(editor: EditorFacade): SheetGeometry | null {
  const start = performance.now();
  const stage1 = window.TintenkateLargeBookPilot!;
  show(null);
  // The text has changed since the last scan, so stage 1 measures first. If it answers false it is
  // no longer active, and without it nothing may be hidden.
  if (geometry && geometry.doc !== editor.state.doc && !stage1.remeasure()) return null;
  const known = stage1.geometry(editor);
  const isKnown = fits(known, editor);
  geometry = isKnown ? known : measureSheet(editor);
  source = isKnown ? 'stufe1-cache' : 'dom-messung';
  scanTime = performance.now() - start;
  return geometry;
}

function update() {
  const editor = sheetEditor();
  if (!editor || !isAllowed(editor)) return show(null);
  const known = fits(geometry, editor) ? geometry : scanGeometry(editor);
  const band = viewportFor(editor.view.dom);
  // The band is as high as the browser window, so it is empty only when that has no height.
  if (!known || band.bottom <= band.top) return show(null);
  // Small steps end here. The window reaches about three screens out and moves only when less than
  // one is left, which spares painting the sheet at every step.
  if (shown && stillCovers(shown, known.positions, band)) return;
  const next = windowAround(known.positions, band);
  // A window that takes in every block hides nothing, so it counts as none.
  show(next.end - next.start === known.positions.length ? null : next);
}

function suspendUntilScroll() {
  // Nothing is left to do when it already waits with all blocks drawn. Otherwise every key would
  // redraw the menu switch.
  if (mode !== 'dynamic' || (isWaiting && !shown)) return;
  isWaiting = true;
  show(null);
}

function setMode(next: LargeBookMode) {
  mode = next === 'dynamic' ? 'dynamic' : 'pilot';
  isWaiting = false;
  geometry = null;
  show(null);
  const stage1 = window.TintenkateLargeBookPilot!;
  // Stage 2 can't work alone, so switching it on switches on stage 1 as well. Switching it off
  // leaves stage 1 as it is.
  if (mode === 'dynamic' && !stage1.enabled()) stage1.setEnabled(true);
  writeText(studioKeys.largeBookMode.name, mode);
  schedule(0);
}

function getState(): State {
  const allBlocks = geometry?.positions.length ?? 0;
  // With 1000 blocks and a window from 427 to 593, 166 are rendered and 834 hidden. While nothing
  // is hidden both numbers are null, not 0.
  const renderedBlocks = shown && shown.end - shown.start;
  return {
    mode,
    active: !!shown,
    renderedBlocks,
    hiddenBlocks: renderedBlocks === null ? null : allBlocks - renderedBlocks,
    allBlocks,
    waitingForScroll: isWaiting,
    geometrySource: source,
    lastGeometryMs: Math.round(scanTime * 10) / 10,
  };
}

/** The view menu's second switch for very long books. It builds on the first. */
export function installStage2() {
  mode = textOr(studioKeys.largeBookMode.name, '') === 'dynamic' ? 'dynamic' : 'pilot';
  publish({ TintenkateLargeBookStage2: { getState, setMode, refresh: update, suspend: suspendUntilScroll } });
  byId(entryId)!.addEventListener('click', () => setMode(mode === 'dynamic' ? 'pilot' : 'dynamic'));
  show(null);
  listen();
}

function listen() {
  const on = <Type extends keyof DocumentEventMap>(type: Type, react: (event: DocumentEventMap[Type]) => unknown) =>
    document.addEventListener(type, event => mode === 'dynamic' && react(event), { capture: true, passive: true });
  const goOn = () => {
    // Before the update, which would otherwise be refused.
    isWaiting = false;
    // A drag of the scroll bar leaves the window behind in a single frame.
    if (shown) update();
    else schedule();
  };
  // For changes that move the blocks: everything is drawn again at once, and the old places are
  // forgotten before the next update could use them.
  const startOver = (delay: number) => {
    show(null);
    geometry = null;
    schedule(delay);
  };
  // Scrolling does not bubble, so it is caught on its way down. It counts when the sheet moves
  // with it or something inside the sheet scrolls, not for a list elsewhere.
  on('scroll', ({ target }) => {
    const root = sheetEditor()?.view.dom;
    if (root && target instanceof Node && (target.contains(root) || root.contains(target))) goOn();
  });
  // A key that only scrolls ends the waiting even before the sheet moves. With Ctrl, Meta or Alt
  // it may do something else and brings everything back.
  on('keydown', ({ key, ctrlKey, metaKey, altKey }) =>
    scrollKeys.includes(key) && !ctrlKey && !metaKey && !altKey ? goOn() : suspendUntilScroll(),
  );
  for (const type of ['focusin', 'pointerdown', 'copy', 'cut', 'dragstart'] as const) on(type, suspendUntilScroll);
  on('selectionchange', () => hasFocus(sheetEditor()) && suspendUntilScroll());
  on('visibilitychange', () => (document.hidden ? show(null) : schedule(300)));
  window.addEventListener('resize', () => startOver(500));
  window.addEventListener('tintenkate:work-changed', () => startOver(700));
  window.addEventListener('beforeprint', () => {
    // Set first, so that no timer hides anything again before printing is over.
    isPrinting = true;
    show(null);
  });
  window.addEventListener('afterprint', () => {
    isPrinting = false;
    schedule(500);
  });
  watchPage(
    () => startOver(200),
    () => {
      // Stage 1 announces itself only through its class. When that goes, the clipping goes too;
      // when it comes, an update follows unless the author has to scroll first.
      if (!isStage1Active() || !showsWholeSheet()) show(null);
      else if (!shown && !isWaiting) schedule(100);
    },
  );
  // A stored choice has no scroll event to start it, so two attempts are made after loading.
  if (mode === 'dynamic') for (const delay of [1400, 3500]) setTimeout(update, delay);
}
