import { type EditorFacade, keepingPlace } from '../core/editor/published';
import { runBooksetAuditV46 } from './audit';
import { openLayoutAt } from './dialogs/install';
import type { BooksetSettings } from './published';
import { bookset, changeBookset, loadBookset } from './records';
import { showIndent } from './text-display';

/** The typesetting rules in force, on the sheet and for everything that lays out pages. */
export function installTypesettingRules() {
  window.TintenkateBookset ??= {
    open() {
      loadBookset();
      return openLayoutAt('typeset');
    },
    audit: runBooksetAuditV46,
    apply() {
      const removed = collapseBlankLines();
      applyRules();
      return removed;
    },
    update(values) {
      const rules = changeBookset(values);
      keepingPlace(applyRules);
      return rules;
    },
    get settings() {
      return bookset();
    },
  };
  applyRules();
}

const classes: Partial<Record<keyof BooksetSettings, string>> = {
  firstLineIndent: 'bookset-first-indent',
  avoidWidowsOrphans: 'bookset-widows',
  keepHeadingWithNext: 'bookset-keep-heading',
  sceneDividerSpacing: 'bookset-scene-spacing',
  noIndentAfterHeading: 'bookset-no-indent-after-heading',
  noIndentAfterSceneDivider: 'bookset-no-indent-after-scene',
};

function applyRules() {
  const rules = bookset();
  for (const [rule, name] of Object.entries(classes)) document.body.classList.toggle(name, !!rules[rule as keyof BooksetSettings]);
  showIndent(rules.firstLineIndent ? Math.max(0, Number(rules.firstLineIndentMm)) || 5 : 0);
  window.updateContinuousWritingSheetLayout?.();
}

/** Leaves one blank line of each run; answers how many went. */
function collapseBlankLines(): number {
  if (!bookset().collapseMultipleBlankLines) return 0;
  const editor = window.EditorBridge?.getEditor();
  const removed = editor
    ? collapseInEditor(editor)
    : (window.editors?.() ?? []).reduce((sum, element) => sum + collapseInElement(element), 0);
  if (removed) window.scheduleSaveLocal?.();
  return removed;
}

const isBlank = (text: string | null) => !text?.trim();

/** One undo step for all of them. */
function collapseInEditor({ view, state }: EditorFacade): number {
  const surplus: [from: number, to: number][] = [];
  let afterBlank = false;
  state.doc.forEach((node, position) => {
    // A reader may write into an empty text box.
    const blank = node.type.name === 'paragraph' && !node.attrs.textbox && isBlank(node.textContent);
    if (blank && afterBlank) surplus.push([position, position + node.nodeSize]);
    afterBlank = blank;
  });
  if (!surplus.length) return 0;
  const change = state.tr;
  for (const [from, to] of surplus.toReversed()) change.delete(from, to);
  view.dispatch(window.EditorKit?.closeHistory(change) ?? change);
  return surplus.length;
}

function collapseInElement(element: HTMLElement): number {
  const surplus: Element[] = [];
  let afterBlank = false;
  for (const child of element.children) {
    const kept =
      'img, hr, .scene-divider, [data-tk-textbox], [data-manual-page-break], [data-book-section-break], [data-intentional-blank]';
    const blank = child.matches('p, div') && isBlank(child.textContent) && !child.matches(kept) && !child.querySelector(kept);
    if (blank && afterBlank) surplus.push(child);
    afterBlank = blank;
  }
  for (const child of surplus) child.remove();
  return surplus.length;
}
