import { frontBlock } from '../core/model/published';
import type { PageFormat, PageMargins } from '../frame/published';
import { byId } from '../lib/ui/dom';
import { bookTemplates, marginPresets } from './layout-presets';
import { markPressed, setHyphens } from './text-display';

/** The tab "Layout": format, margins and line height of the whole book. */
export function installLayoutRibbon() {
  const panel = document.querySelector<HTMLElement>('[data-ribbon-panel=layout]');
  if (!panel || panel.dataset.wired) return;
  panel.dataset.wired = 'true';
  for (const control of panel.querySelectorAll<HTMLButtonElement | HTMLSelectElement>('button, select')) control.disabled = false;

  formatSelect()?.addEventListener('change', () => window.changePageFormat?.(formatSelect()!.value as PageFormat));
  byId('toggleOrientationBtn')?.addEventListener('click', () => {
    const { format, orientation } = chosenPage();
    window.changePageFormat?.(format, orientation === 'landscape' ? 'portrait' : 'landscape');
  });
  byId('layoutLineHeight')?.addEventListener('change', () => setLineHeight(byId<HTMLSelectElement>('layoutLineHeight')!.value));
  byId('toggleHyphenBtn')?.addEventListener('click', event => setHyphens(!isPressed(event.currentTarget)));
  byId('toggleIndentBtn')?.addEventListener('click', event => setIndent(!isPressed(event.currentTarget)));
  panel.addEventListener('click', event => {
    const button = (event.target as Element).closest<HTMLElement>('[data-preset], [data-tpl]');
    if (button?.dataset.preset) useMarginPreset(button);
    else if (button) useTemplate(button);
  });
  showFormatInRibbon();
  window.addEventListener('tintenkate:work-changed', showLineHeight);
}

const formatSelect = () => byId<HTMLSelectElement>('layoutPageSize');
const chosenPage = () => ({
  format: (byId<HTMLSelectElement>('pageSize')?.value || 'a5') as PageFormat,
  orientation: byId<HTMLSelectElement>('orientation')?.value,
});

/** Shows the book's format, wherever it was chosen. */
export function showFormatInRibbon() {
  const { format, orientation } = chosenPage();
  const select = formatSelect();
  if (select) select.value = format;
  const button = byId('toggleOrientationBtn');
  if (button) button.textContent = orientation === 'landscape' ? '↔️ Querformat' : '↕️ Hochformat';
}

const isPressed = (button: EventTarget | null) => (button as Element).classList.contains('active-opt');

function markOnly(chosen: HTMLElement, others: string) {
  for (const button of document.querySelectorAll<HTMLElement>(others)) markPressed(button, button === chosen);
}

function useMarginPreset(button: HTMLElement) {
  const margins = marginPresets[button.dataset.preset!];
  if (!margins) return;
  markOnly(button, '.satz-preset-btn');
  setMargins(margins);
}

const setIndent = (firstLineIndent: boolean) =>
  window.TintenkateBookset?.update(firstLineIndent ? { firstLineIndent, firstLineIndentMm: 5 } : { firstLineIndent });

/** False when the store refused; the margins hold until the next start then. */
function setMargins(margins: PageMargins): boolean {
  try {
    window.applyPageMargins?.(margins);
    return true;
  } catch (error) {
    console.warn('[Tintenkate] Seitenränder nicht gespeichert:', error);
    window.customAlert?.('Seitenränder', 'Die Ränder gelten, konnten aber nicht gespeichert werden. Der Speicher ist voll.', '⚠️');
    return false;
  }
}

/** Sets the line height of every paragraph and heading of the book. */
function setLineHeight(value: string) {
  // In chapter mode the sheet holds one section only.
  if (window.TintenkateChapterMode?.isActive()) window.ManuscriptCore?.setGlobalLineHeight(value);
  window.EditorBridge?.setLineHeight(value, true);
  for (const id of ['layoutLineHeight', 'lineHeight']) {
    const select = byId<HTMLSelectElement>(id);
    if (select) select.value = value;
  }
  window.updateContinuousPageGuides?.();
  window.saveLocal?.();
}

/** Shows how the opened book is set, judged by its first paragraph. */
function showLineHeight() {
  const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
  const first = blocks.find(block => block.type === 'paragraph' && frontBlock(block) === 'text');
  const select = byId<HTMLSelectElement>('layoutLineHeight');
  const value = first?.lineHeight ?? '1.5';
  if (select && select.value !== value) select.value = value;
}

async function useTemplate(button: HTMLElement) {
  const template = bookTemplates[button.dataset.tpl!];
  if (!template) return;
  markOnly(button, '.tpl-preset-btn');
  const stored = setMargins(template.margins);
  setLineHeight(template.lineHeight);
  setIndent(template.indent);
  setHyphens(template.hyphens);
  await window.changePageFormat?.(template.format);
  if (stored) window.customAlert?.('Buch-Vorlage', `✓ Vorlage „${button.textContent?.trim()}“ erfolgreich angewendet!`, '📖');
}

/** Format, margins and line height of a novel. Indent, hyphens and the typesetting rules stay as they are. */
export async function resetLayout() {
  const { format, margins, lineHeight } = bookTemplates.novel!;
  for (const button of document.querySelectorAll<HTMLElement>('.tpl-preset-btn, .satz-preset-btn')) markPressed(button, false);
  setMargins(margins);
  setLineHeight(lineHeight);
  await window.changePageFormat?.(format);
}
