import { saveChange } from '../../frame/published';
import { el, hide, show } from '../../lib/ui/dom';
import type { BooksetSettings } from '../published';
import { bookset } from '../records';
import { showAudit } from './audit-results';
import { panelGroups } from './field-tables';
import { RecordFields } from './fields';

const fields = new RecordFields<BooksetSettings>('data-k', 'data-num-k');
let panel: HTMLElement | undefined;

/** The rules beside the text, for a page without the layout dialog. Every change holds at once. */
export function openRulesPanel() {
  panel ??= document.body.appendChild(build());
  fields.fill(bookset());
  show(panel);
}

function build(): HTMLElement {
  const close = () => hide(panel!);
  const group = (title: string, ...content: HTMLElement[]) => el('section', { class: 'tk-group' }, el('h3', {}, title), ...content);
  const results = el('div', { id: 'booksetAuditResultsV46', role: 'status' }, 'Noch nicht geprüft.');
  const audit = () => showAudit(results, 'audit', close);
  return el(
    'aside',
    { id: 'booksetPanelV43', class: 'bookset-panel-v43 tk-popover', onchange: () => window.TintenkateBookset?.update(fields.read()) },
    el('header', { class: 'tk-head' }, el('h2', {}, '📖 Buchsatz')),
    el(
      'small',
      {},
      'Die Tintenkate setzt dein Werk bei einem Wechsel des Buchformats automatisch neu. Absätze bleiben Inhalt – Seitenumbrüche werden neu berechnet.',
    ),
    ...panelGroups.map(({ title, fields: list }) => group(title, fields.build(list))),
    group('Buchsatzprüfung', results, el('button', { type: 'button', id: 'booksetAuditV46', onclick: audit }, 'Buchsatz prüfen')),
    el(
      'div',
      { class: 'tk-row-actions' },
      el('button', { type: 'button', id: 'booksetCloseV43', onclick: close }, 'Schließen'),
      el('button', { type: 'button', id: 'booksetApplyV43', class: 'tk-primary', onclick: setAnew }, 'Buchsatz neu berechnen'),
    ),
  );
}

/** Joins the sheet's runs of blank lines, if the rules say so, and reports. */
export function setAnew() {
  const removed = window.TintenkateBookset?.apply() ?? 0;
  void saveChange();
  const n = removed > 1 ? 'n' : '';
  const message = removed
    ? `Der Buchsatz wurde neu berechnet. ${removed} überzählige Layout-Leerzeile${n} wurde${n} zusammengeführt.`
    : 'Der Buchsatz wurde mit den aktuellen Regeln neu berechnet.';
  const reach = window.TintenkateChapterMode?.isActive()
    ? '\nIm Kapitelmodus werden Leerzeilen nur im geöffneten Abschnitt bereinigt.'
    : '';
  void window.customAlert?.('Buchsatz', message + reach, '📖', 'LAYOUT');
}
