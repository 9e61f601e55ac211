import type { ManuscriptSection } from '../../core/model/published';
import { inWords } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el, fill } from '../../lib/ui/dom';
import { closePopover, openPopover } from '../../lib/ui/popover';
import type { ChapterMode } from '../published';
import { refreshChapterBanner, wireChapterBanner } from './banner';
import { showNeighbours } from './neighbours';
import { sectionAt, sectionTitle } from './sections';

const ids = {
  trigger: 'tintenkateChapterRibbonButton',
  menu: 'tintenkateChapterMenu',
  mode: 'tintenkateChapterModeButton',
  picker: 'tintenkateChapterPicker',
  navigator: 'tintenkateOpenChapterNavigator',
};

/** What the picker shows, in its order. */
let offered: readonly ManuscriptSection[] = [];

/** The section that is in the sheet; undefined for the whole book. */
function current(mode: ChapterMode): ManuscriptSection | undefined {
  const key = mode.isActive() ? mode.activeKey() : null;
  return key === null ? undefined : sectionAt(mode.chapters(), window.ManuscriptCore?.getState()?.blocks ?? [], key);
}

/** Wires the menu „Kapitel“ among the ribbon's tabs, and the hint that only a part of the book is in the sheet. */
export function wireChapterControls(mode: ChapterMode) {
  const trigger = byId(ids.trigger)!;
  const menu = byId(ids.menu)!;
  const modeButton = byId<HTMLButtonElement>(ids.mode)!;
  const picker = byId<HTMLSelectElement>(ids.picker)!;
  const close = () => closePopover(menu);
  trigger.addEventListener('click', () => {
    if (!menu.hidden) return close();
    mode.refresh();
    openPopover(menu, trigger, { display: 'grid' });
  });
  modeButton.addEventListener('click', async () => {
    if (await busy(modeButton, null, () => (mode.isActive() ? mode.leave() : mode.enter()))) close();
  });
  picker.addEventListener('change', async () => {
    if (await mode.enter(offered[picker.selectedIndex])) close();
    else picker.value = current(mode)?.key ?? '';
  });
  byId(ids.navigator)!.addEventListener('click', () => {
    close();
    byId('menuGotoChapters')?.click();
  });
  wireChapterBanner(mode, () => trigger.click());
  mode.refresh();
}

/** Brings menu, banner, the lines around the text and the body's class up to date with the book and with what is in the sheet. */
export function refreshChapterControls(mode: ChapterMode) {
  const isActive = mode.isActive();
  document.body.classList.toggle('tintenkate-chapter-mode', isActive);
  const picker = byId<HTMLSelectElement>(ids.picker);
  const modeButton = byId(ids.mode);
  if (!picker || !modeButton) return;
  const sections = mode.chapters();
  offered = sections;
  const mounted = current(mode);
  const earlier = picker.value;
  fill(
    picker,
    ...sections.map(section =>
      el('option', { value: section.key }, `${section.index + 1}. ${sectionTitle(section)} (${inWords(section.wordCount)})`),
    ),
  );
  picker.value = mounted?.key ?? (sections.some(section => section.key === earlier) ? earlier : (sections[0]?.key ?? ''));
  picker.hidden = !isActive;
  modeButton.textContent = isActive ? 'Gesamtbuch öffnen' : 'Kapitelweise bearbeiten';
  fill(
    document.querySelector(`#${ids.menu} .tintenkate-chapter-hint`)!,
    isActive
      ? 'Nur dieses Kapitel ist im Schreibblatt geladen – Gesamtbuch bleibt gespeichert.'
      : 'Große Bücher: Nur ein Kapitel in den Editor laden',
  );
  const trigger = byId(ids.trigger)!;
  trigger.classList.toggle('is-chapter-mode', isActive);
  trigger.title = mounted
    ? `Aktuelles Kapitel: ${sectionTitle(mounted)} – Kapitel wechseln oder Gesamtbuch öffnen`
    : 'Kapitelweise bearbeiten und Kapitel auswählen';
  refreshChapterBanner(isActive, mounted, sections.length);
  showNeighbours(mode);
}
