import type { HeaderFooterSettings } from '../../frame/published';
import { reasonOf } from '../../lib/text';
import { openCard } from '../../lib/ui/card';
import { byId, el } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { layoutRefusal } from '../page-geometry';
import type { BookLayoutSettings } from '../published';
import { bookLayoutGroups } from './field-tables';
import { RecordFields } from './fields';

type Values = BookLayoutSettings & HeaderFooterSettings;

/** Edits mirrored margins, heads, feet and page numbers of the active work in one form. */
export function openBookLayoutDialog() {
  const { TintenkateBookLayout: layout, TintenkateHeaderFooterLayout: heads } = window;
  if (!layout || !heads || byId('tk2BookLayoutPanel')) return;
  const fields = new RecordFields<Values>('name', 'name');
  const groups = bookLayoutGroups.map(({ title, fields: list }) =>
    el('section', { class: 'tk-group', role: 'group', 'aria-label': title }, el('h3', {}, title), fields.build(list)),
  );
  fields.fill({ ...layout.load(), ...heads.load() });
  const mirrored = fields.control('mirrored') as HTMLInputElement;
  const enableMargins = () => {
    for (const name of ['insideMm', 'outsideMm', 'gutterMm'] as const) fields.control(name).disabled = !mirrored.checked;
  };
  mirrored.addEventListener('change', enableMargins);
  enableMargins();

  const apply = async () => {
    const values = fields.read();
    const [newLayout, newHeads] = [withValues(layout.load(), values), withValues(heads.load(), values)];
    const refusal = layoutRefusal(newLayout, pageWidth());
    if (refusal) return nativeAlert(refusal);
    try {
      layout.save(newLayout);
      heads.save(newHeads);
      close();
      await layout.refresh();
    } catch (error) {
      console.error('[Tintenkate Buchlayout]', error);
      await nativeAlert(`Buchlayout konnte nicht gespeichert/aktualisiert werden: ${reasonOf(error)}`);
    }
  };
  const close = openCard({
    id: 'tk2BookLayoutPanel',
    class: 'setting-dialog book-layout-card',
    title: '📖 Professionelles Buchlayout',
    label: 'Buchlayout und Seitenzahlen',
    closeButton: true,
    content: [
      el('p', {}, 'Die Einstellungen gelten für das aktuelle Werk und die Druckseitenvorschau. Der Manuskripttext wird nicht verändert.'),
      el(
        'div',
        { class: 'setting-scroll' },
        ...groups,
        el(
          'small',
          {},
          'Platzhalter: {titel}, {autor}, {kapitel}, {seite}, {gesamt}. Bei Buchsatz-Änderungen wird die Seitenvorschau neu berechnet; bestehende Textstellen und Kapitel bleiben unverändert.',
        ),
      ),
    ],
    actions: [
      el('button', { type: 'button', 'data-close': true }, 'Abbrechen'),
      el('button', { type: 'submit', class: 'tk-primary', formnovalidate: true }, 'Übernehmen'),
    ],
    focus: mirrored,
    isForm: true,
    onSubmit: apply,
  });
}

/** The record with those of the values that are its own. */
function withValues<T extends object>(record: T, values: Partial<Values>): T {
  return { ...record, ...Object.fromEntries(Object.entries(values).filter(([name]) => name in record)) };
}

function pageWidth(): number {
  const stack = byId('pagePreviewStack');
  return (stack && Number.parseFloat(getComputedStyle(stack).getPropertyValue('--page-w'))) || 148;
}
