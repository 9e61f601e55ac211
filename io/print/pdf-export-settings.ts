import type { PageFormat, PageMargins } from '../../frame/published';
import { openCard } from '../../lib/ui/card';
import { byId, el } from '../../lib/ui/dom';
import { isFontInstalled } from './installed-font';

export interface PdfExportSettings {
  pageSize: PageFormat;
  /** Null leaves the writing sheet's own font. */
  fontFamily: string | null;
  /** Points. */
  fontSize: number;
  margins: PageMargins;
}

const formats: [PageFormat, string][] = [
  ['a4', 'DIN A4 (210 × 297 mm)'],
  ['a5', 'DIN A5 (148 × 210 mm)'],
  ['a6', 'DIN A6 (105 × 148 mm)'],
  ['german_tb', 'Taschenbuch 125 × 190 mm'],
  ['german_gross_tb', 'Großes Taschenbuch 135 × 205 mm'],
  ['5x8', '5 × 8″'],
  ['55x85', '5.5 × 8.5″'],
  ['6x9', '6 × 9″'],
  ['royal', 'Royal 156 × 234 mm'],
  ['b5', 'ISO B5 (176 × 250 mm)'],
];
const fonts = [
  'Tintenkate',
  'Georgia',
  'Garamond',
  'Times New Roman',
  'Palatino Linotype',
  'Baskerville',
  'Arial',
  'Verdana',
  'Courier New',
];
const fontSizes = [9, 10, 11, 12, 13, 14, 16, 18];

/** What the book looks like now. */
function currentSettings(): PdfExportSettings {
  const format = byId<HTMLSelectElement>('pageSize')?.value as PageFormat | undefined;
  const sheet = window.EditorBridge?.getElement();
  const style = sheet && getComputedStyle(sheet);
  const points = (Number.parseFloat(style?.fontSize ?? '') * 72) / 96;
  return {
    pageSize: format || 'a5',
    fontFamily: style?.fontFamily.split(',')[0]?.replace(/["']/g, '').trim() || null,
    fontSize: Math.round(points * 2) / 2 || 12,
    margins: window.getPageMargins?.() ?? { top: 18, right: 16, bottom: 18, left: 18 },
  };
}

/** Millimetres as typed: 5 to 50; nothing, zero or no number count as 18. */
export function marginFrom(text: string): number {
  return Math.min(50, Math.max(5, Number(text.replace(',', '.')) || 18));
}

/** Asks for the layout of the PDF; null when the author has changed their mind. */
export function askPdfExportSettings(): Promise<PdfExportSettings | null> {
  const now = currentSettings();
  const mirrored = !!window.TintenkateBookLayout?.load().mirrored;
  const format = choice(
    formats.some(([key]) => key === now.pageSize) ? formats : [...formats, [now.pageSize, formatLabel(now.pageSize)]],
    now.pageSize,
  );
  // The sheet's own font stays the first choice, or the PDF would not look like the page view.
  const own = now.fontFamily && !fonts.includes(now.fontFamily) ? [[now.fontFamily, `${now.fontFamily} (wie das Schreibblatt)`]] : [];
  const font = choice([...own, ...fonts.map(name => [name, name])] as [string, string][], now.fontFamily ?? 'Georgia');
  const sizes = fontSizes.includes(now.fontSize) ? fontSizes : [...fontSizes, now.fontSize].sort((a, b) => a - b);
  const size = choice(
    sizes.map(points => [String(points), `${String(points).replace('.', ',')} pt`]),
    String(now.fontSize),
  );
  const margin = (side: keyof PageMargins) => el('input', { type: 'number', min: 5, max: 50, step: 'any', value: now.margins[side] });
  const margins = { top: margin('top'), right: margin('right'), bottom: margin('bottom'), left: margin('left') };

  return new Promise(resolve => {
    let answer: PdfExportSettings | null = null;
    const close = openCard({
      id: 'pdfExportSettingsBackdrop',
      kicker: 'PDF-EXPORT',
      title: '📑 Layout für PDF festlegen',
      closeButton: true,
      content: [
        el('p', { class: 'tk-message' }, 'Lege das Layout für das PDF fest.'),
        field('Papier-/Buchformat', format),
        field('Schriftart', font),
        missingFontNote(font),
        field('Schriftgröße', size),
        el('div', { class: 'tk-kicker' }, 'Seitenränder (mm)'),
        el(
          'div',
          { class: 'margin-fields' },
          field('Oben', margins.top),
          field(mirrored ? 'Außen' : 'Rechts', margins.right),
          field('Unten', margins.bottom),
          field(mirrored ? 'Innen' : 'Links', margins.left),
        ),
      ],
      actions: [
        el('button', { type: 'button', 'data-close': true }, 'Abbrechen'),
        // A margin beyond its limits is brought within them, not refused.
        el('button', { type: 'submit', class: 'tk-primary', formnovalidate: true }, 'PDF erstellen'),
      ],
      focus: format,
      onSubmit: submit,
      onClose: () => resolve(answer),
    });
    function submit() {
      answer = {
        pageSize: format.value as PageFormat,
        fontFamily: font.value === now.fontFamily ? null : font.value,
        fontSize: Number(size.value) || 12,
        margins: {
          top: marginFrom(margins.top.value),
          right: marginFrom(margins.right.value),
          bottom: marginFrom(margins.bottom.value),
          left: marginFrom(margins.left.value),
        },
      };
      close();
    }
  });
}

/** Says so for as long as the chosen font is one that this machine doesn't have. */
function missingFontNote(font: HTMLSelectElement): HTMLElement {
  const note = el('p', { class: 'tk-note', role: 'status', hidden: true });
  const check = async () => {
    const family = font.value;
    const isInstalled = await isFontInstalled(family);
    if (family !== font.value) return;
    note.hidden = isInstalled;
    note.textContent = isInstalled
      ? ''
      : `„${family}“ ist auf diesem Rechner nicht installiert. Das PDF wird in einer Ersatzschrift gesetzt.`;
  };
  font.addEventListener('change', check);
  void check();
  return note;
}

const field = (label: string, control: HTMLElement) => el('label', { class: 'tk-field' }, el('span', {}, label), control);

const choice = (options: readonly (readonly [string, string])[], value: string) =>
  el('select', {}, ...options.map(([key, label]) => el('option', { value: key, selected: key === value }, label)));

/** The name that the Layout tab gives a format. */
function formatLabel(format: PageFormat): string {
  const option = document.querySelector(
    `#layoutPageSize option[value="${CSS.escape(format)}"], #pageSize option[value="${CSS.escape(format)}"]`,
  );
  return option?.textContent ?? format;
}
