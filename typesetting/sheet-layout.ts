import { keepingPlace } from '../core/editor/published';
import type { Orientation, PageFormat } from '../frame/published';
import { byId, el } from '../lib/ui/dom';
import { showFormatInRibbon } from './layout-ribbon';
import { pageLines, pageSize } from './page-geometry';

const formatSelect = () => byId<HTMLSelectElement>('pageSize');
const orientationSelect = () => byId<HTMLSelectElement>('orientation');
const currentPage = () => pageSize(formatSelect()?.value, orientationSelect()?.value);
/** In millimetres. */
const narrowestText = 30;
const margins = () => window.getPageMargins?.() ?? { top: 18, right: 16, bottom: 18, left: 18 };

/** Gives the writing sheet the width of the book, and shows where the book's pages will end. */
export function installSheetLayout() {
  if (window.applySize) return;
  window.applySize = applySize;
  window.changePageFormat = changePageFormat;
  window.updateContinuousWritingSheetLayout = updateSheetLayout;
  window.updateContinuousPageGuides = updatePageLines;
  window.resetContinuousPageGuideCache = () => pageLineBox()?.removeAttribute('data-guide-signature');
  window.reattachContinuousPageChrome = reattachSheet;
  for (const select of [formatSelect(), orientationSelect()]) select?.addEventListener('change', () => applyAndSave());
  redrawWhenShown();
  applySize();
}

/** Brings sheet, page view, print and the ribbon in line with the chosen page format. */
function applySize() {
  const { width, height } = currentPage();
  for (const stack of [byId('pagesStack'), byId('pagePreviewStack')]) {
    stack?.style.setProperty('--page-w', `${width}mm`);
    stack?.style.setProperty('--page-h', `${height}mm`);
  }
  updateSheetLayout();
  let rule = byId('dynamicPrintSize');
  if (!rule) document.head.append((rule = el('style', { id: 'dynamicPrintSize' })));
  rule.textContent = `@media print { @page { size: ${width}mm ${height}mm; margin: 0 } }`;
  showFormatInRibbon();
}

async function applyAndSave() {
  keepingPlace(applySize);
  // A save that fails shows its own notice; the pages follow the new format all the same.
  await window.saveLocal?.();
  await window.refreshPagePreviewAfterLayoutChange?.();
}

async function changePageFormat(format: PageFormat, orientation = orientationSelect()?.value as Orientation) {
  const [formats, orientations] = [formatSelect(), orientationSelect()];
  if (!formats || !orientations || (formats.value === format && orientations.value === orientation)) return;
  formats.value = format;
  orientations.value = orientation;
  await applyAndSave();
}

function updateSheetLayout() {
  const stack = byId('pagesStack');
  if (!stack) return;
  const { left, right } = margins();
  const { width } = currentPage();
  // Margins that leave no room for words on a small page give way.
  const share = Math.min(1, (width - narrowestText) / (left + right || 1));
  stack.style.setProperty('--v40-page-width', `${width}mm`);
  stack.style.setProperty('--v40-margin-left', `${left * share}mm`);
  stack.style.setProperty('--v40-margin-right', `${right * share}mm`);
  requestAnimationFrame(updatePageLines);
}

const firstSheet = () => document.querySelector<HTMLElement>('#pagesStack .paper');
const pageLineBox = () => firstSheet()?.querySelector<HTMLElement>(':scope > .continuous-page-guides');

function updatePageLines() {
  const sheet = firstSheet();
  const editor = sheet?.querySelector<HTMLElement>('.page-editor');
  // A hidden sheet has no height; its lines wait until it is shown again.
  if (!sheet || !editor?.offsetHeight) return;
  let box = pageLineBox();
  if (!box) sheet.append((box = el('div', { class: 'continuous-page-guides', 'aria-hidden': 'true' })));

  const padding = getComputedStyle(editor);
  const pixels = (value: string) => Number.parseFloat(value) || 0;
  const start = pixels(padding.paddingTop);
  const height = editor.offsetHeight;
  const stretch = narrowness(editor.clientWidth - pixels(padding.paddingLeft) - pixels(padding.paddingRight));
  const lines = pageLines((height - start - pixels(padding.paddingBottom)) / stretch, currentPage().height, margins());
  const [count, step] = [lines.count, lines.step * stretch];
  const place = `top: ${editor.offsetTop}px; height: ${height}px;`;
  if (box.getAttribute('style') !== place) box.setAttribute('style', place);

  const signature = count ? [count, hundredths(step), hundredths(start)].join('|') : '';
  if (box.dataset.guideSignature === signature) return;
  box.dataset.guideSignature = signature;
  const top = (line: number) => (line ? Math.round(start + line * step) : 0);
  box.replaceChildren(
    ...Array.from({ length: count }, (_, index) =>
      el('div', {
        class: 'continuous-page-guide',
        'data-page-break-after': index + 1,
        'data-page-label': `Seite ${index + 2}`,
        title: `Beginn Seite ${index + 2}`,
        style: `margin-top: ${top(index + 1) - top(index)}px`,
      }),
    ),
  );
}

/** How much longer the text is than in the book, because the window has no room for the book's lines. */
function narrowness(lineWidth: number): number {
  const { left, right } = margins();
  const inBook = ((currentPage().width - left - right) * 96) / 25.4;
  return lineWidth > 0 && inBook > lineWidth + 4 ? inBook / lineWidth : 1;
}

const hundredths = (value: number) => Math.round(value * 100) / 100;

/** Format and margins may change while the sheet is hidden behind the page view, and a drawer may take its width. */
function redrawWhenShown() {
  const stack = byId('pagesStack');
  if (!stack) return;
  let drawnAt = stack.clientWidth;
  new ResizeObserver(([entry]) => {
    const { width } = entry!.contentRect;
    if (width && width !== drawnAt) requestAnimationFrame(updatePageLines);
    drawnAt = width;
  }).observe(stack);
}

function reattachSheet() {
  const editors = document.querySelectorAll<HTMLElement>('#pagesStack .page-editor');
  for (const editor of editors) {
    editor.classList.add('continuous-editor');
    const sheet = editor.closest('.paper');
    sheet?.classList.add('continuous-paper');
    sheet?.classList.toggle('continuous-segment', editors.length > 1);
  }
  updateSheetLayout();
}
