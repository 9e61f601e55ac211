import { storedPageMargins } from '../../frame/published';
import { Debounce } from '../../lib/async/clock';
import { writeJson } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { type Choice, tabs } from '../../lib/ui/tabs';
import type { BookMatterSettings, BooksetSettings } from '../published';
import { bookset, loadBookMatter, readBookLayout, saveBookLayout } from '../records';
import { setHyphens } from '../text-display';
import { type AdvancedLayoutSettings, applyDefaultParagraphSpacingV58, storedAdvancedLayout } from './advanced-layout';
import { showAudit } from './audit-results';
import { matterGroups, ruleGroups } from './field-tables';
import { RecordFields } from './fields';
import { setAnew } from './rules-panel';

export type LayoutTab = 'layout' | 'typeset' | 'matter' | 'audit';

const pageFields: Record<keyof AdvancedLayoutSettings, string> = {
  top: 'modalMarginTop',
  bottom: 'modalMarginBottom',
  left: 'modalMarginLeft',
  right: 'modalMarginRight',
  indentMm: 'modalFirstIndent',
  spaceBefore: 'modalSpaceBefore',
  spaceAfter: 'modalSpaceAfter',
  hyphen: 'modalCheckHyphen',
  facing: 'modalCheckFacing',
  widows: 'modalCheckWidow',
};
const input = (id: string) => byId<HTMLInputElement>(id)!;

const rules = new RecordFields<BooksetSettings>('data-v47-k', 'data-v47-num');
const matter = new RecordFields<BookMatterSettings>('data-v48-k', 'data-v48-text');
let chosenTab: Choice<LayoutTab> | undefined;

const saveMatterSoon = new Debounce(saveMatter);

function saveMatter() {
  saveMatterSoon.cancel();
  window.TintenkateBookMatter?.save(matter.read());
}

/** Opens the book's central layout editor at one of its tabs, filled with what holds now. */
export function openLayoutDialog(dialog: HTMLElement, tab: LayoutTab) {
  chosenTab ??= build(dialog);
  try {
    fillPageFields();
    rules.fill(bookset());
    matter.fill(loadBookMatter());
  } catch (error) {
    console.warn('[Buchsatz V50] Dialog konnte nicht vollständig befüllt werden:', error);
  }
  // Findings of an earlier opening may be those of another work.
  byId('v47AuditResults')!.textContent = 'Noch nicht geprüft.';
  chosenTab.choose(tab);
  openModal(dialog, { focus: dialog.querySelector<HTMLElement>('.v50-tab.active') });
}

function build(dialog: HTMLElement): Choice<LayoutTab> {
  const panel = (tab: LayoutTab) => dialog.querySelector<HTMLElement>(`[data-v50-group=${tab}]`)!;
  const section = (title: string, fields: HTMLElement) =>
    el('section', { class: 'tk-group v47-bookset-section' }, el('h3', { class: 'v47-bookset-title' }, title), fields);
  panel('typeset').append(...ruleGroups.map(({ title, fields }) => section(title, rules.build(fields))));
  const placeholder = { title: 'In bestehenden Kopf-/Fußzeilen kann {kapitel} verwendet werden.' };
  panel('typeset').lastElementChild!.append(el('small', placeholder, 'Platzhalter: ', el('b', {}, '{kapitel}')));
  panel('typeset').firstElementChild!.append(blankLinesButton());
  panel('matter').append(...matterGroups.map(({ title, fields }) => section(title, matter.build(fields))));
  panel('matter').addEventListener('change', saveMatter);
  // The window may be closed while the caret still stands in the acknowledgements, and then no "change" comes.
  panel('matter').addEventListener('input', () => saveMatterSoon.start(400));

  // Two tabs offer the same indent; whichever field the author uses has to count.
  const indents = [input(pageFields.indentMm), rules.control('firstLineIndentMm')];
  for (const field of indents) {
    field.addEventListener('input', () => {
      indents.find(other => other !== field)!.value = field.value;
    });
  }

  const audit = byId<HTMLButtonElement>('v47RunAudit')!;
  const runAudit = async () => showAudit(byId('v47AuditResults')!, 'v47-audit', () => closeModal(dialog));
  audit.addEventListener('click', () => busy(audit, '⏳ Prüfung läuft …', runAudit));
  const apply = byId<HTMLButtonElement>('btnApplyLayoutModal')!;
  apply.addEventListener('click', () => busy(apply, '⏳ Layout wird übernommen …', () => applyOrReport(dialog)));
  return tabs<LayoutTab>(dialog.querySelector('.v50-tabs')!, {
    attribute: 'data-v50-tab',
    panel,
    onChoose: () => dialog.querySelector('.v50-scroll')!.scrollTo(0, 0),
  });
}

/** The rule for blank lines takes paragraphs out of the manuscript, so it acts only when the author asks. */
function blankLinesButton(): HTMLElement {
  const onclick = () => {
    window.TintenkateBookset?.update({ collapseMultipleBlankLines: rules.read().collapseMultipleBlankLines });
    setAnew();
  };
  const title = 'Lässt von mehreren Leerzeilen eine stehen, wenn „Mehrfache Leerzeilen bereinigen“ angekreuzt ist';
  return el('div', {}, el('button', { type: 'button', title, onclick }, 'Buchsatz neu berechnen'));
}

function fillPageFields() {
  const layout = readBookLayout();
  const { firstLineIndentMm, avoidWidowsOrphans } = bookset();
  const values: Partial<AdvancedLayoutSettings> = {
    ...storedAdvancedLayout(),
    ...storedPageMargins(),
    ...(layout.mirrored && { left: layout.insideMm, right: layout.outsideMm }),
    indentMm: firstLineIndentMm,
    widows: avoidWidowsOrphans,
  };
  for (const [name, id] of Object.entries(pageFields)) {
    const value = values[name as keyof AdvancedLayoutSettings];
    if (typeof value === 'boolean') input(id).checked = value;
    else if (typeof value === 'number') input(id).value = String(value);
  }
}

function readPageFields(): AdvancedLayoutSettings {
  const shownBy = (field: HTMLInputElement) => (field.type === 'checkbox' ? field.checked : Math.max(0, Number(field.value)));
  const values = Object.entries(pageFields).map(([name, id]) => [name, shownBy(input(id))]);
  return Object.fromEntries(values);
}

async function applyOrReport(dialog: HTMLElement) {
  try {
    await applyAdvancedLayoutModalV44(dialog);
  } catch (error) {
    console.error('[Layout V45] Übernehmen fehlgeschlagen:', error);
    await nativeAlert(`Layout konnte nicht übernommen werden: ${reasonOf(error)}`);
  }
}

/** Rejects when the margins can't be stored. What fails after them keeps no later step from running. */
async function applyAdvancedLayoutModalV44(dialog: HTMLElement) {
  const settings = readPageFields();
  const { top, bottom, left, right } = settings;
  window.applyPageMargins?.({ top, bottom, left, right });
  // Mirrored pages take their sides from the book's own record.
  if (readBookLayout().mirrored) saveBookLayout({ insideMm: left, outsideMm: right });
  applyDefaultParagraphSpacingV58(settings.spaceBefore, settings.spaceAfter);
  setHyphens(settings.hyphen);
  for (const id of ['pagesStack', 'pagePreviewStack']) byId(id)?.classList.toggle('facing-pages', settings.facing);
  guarded('[Layout V47] Buchsatz-Synchronisierung:', () => {
    const values = rules.read();
    window.TintenkateBookset?.update({ ...values, firstLineIndent: values.firstLineIndentMm! > 0, avoidWidowsOrphans: settings.widows });
  });
  writeJson(studioKeys.advancedLayout.name, settings);
  guarded('[Layout V47] Schreibblatt:', () => window.updateContinuousWritingSheetLayout?.());
  void window.saveLocal?.();
  void window.refreshPagePreviewAfterLayoutChange?.();
  closeModal(dialog);
  const message = 'Die Layout-Einstellungen wurden übernommen. Schreibblatt, Buchsatz und Seitenhilfslinien wurden neu berechnet.';
  await window.customAlert?.('Layout übernommen', message, '✓', 'LAYOUT');
}

function guarded(tag: string, step: () => void) {
  try {
    step();
  } catch (error) {
    console.warn(tag, error);
  }
}
