import { numberedChapters } from '../../chapters/published';
import { counted } from '../../lib/text';
import { el, fill } from '../../lib/ui/dom';
import { nameDraft, settleDraft } from '../../lib/ui/drafts';
import { leaveForm } from '../../lib/ui/focus';
import { drawRows } from '../../lib/ui/rows';
import { endClick } from '../../lib/ui/second-click';
import {
  coloured,
  confirmDeletion,
  emptyFields,
  enterPresses,
  field,
  keepDraftWithWork,
  onClick,
  part,
  signButton,
  tell,
  typed,
} from '../controls';
import { freshId, removeFrom } from '../plan';
import type { ChapterSubplotMap, Subplot } from '../published';
import { shownWork } from '../shown-work';
import { chaptersOf, strandIdsAt, strandMarksOf, subplots } from './plot-data';
import { findGaps, phases, timesMarked } from './strands';

/** Warns of open strands that have been missing from the last chapters. */
function detectSubplotGaps(strands: readonly Subplot[], map: ChapterSubplotMap, chapters: readonly { position: number }[]) {
  const idsByChapter = chapters.map(({ position }) => strandIdsAt(map, position));
  const alerts = findGaps(strands, idsByChapter).map(({ title, gap, last }) =>
    el(
      'div',
      { class: 'subplot-gap-alert' },
      ...['⚠️ ', el('b', {}, title), ' pausiert seit ', el('b', {}, counted(gap, 'Kapitel', 'Kapiteln')), ` (zuletzt in Kap. ${last})!`],
    ),
  );
  fill(part('subplotGapAlertsContainer'), ...alerts);
  part('subplotGapAlertsContainer').hidden = !alerts.length;
}

/** Draws the strands with their phases, and the warnings about their gaps. */
export function renderSubplots() {
  const strands = subplots.read();
  const all = chaptersOf(shownWork());
  const chapters = numberedChapters(all ?? []);
  const map = strandMarksOf(shownWork(), all);
  const list = part('subplotsListContainer');
  detectSubplotGaps(strands, map, chapters);
  if (!strands.length) return fill(list, el('p', { class: 'tk-empty' }, 'Keine Subplots angelegt.'));
  const rows = strands.map(strand => ({ ...strand, chapters: timesMarked(map, strand.id, chapters) }));
  drawRows(list, rows, rowOf);
}

function rowOf({ id, title, desc, color, phase, chapters }: Subplot & { chapters: number }): HTMLElement {
  const changePhase = () => {
    const isStored = subplots.change(strands => {
      for (const strand of strands) if (strand.id === id) strand.phase = choice.value as Subplot['phase'];
    });
    if (!isStored) choice.value = phase;
  };
  const choice = el(
    'select',
    { class: 'btn-change-phase', 'aria-label': `Phase von ${title}`, onchange: changePhase },
    ...Object.entries(phases).map(([key, { name }]) => new Option(name, key, false, key === phase)),
  );
  const row = el(
    'div',
    { class: 'subplot-item-row', 'data-sp-id': id },
    el('span', { class: 'data-dot' }),
    el('b', { title: desc || title }, title),
    el('span', { class: `phase-pill phase-${phase}`, 'aria-hidden': 'true' }, `${phases[phase].sign} ${phases[phase].name}`),
    el('small', {}, `In ${counted(chapters, 'Kapitel', 'Kapiteln')} aktiv`),
    choice,
    signButton('✕', 'Strang löschen', { class: 'btn-card-micro btn-del-sp', onclick: () => deleteSubplot(id, title) }),
  );
  return coloured(row, color);
}

async function deleteSubplot(id: string, title: string) {
  const question = `Möchtest du den Strang „${title || 'Subplot'}“ wirklich löschen?`;
  if (!(await confirmDeletion('Handlungsstrang löschen', question, 'Strang löschen', 'DRAMATURGIE'))) return;
  subplots.change(strands => removeFrom(strands, strand => strand.id === id));
}

function showForm(isShown: boolean) {
  endClick();
  if (!isShown) leaveForm(part('addSubplotBtn'));
  part('subplotInputWrap').hidden = !isShown;
  if (isShown) part('subplotTitleInput').focus();
}

function addSubplot() {
  const title = typed('subplotTitleInput');
  if (!title) return tell('Eingabe fehlt', 'Bitte gib einen Titel für den Handlungsstrang ein.', '⚠️', 'DRAMATURGIE');
  const phase = field('subplotPhaseInput').value as Subplot['phase'];
  const strand = { title, color: typed('subplotColorInput'), desc: typed('subplotDescInput'), phase };
  if (!subplots.change(strands => strands.push({ id: freshId('sp_', strands), ...strand }))) return;
  emptyFields('subplotTitleInput', 'subplotDescInput');
  showForm(false);
}

export function installSubplots() {
  const form = part('subplotInputWrap');
  const giveUp = () => {
    settleDraft(form);
    showForm(false);
  };
  onClick({ addSubplotBtn: () => showForm(!!form.hidden), cancelSubplotBtn: giveUp, saveSubplotBtn: addSubplot });
  enterPresses('saveSubplotBtn', form);
  keepDraftWithWork(form);
  nameDraft(form, 'Angefangener Handlungsstrang');
}
