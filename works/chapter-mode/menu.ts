import type { ManuscriptSection } from '../../core/model/published';
import { inWords } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el, fill } from '../../lib/ui/dom';
import { closePopover, openPopover } from '../../lib/ui/popover';
import type { ChapterMode } from '../published';
import { buildChapterBanner, refreshChapterBanner } from './banner';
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

/** Adds the menu „Kapitel“ to the ribbon's tabs, and the hint that only a part of the book is in the sheet. */
export function buildChapterControls(mode: ChapterMode) {
  const layoutTab = document.querySelector('.ribbon-tabs [data-ribbon-tab="layout"]');
  if (byId(ids.mode) || !layoutTab) return;
  const trigger = el(
    'button',
    {
      type: 'button',
      id: ids.trigger,
      class: 'ribbon-tab tintenkate-chapter-ribbon-button',
      'aria-haspopup': 'true',
      'aria-expanded': 'false',
      'aria-controls': ids.menu,
      onclick: () => (menu.hidden ? open() : close()),
    },
    'Kapitel ',
    el('span', { 'aria-hidden': 'true' }, '▾'),
  );
  const modeButton = el('button', { type: 'button', id: ids.mode, onclick: toggleMode });
  const picker = el('select', { id: ids.picker, title: 'Kapitel auswählen', 'aria-label': 'Kapitel auswählen', onchange: enterPicked });
  const navigator = el(
    'button',
    { type: 'button', id: ids.navigator, title: 'Alle Kapitel ansehen, anspringen und strukturieren', onclick: openNavigator },
    '📑 Kapitelnavigator öffnen',
  );
  const menu = el(
    'div',
    { id: ids.menu, class: 'tintenkate-chapter-menu', role: 'group', 'aria-label': 'Kapitelsteuerung', hidden: true },
    el('div', { class: 'char-modal-kicker' }, 'KAPITELSTEUERUNG'),
    modeButton,
    picker,
    navigator,
    el('small', { class: 'tintenkate-chapter-hint' }),
  );

  function open() {
    mode.refresh();
    openPopover(menu, trigger, { display: 'grid' });
  }

  function close() {
    closePopover(menu);
  }

  async function toggleMode() {
    if (await busy(modeButton, null, () => (mode.isActive() ? mode.leave() : mode.enter()))) close();
  }

  async function enterPicked() {
    if (await mode.enter(offered[picker.selectedIndex])) close();
    else picker.value = current(mode)?.key ?? '';
  }

  function openNavigator() {
    close();
    byId('menuGotoChapters')?.click();
  }

  layoutTab.after(trigger);
  document.body.append(menu);
  buildChapterBanner(mode, () => trigger.click());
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
