import { liveEditor } from '../../core/editor/published';
import { byId, el } from '../../lib/ui/dom';
import { elementAround, watchSelection } from '../ribbon/selection-watch';
import { formatAtSelection, hasMixedFamilies } from '../ribbon/sheet-format';
import { sheetAround } from '../sheet/elements';
import { familyKey, firstFamily } from './names';

interface Reading {
  font: string | null;
  mixed: boolean;
  source: string;
}

/** Says in words what the list shows; the list itself has no room for "several fonts". */
const status = el('div', { class: 'font-at-caret', 'data-tk-font-cursor-status': '1', role: 'status' }, 'Schrift am Cursor anzeigen');
let last: Reading = { font: null, mixed: false, source: 'noch keine Textauswahl' };

const select = () => byId<HTMLSelectElement>('fontFamily');

/** Shows the font at the caret in the font list. It only shows: no text is formatted and no change is announced. */
export function installFontAtCaret() {
  const list = select()!;
  list.closest('.start-select-row')?.after(status);
  // The font library adds entries, also for the font that stands here.
  new MutationObserver(update).observe(list, { childList: true, subtree: true });
  watchSelection(update);
  window.TintenkateSchriftAmCursor = () => {
    update();
    const report = { ...last, auswahl: select()?.value ?? null, anzeigeSichtbar: status.isConnected };
    console.table(report);
    return report;
  };
}

function update() {
  const list = select();
  const reading = list && list !== document.activeElement ? read() : null;
  if (reading?.font) showReading(list!, reading, reading.font);
}

/** The font where the author is; null for a selection outside the sheet. */
function read(): Reading | null {
  const anchor = getSelection()?.anchorNode;
  const sheet = sheetAround(anchor);
  if (!anchor || !sheet?.isContentEditable) return null;
  const editor = liveEditor();
  if (editor?.view.dom === sheet) {
    const { state } = editor;
    const mixed = !state.selection.empty && hasMixedFamilies(state, getComputedStyle(sheet).fontFamily, familyKey);
    const { family } = formatAtSelection(state);
    if (family) return { font: firstFamily(family), mixed, source: 'Formatierung im Editor' };
    return { font: visibleFont(anchor), mixed, source: 'sichtbarer Text' };
  }
  return { font: visibleFont(anchor), mixed: false, source: 'sichtbarer Text' };
}

function visibleFont(node: Node): string {
  return firstFamily(getComputedStyle(elementAround(node)).fontFamily);
}

function showReading(list: HTMLSelectElement, reading: Reading, font: string) {
  const key = familyKey(font);
  const isTemporary = (option: HTMLOptionElement) => option.dataset.tkCurrentFont === '1';
  const same = [...list.options].filter(option => familyKey(option.value) === key);
  let entry = same.find(option => !isTemporary(option)) ?? same[0];
  for (const option of [...list.options]) if (isTemporary(option) && option !== entry) option.remove();
  if (!entry) {
    entry = el('option', { value: font, disabled: true, 'data-tk-current-font': '1' }, `${font} (nicht in der Liste)`);
    list.append(entry);
  }
  if (!entry.selected) entry.selected = true;
  const text = reading.mixed ? `Mehrere Schriftarten · Anfang: ${font}` : `Am Cursor: ${font}`;
  if (status.textContent !== text) status.textContent = text;
  list.title = reading.mixed ? `Schriftauswahl enthält mehrere Schriftarten; am Anfang: ${font}` : `Schriftart am Cursor: ${font}`;
  status.title = list.title;
  last = reading;
}
