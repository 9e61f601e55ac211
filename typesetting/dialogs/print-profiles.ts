import type { PageFormat } from '../../frame/published';
import { inPages, reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { layOutWithGutter } from '../gutter';
import { calculateGutter } from '../page-geometry';
import { bookset } from '../records';
import { setHyphens } from '../text-display';

/** What the print services expect. Margins are millimetres. */
const POD_CONFIGS = {
  kdp_6x9: { name: 'Amazon KDP 6 × 9″', format: '6x9', outside: 16, top: 18, bottom: 18 },
  bod_a5: { name: 'BoD / epubli DIN A5', format: 'a5', outside: 15, top: 18, bottom: 18 },
  bod_tb: { name: 'Klassisches Taschenbuch 125×190', format: 'german_tb', outside: 14, top: 16, bottom: 16 },
  kdp_5x8: { name: 'Amazon KDP 5 × 8″', format: '5x8', outside: 14, top: 16, bottom: 16 },
} satisfies Record<string, { name: string; format: PageFormat; outside: number; top: number; bottom: number }>;

type ProfileKey = keyof typeof POD_CONFIGS;

/** None while the book has a format of its own, which only a card that the author presses may change. */
let chosen: Choice<ProfileKey | 'none'> | undefined;

/** Offers four ready layouts whose inner margin follows the thickness of the book, marked the one in the book's own format. */
export function openPrintProfiles() {
  const dialog = byId('podExportModal');
  if (!dialog) return;
  chosen ??= wire(dialog);
  const format = byId<HTMLSelectElement>('pageSize')?.value;
  const own = (Object.keys(POD_CONFIGS) as ProfileKey[]).find(key => POD_CONFIGS[key].format === format);
  chosen.choose(own ?? 'none');
  openModal(dialog, { focus: dialog.querySelector<HTMLElement>('.pod-profile-card.active') });
}

function wire(dialog: HTMLElement): Choice<ProfileKey | 'none'> {
  const apply = async (layOut?: () => Promise<void>) => {
    try {
      await applyPodLayout(chosen!.value as ProfileKey);
      await layOut?.();
    } catch (error) {
      console.error('[Druckprofil]', error);
      await nativeAlert(`Layout konnte nicht übernommen werden: ${reasonOf(error)}`);
      return false;
    }
    closeModal(dialog);
    return true;
  };
  const onClick = (id: string, use: () => Promise<unknown>) => {
    const button = byId<HTMLButtonElement>(id);
    button?.addEventListener('click', () => busy(button, '⏳ Layout wird übernommen …', use));
  };
  onClick('podApplyLayoutOnlyBtn', async () => {
    if (await apply(layOutWithGutter)) await nativeAlert('✓ Druckfertiger Buchsatz wurde erfolgreich auf dein Manuskript angewendet!');
  });
  onClick('podExportPdfNowBtn', async () => {
    if (await apply()) void window.exportPdf?.({ gutterFollowsPages: true });
  });
  return filterPills<ProfileKey | 'none'>(dialog, { attribute: 'data-format', onChoose: updatePodCalculation });
}

/** The profile, and how thick the book is in its format and margins. */
function calculate(key: ProfileKey) {
  const profile = POD_CONFIGS[key];
  const { format, top, bottom, outside } = profile;
  // A wider gutter makes more pages, and those may ask for a wider one still.
  for (let gutter = calculateGutter(1); ; ) {
    const pages = window.bookPageCount?.({ format, margins: { top, bottom, left: gutter, right: outside } }) ?? 1;
    if (calculateGutter(pages) <= gutter) return { ...profile, pages, gutter };
    gutter = calculateGutter(pages);
  }
}

function updatePodCalculation(key: ProfileKey | 'none') {
  for (const id of ['podApplyLayoutOnlyBtn', 'podExportPdfNowBtn']) byId<HTMLButtonElement>(id)!.disabled = key === 'none';
  if (key === 'none') {
    setText('podCalcPagesBadge', '–');
    setText('podGutterDetails', 'Dein Buch hat keines dieser Formate. Es behält seines, bis du eines wählst.');
    return setText('podGutterHint', '');
  }
  const { name, pages, gutter, outside, top } = calculate(key);
  const count = inPages(pages);
  const length = (millimetres: number) => el('b', {}, `${millimetres} mm`);
  setText('podCalcPagesBadge', count);
  fill(
    byId('podGutterDetails')!,
    el('div', {}, 'Format: ', el('b', {}, name)),
    el('div', {}, 'Innenrand (Bundsteg): ', length(gutter), ' · Außen: ', length(outside), ' · Oben/Unten: ', length(top)),
  );
  setText('podGutterHint', `✓ Automatisch berechnet für ${count} nach Richtlinien von Amazon KDP & BoD.`);
}

const isTicked = (id: string) => byId<HTMLInputElement>(id)?.checked ?? true;

/** Sets the book's pages. Rejects when the store refuses. */
async function applyPodLayout(key: ProfileKey) {
  const { format, gutter, outside, top, bottom } = calculate(key);
  const mirrored = isTicked('podCheckFacing');
  window.TintenkateBookLayout?.save({ mirrored, gutterMm: 0 });
  window.applyPageMargins?.({ top, bottom, left: gutter, right: outside });
  const heads = window.TintenkateHeaderFooterLayout;
  if (isTicked('podCheckPageNumOutside')) heads?.save({ ...heads.load(), pageNumPosition: 'bottom-outside' });
  if (isTicked('podCheckWidow') && !bookset().avoidWidowsOrphans) window.TintenkateBookset?.update({ avoidWidowsOrphans: true });
  setHyphens(true);
  await window.changePageFormat?.(format, 'portrait');
  // Open pages follow the new margins also when the format stays what it was.
  await window.refreshPagePreviewAfterLayoutChange?.();
}
