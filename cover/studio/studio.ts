import { oncePerFrame } from '../../lib/async/once-per-frame';
import { activeWorkId } from '../../lib/store/key-value';
import { isAnythingOpen } from '../../lib/ui/layers';
import { openModal } from '../../lib/ui/modal';
import { tabs } from '../../lib/ui/tabs';
import { live } from '../active-cover';
import { control, onClick, onDeed } from '../controls';
import { copyOf } from '../design/record';
import { cutOut, encode, renderCoverCanvas } from '../drawing/canvas';
import { ask, blockError, exportError, projectError, showCoverStorageError } from '../notices';
import { exportPdf, exportPng, printCover } from '../print/exports';
import { loadCoverProject, saveCoverProject } from '../print/project-file';
import { forgetProTab, installProTab, refreshPro, updateIsbnPanel } from '../variants/pro-tab';
import { forgetBlurbs, installBlurbs } from './blurbs';
import { installColourAdvisor } from './colour-advisor';
import { installForm, syncInputs } from './form';
import { installGallery, resetGallery } from './gallery';
import { deleteSelected, installInspector, updateInspector } from './inspector';
import { markSelectedRow, renderLayerList, revealSelectedRow } from './layer-list';
import { chooseFileWith, installPictureTools } from './picture';
import { select, watchSelection } from './selection';
import { installStage, markSelectedOnStage, renderStage } from './stage';
import { installSteppers } from './steppers';

const panel = control<HTMLElement>('coverStudioPanel');
const desk = panel.querySelector<HTMLElement>('.cover-desk')!;
const tabPanel = (name: string) => panel.querySelector<HTMLElement>(`[data-cover-panel="${name}"]`);
const isOpen = () => document.body.classList.contains('cover-view');

function showSelection() {
  markSelectedOnStage();
  markSelectedRow();
  updateInspector(live.record);
}

function showHistory() {
  control('coverUndoBtn').disabled = !live.history.canUndo;
  control('coverRedoBtn').disabled = !live.history.canRedo;
}

/** Shows the live cover. A closed studio draws nothing and decodes no picture. */
function render() {
  if (!isOpen()) return;
  desk.inert = !live.belongsTo();
  if (desk.inert) return;
  const cover = live.record;
  control('coverLoadFailure').hidden = true;
  syncInputs(cover);
  renderStage(cover);
  renderLayerList(cover);
  updateIsbnPanel();
  showSelection();
  showHistory();
}

/** The work that suggestions, variants and the print report are about. */
let shownWorkId = activeWorkId();

async function loadAndShow() {
  const workId = activeWorkId();
  if (workId !== shownWorkId) {
    shownWorkId = workId;
    forgetBlurbs();
    forgetProTab();
  }
  if (!live.belongsTo()) desk.inert = true;
  if (!isOpen()) return;
  control('coverLoadFailure').hidden = true;
  const isLoaded = await live.load();
  if (workId !== activeWorkId()) return;
  control('coverLoadFailure').hidden = isLoaded;
  render();
  if (isLoaded && !tabPanel('pro')!.hidden) await refreshPro().catch(blockError);
}

async function reset() {
  const workId = activeWorkId();
  const question = 'Möchtest du die Cover-Gestaltung dieses Werks wirklich zurücksetzen?';
  if ((await ask('Cover zurücksetzen', question, 'Zurücksetzen', true)) && workId === activeWorkId()) await live.reset();
}

async function openLargePreview() {
  const { canvas, sheet } = await renderCoverCanvas(copyOf(live.record));
  const address = URL.createObjectURL(await encode(cutOut(canvas, sheet.trim), 'image/jpeg', 0.95));
  const image = control<HTMLImageElement>('coverLargePreviewImg');
  const release = () => {
    image.removeAttribute('src');
    URL.revokeObjectURL(address);
  };
  if (!isOpen()) return release();
  image.src = address;
  openModal(control('cover3dModal'), { focus: control('cover3dCloseBtn'), onClose: release });
}

function openHelp() {
  const { classList } = document.body;
  openModal(control('coverHelpModal'), { focus: control('coverHelpCloseBtn'), onClose: () => classList.remove('cover-help-open') });
  classList.add('cover-help-open');
}

function onKey(event: KeyboardEvent) {
  if (!isOpen() || desk.inert || event.defaultPrevented || event.altKey) return;
  const target = event.target as Element;
  const key = event.key?.toLowerCase();
  const isStep = (event.ctrlKey || event.metaKey) && (key === 'z' || key === 'y');
  const isDelete = key === 'delete' || key === 'backspace';
  if ((!isStep && !isDelete) || isAnythingOpen()) return;
  // A field of a drawer or of the search keeps its keys; one of the studio keeps only those that delete.
  if (target.closest('input,textarea,select,[contenteditable]') && (isDelete || !panel.contains(target))) return;
  if (isStep) live.step(key === 'y' || event.shiftKey ? 'redo' : 'undo');
  if (isStep || deleteSelected()) event.preventDefault();
}

function install() {
  installSteppers([...panel.querySelectorAll('.cover-tab-panel,.cover-element-inspector')]);
  installForm();
  installGallery();
  installStage();
  installInspector();
  installPictureTools();
  installBlurbs();
  installColourAdvisor();
  installProTab();
  tabs(panel.querySelector<HTMLElement>('.cover-tabs')!, {
    attribute: 'data-cover-tab',
    panel: tabPanel,
    onChoose: name => name === 'pro' && refreshPro().catch(blockError),
  });
  onDeed('coverExportBtn', exportPng, exportError);
  onDeed('coverPdfBtn', exportPdf, exportError);
  onDeed('coverPrintBtn', printCover, exportError);
  onDeed('cover3dBtn', openLargePreview, exportError);
  onDeed('coverSaveProjectBtn', saveCoverProject, projectError);
  chooseFileWith('coverLoadProjectBtn', 'coverProjectInput', file => loadCoverProject(file).catch(projectError));
  onClick('coverResetBtn', () => reset().catch(showCoverStorageError));
  onClick('coverUndoBtn', () => live.step('undo'));
  onClick('coverRedoBtn', () => live.step('redo'));
  onClick('coverHelpBtn', openHelp);
  document.addEventListener('keydown', onKey);
  window.addEventListener('tintenkate:work-changed', loadAndShow);
  live.watch(change => {
    if (change === 'replaced') select(null);
    if (change === 'moved') showHistory();
    else render();
  });
  const revealRow = oncePerFrame(revealSelectedRow);
  watchSelection(() => {
    showSelection();
    revealRow();
  });
}

let installed = false;

/** Fills the opened studio with the cover of the open work. */
export function showCover(): Promise<void> {
  if (!installed) install();
  installed = true;
  resetGallery();
  return loadAndShow();
}
