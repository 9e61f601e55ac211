import { showPosition } from '../../chapters/published';
import { goBelowHeading, liveEditor } from '../../core/editor/published';
import { isTextBlock, runsText } from '../../core/model/published';
import { counted, reasonOf } from '../../lib/text';
import { el, fill } from '../../lib/ui/dom';
import { runBooksetAuditV46 } from '../audit';

const mostRows = 30;

/** Runs the audit and lists what it found. A click on a row calls `leave` and shows the place. `prefix` begins the rows' names. */
export function showAudit(area: HTMLElement, prefix: 'audit' | 'v47-audit', leave: () => void) {
  const note = (text: string) => el('div', { class: `tk-status is-ok ${prefix}-ok` }, text);
  try {
    const findings = runBooksetAuditV46();
    const rows = findings.slice(0, mostRows).map(({ type, text, el: place }, index) => {
      const onclick = () => {
        if (!isStillThere(place)) return;
        leave();
        void showPlace(place);
      };
      const row = { type: 'button', class: `setting-finding tk-hit ${prefix}-row`, [`data-${prefix}`]: index, onclick };
      return el('button', row, el('b', {}, `${type}:`), ` ${text}`);
    });
    fill(
      area,
      ...rows,
      !findings.length && note('✓ Keine offensichtlichen Buchsatzprobleme gefunden.'),
      findings.length > mostRows && note(`+ ${counted(findings.length - mostRows, 'weiterer Hinweis', 'weitere Hinweise')}`),
    );
  } catch (error) {
    console.error('[Buchsatz V51] Prüfung fehlgeschlagen:', error);
    fill(area, el('div', { class: `tk-status is-bad ${prefix}-row` }, el('b', {}, 'Fehler:'), ` ${reasonOf(error)}`));
  }
}

/** What was found in a copy of the manuscript is known by its block's id. */
function blockIndex(place: Element): number {
  const id = place.getAttribute('data-block-id');
  return window.ManuscriptCore?.getState()?.blocks.findIndex(block => block.id === id) ?? -1;
}

const isStillThere = (place: Element) => document.contains(place) || blockIndex(place) >= 0;

async function showPlace(place: Element) {
  if (!document.contains(place)) return showBlock(blockIndex(place));
  const view = liveEditor()?.view;
  if (!view?.dom.contains(place)) {
    place.scrollIntoView({ block: 'center', behavior: 'smooth' });
    return getSelection()?.selectAllChildren(place);
  }
  // With the whole book selected, the next key would replace it.
  if (place === view.dom) {
    showPosition(view, 0, { block: 'center' });
    return goBelowHeading();
  }
  showPosition(view, view.posAtDOM(place, 0), { to: view.posAtDOM(place, place.childNodes.length), block: 'center' });
}

async function showBlock(index: number) {
  const blocks = window.ManuscriptCore!.getState()!.blocks;
  const block = blocks[index]!;
  if (isTextBlock(block)) {
    await window.showPassage?.({ blockId: block.id, to: runsText(block.runs).length });
    return;
  }
  // A divider or a break takes no caret; the text before it ends right above it.
  const before = blocks.slice(0, index).findLast(({ runs }) => runsText(runs));
  if (before) await window.showPassage?.({ blockId: before.id, from: runsText(before.runs).length });
}
