/*
 * Switches the body class that puts the base rules for very long books into force, and keeps the
 * measured places of the blocks. Events lead to `refresh`, many of them through one shared timer.
 * It asks whether the sheet qualifies, measures it if the known measurement no longer fits, sets
 * the class and draws the menu switch. The second stage asks for class and measurement through the
 * published object, so `installStage1` has to have run before that stage's mode is set.
 */
import type { EditorFacade } from '../../core/editor/published';
import { publish } from '../../lib/publish';
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, setRules } from '../../lib/ui/dom';
import { drawMenuSwitch } from '../../lib/ui/menu-entry';
import type { SheetGeometry } from '../published';
import { hasFocus, hasSize, measureSheet, sheetEditor, showsWholeSheet, steadyTimer, watchPage } from './measuring';
import { baseRules, mostBlocks, stage1Class } from './rules';

// Stage 1: while the author is not writing, the browser passes over the blocks that are out of view. It also measures where they lie.

const entryId = 'menuViewLargeBookPilot';
/**
 * Compared with the document's size, in which the borders of the blocks count too.
 */
const smallestBook = 120_000;

let enabled = false;
let isPrinting = false;
let hasFailed = false;
/** Null asks for a new measurement. */
let measured: SheetGeometry | null = null;

const active = () => document.body.classList.contains(stage1Class);
/**
 * Setting the state that the class already has changes no attribute. So the observer of the body's
 * classes, which calls for another refresh, does not keep itself going.
 */
const setActive = (on: boolean) => document.body.classList.toggle(stage1Class, on);

function isEligible(editor: EditorFacade): boolean {
  if (!enabled || isPrinting || !showsWholeSheet() || window.TintenkateChapterMode?.isActive()) return false;
  return !hasFocus(editor) && editor.state.doc.content.size >= smallestBook;
}

/**
 * A rough match is enough here: the same element, as many blocks, nearly the same size. A book
 * measured at 120,000 may grow or shrink by 20,000 before it is measured again for its length.
 */
function isMeasured({ view, state }: EditorFacade): boolean {
  if (measured?.root !== view.dom || measured.positions.length !== view.dom.childElementCount) return false;
  const { size } = measured.doc.content;
  return Math.abs(state.doc.content.size - size) <= Math.max(6000, size / 6) && hasSize(measured);
}

function captureRealBlockHeights(editor: EditorFacade): boolean {
  // Cleared first, so that neither a book with too many blocks nor an error while measuring leaves
  // an old measurement behind.
  measured = null;
  if (editor.view.dom.childElementCount <= mostBlocks) measured = measureSheet(editor);
  return !!measured;
}

function refresh(): boolean {
  const editor = sheetEditor();
  // The sheet has no size while another room takes its place.
  const isWanted = !!editor && isEligible(editor) && editor.view.dom.checkVisibility();
  try {
    // The order spares work: a sheet that is not wanted is never measured, and one that still fits
    // is not measured again. Only a wanted sheet without a measurement counts as failed.
    hasFailed = isWanted && !isMeasured(editor) && !captureRealBlockHeights(editor);
  } catch (error) {
    console.error('[Tintenkate Phase 5] Messung fehlgeschlagen:', error);
    hasFailed = true;
  }
  setActive(isWanted && !hasFailed);
  if (!enabled || measured?.root !== editor?.view.dom) measured = null;
  drawMenuSwitch(entryId, { on: enabled, lit: active(), ...status(editor) });
  return active();
}

function status(editor: EditorFacade | null) {
  if (!enabled) return { pill: 'Aus', title: 'Einschalten, damit sehr lange Bücher beim Lesen leichter scrollen' };
  if (active()) return { pill: 'Aktiv', title: 'Das Blatt scrollt jetzt leichter; alle Absätze bleiben im Buch' };
  if (hasFailed) return { pill: 'Pausiert', title: 'Für dieses Buch ist die Ansicht nicht geeignet' };
  const title = 'Eingeschaltet; wirkt beim Lesen im Gesamtbuch ab 120.000 Zeichen, nicht beim Schreiben';
  return { pill: hasFocus(editor) ? 'Schreiben' : 'Bereit', title };
}

function remeasure(): boolean {
  measured = null;
  return refresh();
}

function setEnabled(on: unknown): boolean {
  enabled = !!on;
  if (!writeText(studioKeys.largeBookView.name, enabled ? '1' : '0')) console.warn('[Tintenkate Phase 5] Einstellung nicht speicherbar');
  return remeasure();
}

/**
 * Stricter than `isMeasured`: after any change of the text the document is another object, and the
 * caller gets null instead of places that may have shifted.
 */
const geometry = ({ view, state }: EditorFacade) => (measured?.root === view.dom && measured.doc === state.doc ? measured : null);

/** The view menu's first switch for very long books. */
export function installStage1() {
  enabled = textOr(studioKeys.largeBookView.name, '0') === '1';
  publish({ TintenkateLargeBookPilot: { enabled: () => enabled, active, setEnabled, refresh, remeasure, geometry } });
  byId(entryId)!.addEventListener('click', () => setEnabled(!enabled));
  setRules('tintenkate-largebook-pilot-style', baseRules);
  refresh();
  listen();
}

function listen() {
  // One timer serves all events, and the first delay wins: while the 1300 after an input are
  // running, a call for 150 adds nothing.
  const refreshAfter = steadyTimer(refresh);
  const scheduleRefresh = (delay = 150) => enabled && refreshAfter(delay);
  const measureAfter = (delay: number) => {
    measured = null;
    scheduleRefresh(delay);
  };
  const soon = () => scheduleRefresh();
  const within = (type: string, selector: string, react: () => unknown) =>
    document.addEventListener(type, ({ target }) => enabled && target instanceof Element && target.closest(selector) && react(), true);

  watchPage(soon, soon);
  // At once, because the class has to be gone when writing starts. Leaving the text can wait.
  within('focusin', '#pagesStack .ProseMirror', refresh);
  within('focusout', '#pagesStack .ProseMirror', soon);
  within('input', '.page-editor', () => scheduleRefresh(1300));
  within('change', '.ribbon,.document-strip,.topbar', () => measureAfter(550));
  window.addEventListener('tintenkate:work-changed', () => measureAfter(150));
  // Every drawer raises this event, so the sheet's size decides whether it is measured again.
  window.addEventListener('resize', () => scheduleRefresh(400));
  window.addEventListener('beforeprint', () => {
    // Set before the class goes, so that a refresh during printing can't bring it back.
    isPrinting = true;
    setActive(false);
  });
  window.addEventListener('afterprint', () => {
    isPrinting = false;
    soon();
  });
  if (enabled) for (const delay of [700, 3000]) setTimeout(refresh, delay);
}
