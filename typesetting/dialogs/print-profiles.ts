import type { PageFormat } from '../../frame/published';
import { storeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { calculateGutter } from '../page-geometry';
import { bookset, saveBookLayout } from '../records';
import { setHyphens } from '../text-display';

/** What the print services expect. Margins are millimetres. */
const POD_CONFIGS = {
  kdp_6x9: { name: 'Amazon KDP 6 × 9″', format: '6x9', outside: 16, top: 18, bottom: 18 },
  bod_a5: { name: 'BoD / epubli DIN A5', format: 'a5', outside: 15, top: 18, bottom: 18 },
  bod_tb: { name: 'Klassisches Taschenbuch 125×190', format: 'german_tb', outside: 14, top: 16, bottom: 16 },
  kdp_5x8: { name: 'Amazon KDP 5 × 8″', format: '5x8', outside: 14, top: 16, bottom: 16 },
} satisfies Record<string, { name: string; format: PageFormat; outside: number; top: number; bottom: number }>;

type ProfileKey = keyof typeof POD_CONFIGS;

let chosen: Choice<ProfileKey> | undefined;

/** Offers four ready layouts whose inner margin follows the thickness of the book. */
export function openPrintProfiles() {
  const dialog = byId('podExportModal');
  if (!dialog) return;
  chosen ??= wire(dialog);
  updatePodCalculation();
  openModal(dialog, { focus: dialog.querySelector<HTMLElement>('.pod-profile-card.active') });
}

function wire(dialog: HTMLElement): Choice<ProfileKey> {
  const applyThen = (next: () => unknown) => async () => {
    try {
      applyPodLayout();
    } catch (error) {
      console.error('[Druckprofil]', error);
      return nativeAlert(`Layout konnte nicht übernommen werden: ${reasonOf(error)}`);
    }
    closeModal(dialog);
    await next();
  };
  const confirm = () => nativeAlert('✓ Druckfertiger Buchsatz wurde erfolgreich auf dein Manuskript angewendet!');
  const exportPdf = () => window.exportPdf?.();
  byId('podApplyLayoutOnlyBtn')?.addEventListener('click', applyThen(confirm));
  byId('podExportPdfNowBtn')?.addEventListener('click', applyThen(exportPdf));
  return filterPills<ProfileKey>(dialog, { attribute: 'data-format', onChoose: updatePodCalculation });
}

/** The chosen profile, and how thick the book is in its format and margins. */
function calculate() {
  const profile = POD_CONFIGS[chosen!.value];
  const { format, top, bottom, outside } = profile;
  // A wider gutter makes more pages, and those may ask for a wider one still.
  for (let gutter = calculateGutter(1); ; ) {
    const pages = window.bookPageCount?.({ format, margins: { top, bottom, left: gutter, right: outside } }) ?? 1;
    if (calculateGutter(pages) <= gutter) return { ...profile, pages, gutter };
    gutter = calculateGutter(pages);
  }
}

function updatePodCalculation() {
  const { name, pages, gutter, outside, top } = calculate();
  const count = `${pages} ${pages === 1 ? 'Seite' : 'Seiten'}`;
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

/** Sets the book's pages; the writing sheet keeps its side margins. Throws when the store refuses. */
function applyPodLayout() {
  const { format, gutter, outside, top, bottom } = calculate();
  const mirrored = isTicked('podCheckFacing');
  saveBookLayout(mirrored ? { mirrored, insideMm: gutter, outsideMm: outside, gutterMm: 0 } : { mirrored });
  storeText(studioKeys.margins.name, JSON.stringify({ top, bottom, left: gutter, right: outside }));
  const heads = window.TintenkateHeaderFooterLayout;
  if (isTicked('podCheckPageNumOutside')) heads?.save({ ...heads.load(), pageNumPosition: 'bottom-outside' });
  if (isTicked('podCheckWidow') && !bookset().avoidWidowsOrphans) window.TintenkateBookset?.update({ avoidWidowsOrphans: true });
  setHyphens(true);
  for (const id of ['pagesStack', 'pagePreviewStack']) {
    for (const [side, length] of Object.entries({ inside: gutter, outside, top, bottom })) {
      byId(id)?.style.setProperty(`--page-margin-${side}`, `${length}mm`);
    }
  }
  byId('pagesStack')?.classList.toggle('facing-pages', mirrored);
  // Open pages follow the new margins also when the format stays what it was.
  void window.changePageFormat?.(format, 'portrait').then(() => window.refreshPagePreviewAfterLayoutChange?.());
}
