import { runsText } from '../../core/model/published';
import { Debounce } from '../../lib/async/clock';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { type Choice, tabs } from '../../lib/ui/tabs';
import {
  type AdvancedLayoutSettings,
  applyDefaultParagraphSpacingV58,
  storeAdvancedLayout,
  storedAdvancedLayout,
} from '../advanced-layout';
import type { BookMatterSettings, BooksetSettings } from '../published';
import { bookset, loadBookMatter, readBookLayout } from '../records';
import { areWordsDivided, setHyphens } from '../text-display';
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
/** Beside the tick for the table of contents. */
const contentsNote = el('small', { title: 'Eines mit Seitenzahlen entsteht, wenn du es aus dem Text entfernst.' }, 'steht schon im Text');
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
    rules.fill(rulesInForce());
    matter.fill(loadBookMatter());
    showContentsInText();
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
  matter.control('tocEnabled').parentElement!.append(contentsNote);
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

/** While the author keeps a table of contents in the text itself, the book gets no other, and its tick would do nothing. */
function showContentsInText() {
  const tick = matter.control('tocEnabled');
  const blocks = window.ManuscriptCore?.syncFromEditor()?.blocks ?? [];
  tick.disabled = blocks.some(({ tocRole, runs }) => tocRole && !!runsText(runs).trim());
  contentsNote.hidden = !tick.disabled;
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

/** A switched-off indent is one of 0 mm here. */
function rulesInForce(): BooksetSettings {
  const rules = bookset();
  return rules.firstLineIndent ? rules : { ...rules, firstLineIndentMm: 0 };
}

function fillPageFields() {
  const { firstLineIndentMm, avoidWidowsOrphans } = rulesInForce();
  const values: Partial<AdvancedLayoutSettings> = {
    ...storedAdvancedLayout(),
    ...window.getPageMargins?.(),
    indentMm: firstLineIndentMm,
    widows: avoidWidowsOrphans,
    hyphen: areWordsDivided(),
    facing: readBookLayout().mirrored,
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
  window.TintenkateBookLayout?.save({ mirrored: settings.facing });
  window.applyPageMargins?.({ top, bottom, left, right });
  applyDefaultParagraphSpacingV58(settings.spaceBefore, settings.spaceAfter);
  setHyphens(settings.hyphen);
  guarded('[Layout V47] Buchsatz-Synchronisierung:', () => {
    const values = rules.read();
    window.TintenkateBookset?.update({ ...values, firstLineIndent: values.firstLineIndentMm! > 0, avoidWidowsOrphans: settings.widows });
  });
  storeAdvancedLayout(settings);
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
