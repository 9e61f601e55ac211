import { liveEditor } from '../../core/editor/published';
import { publish } from '../../lib/publish';
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, setRules } from '../../lib/ui/dom';
import { drawMenuSwitch } from '../../lib/ui/menu-entry';
import { nativeAlert } from '../../lib/ui/native-box';
import { beforeMenuOpens } from '../menu/bar';
import type { CleanPaperState, TestModeState } from '../published';

const name = 'Vavadorozevi 2.0';
const modeEntry = 'menuSchreibblatt2Pilot';
const paperEntry = 'menuSchreibblatt2PaperPilot';

/** An entry tells of the editor, which may have come or gone since it was drawn. */
function keepDrawn(draw: () => void) {
  draw();
  beforeMenuOpens(draw);
  window.addEventListener('tintenkate:work-changed', draw);
}

/** The switch that lets the insert tools and parked text go through the editor's own commands. */
export function installTestMode() {
  let enabled = textOr(studioKeys.testMode.name, '0') === '1';
  const isEnabled = () => enabled && !!liveEditor();
  const getState = (): TestModeState => ({
    enabled,
    editorReady: !!liveEditor(),
    engine: liveEditor() ? 'ProseMirror' : 'nicht geladen',
    mode: isEnabled() ? 'test' : 'standard',
  });
  const draw = () =>
    drawMenuSwitch(modeEntry, {
      on: enabled,
      lit: isEnabled(),
      pill: !enabled ? 'Aus' : isEnabled() ? 'Test aktiv' : 'Warte auf Editor',
      title: enabled
        ? 'Einfügen und Kofferraum arbeiten mit Editor-Transaktionen. Nicht unterstützte Spezialelemente werden geschützt.'
        : 'Optionaler Testmodus für konsistente Textbearbeitung',
    });
  function setEnabled(on: boolean) {
    if (on && !liveEditor()) {
      void nativeAlert(`${name} braucht den aktiven Editor des Schreibblatts. Bitte zuerst ein Werk in der Schreibansicht öffnen.`);
      return false;
    }
    enabled = !!on;
    writeText(studioKeys.testMode.name, enabled ? '1' : '0');
    draw();
    return getState();
  }
  publish({ TintenkateEditor2: { isEnabled, getState, setEnabled } });
  byId(modeEntry)!.addEventListener('click', () => setEnabled(!enabled));
  keepDrawn(draw);
}

const paper = 'body.schreibblatt2-clean-paper';
const sheet = `${paper}.continuous-writing-mode:not(.page-preview-mode, .zen-live-mode) #pagesStack > .paper.continuous-paper`;
const paperRules = `
${sheet} { min-height: 0; height: auto; margin-block: 0; border: 0; box-shadow: none; background: var(--tk-paper); }
${sheet} .page-editor { min-height: 0; height: auto; overflow: visible; background: transparent; border: 0; box-shadow: none; }
${sheet}.continuous-segment:not(:first-child) { padding-top: 0; }
${paper}.continuous-writing-mode #pagesStack .continuous-page-guides { display: none; }
${paper}.page-preview-mode #pagePreviewStack .preview-page-editor { cursor: default; user-select: text; }
@media print { ${paper} #pagesStack .continuous-page-guides { display: none; } }`;

/** The switch that shows the sheet as one paper without page lines, and the entry that leads to the exact pages. */
export function installCleanPaper() {
  let enabled = textOr(studioKeys.cleanPaper.name, '0') === '1';
  const getState = (): CleanPaperState => ({
    enabled,
    mode: document.body.classList.contains('page-preview-mode') ? 'druckseiten' : 'fortlaufend',
    editorReady: !!liveEditor(),
    pageCount: document.querySelectorAll('#pagePreviewStack .preview-paper').length,
  });
  function draw() {
    document.body.classList.toggle('schreibblatt2-clean-paper', enabled);
    const title = 'Lückenfreies Schreibblatt und unabhängige Druckseitenvorschau; keine Änderung am Manuskriptformat.';
    drawMenuSwitch(paperEntry, { on: enabled, pill: enabled ? 'Aktiv' : 'Aus', title });
  }
  function setEnabled(on: boolean) {
    if (on && !liveEditor()) {
      void window.customAlert?.(name, 'Bitte zuerst ein Manuskript in der Schreibansicht öffnen.');
      return false;
    }
    if (on) window.TintenkateEditor2?.setEnabled(true);
    enabled = !!on;
    writeText(studioKeys.cleanPaper.name, enabled ? '1' : '0');
    draw();
    return getState();
  }
  const openPreview = () => window.showTintenkatePagePreview?.();
  publish({ TintenkatePaper2: { isEnabled: () => enabled, getState, setEnabled, openPreview } });
  setRules('schreibblatt2PaperStyle', paperRules);
  byId(paperEntry)!.addEventListener('click', () => setEnabled(!enabled));
  byId('menuSchreibblatt2PaperPreview')!.addEventListener('click', () => {
    if (liveEditor()) openPreview()?.catch(error => console.error(`[${name}] Seitenvorschau:`, error));
  });
  keepDrawn(draw);
}
