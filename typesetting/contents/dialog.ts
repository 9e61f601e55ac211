import type { SheetNode } from '../../core/editor/published';
import { counted } from '../../lib/text';
import { openCard } from '../../lib/ui/card';
import { byId, el, fill } from '../../lib/ui/dom';
import { closeModal } from '../../lib/ui/modal';
import { RecordFields } from '../dialogs/fields';
import { findTable, headingsIn } from './table';

export interface ContentsChoice {
  /** The deepest level of headings that is listed. */
  level: 2 | 3;
  placement: 'start' | 'cursor';
}

type Deeds = Record<'insert' | 'update' | 'showWithPages', () => void>;

const mostLines = 60;

function statusOf(book: SheetNode | null, headings: number, hasTable: boolean): string {
  if (!book) return 'Bitte zuerst das vollständige Schreibblatt öffnen. Im Kapitelmodus ist nur ein Ausschnitt des Buchs geladen.';
  if (headings)
    return `${counted(headings, 'Überschrift', 'Überschriften')} gefunden${hasTable ? ' · Ein Inhaltsverzeichnis ist bereits eingefügt' : ''}.`;
  return 'Keine Kapitelüberschriften gefunden. Formatiere die Kapiteltitel unter Start → Textformatierung als Überschrift 1, 2 oder 3.';
}

const places = { start: 'Am Buchanfang', cursor: 'Vor dem aktuellen Absatz' };
const levels = { 2: 'Überschriften 1 und 2', 3: 'Überschriften 1 bis 3' };

/** Shows what a table would list and writes the author's choices into `choice`. `book` is null while the sheet lacks part of it. */
export function openContentsDialog(book: SheetNode | null, choice: ContentsChoice, deeds: Deeds) {
  closeModal(byId('tkTocModal'));
  const info = el('p', { id: 'tkTocInfo', class: 'tk-status', role: 'status' });
  const preview = el('div', { id: 'tkTocPreview', role: 'group', tabindex: 0, 'aria-label': 'Vorschau der Kapitelüberschriften' });
  const insert = el(
    'button',
    { type: 'button', id: 'tkTocInsert', class: 'tk-primary', onclick: deeds.insert },
    'In Schreibblatt einfügen',
  );
  const update = el('button', { type: 'button', id: 'tkTocUpdate', onclick: deeds.update }, 'Vorhandenes aktualisieren');
  const pages = el('button', { type: 'button', id: 'tkTocPreviewPages', onclick: deeds.showWithPages }, 'Buchvorschau mit Seitenzahlen');

  function draw() {
    const headings = book ? headingsIn(book, choice.level) : [];
    const hasTable = !!book && !!findTable(book);
    info.textContent = statusOf(book, headings.length, hasTable);
    preview.hidden = !headings.length;
    fill(
      preview,
      ...headings.slice(0, mostLines).map(({ title, level }) => el('div', { style: `padding-left: ${14 * (level - 1)}px` }, title)),
      headings.length > mostLines && el('div', {}, `… und ${headings.length - mostLines} weitere`),
    );
    insert.disabled = pages.disabled = !headings.length || hasTable;
    update.disabled = !headings.length || !hasTable;
  }
  draw();

  const fields = new RecordFields<{ tkTocLevel: string; tkTocPlacement: string }>('id', 'id');
  const choices = fields.build([
    ['tkTocLevel', 'Berücksichtigen:', { options: levels }],
    ['tkTocPlacement', 'Einfügen:', { options: places }],
  ]);
  fields.fill({ tkTocLevel: `${choice.level}`, tkTocPlacement: choice.placement });
  choices.addEventListener('change', () => {
    const { tkTocLevel, tkTocPlacement } = fields.read();
    choice.level = tkTocLevel === '2' ? 2 : 3;
    choice.placement = tkTocPlacement === 'cursor' ? 'cursor' : 'start';
    draw();
  });
  openCard({
    id: 'tkTocModal',
    class: 'contents-card',
    title: '📑 Inhaltsverzeichnis erstellen',
    label: 'Inhaltsverzeichnis erstellen',
    closeButton: true,
    content: [
      el(
        'p',
        {},
        'Das Verzeichnis wird aus den als Überschrift formatierten Kapiteltiteln gebildet. Im Schreibblatt kannst du es einfügen und nach Änderungen aktualisieren.',
      ),
      choices,
      info,
      preview,
      el(
        'small',
        {},
        'Seitenzahlen entstehen erst beim Seitenumbruch und stehen deshalb nur im automatisch erzeugten Verzeichnis der Buchvorschau. Ein Inhaltsverzeichnis im Schreibblatt enthält keine geschätzten Seitenzahlen.',
      ),
    ],
    actions: [pages, update, insert],
  });
  byId('tkTocModal')!.querySelector('[data-close]')!.id = 'tkTocClose';
}
