import { byId } from '../../lib/ui/dom';
import { toggleFullscreen } from '../../lib/ui/fullscreen';
import { isAnythingOpen } from '../../lib/ui/layers';
import { type Shortcut, shortcutOf } from '../../lib/ui/shortcuts';
import { goToEdge } from '../comforts/jumps';
import { changeSheetFont } from '../comforts/sheet-font';
import { toggleTypewriter } from '../comforts/typewriter';
import { toggleXray } from '../comforts/xray';
import { beforeMenuOpens, closeAllMenus } from './bar';

/** What a menu entry does, and whether it can do it now. Both are asked at the moment of use. */
interface Action {
  ready(): boolean;
  use(): unknown;
}

type Published = { [Name in keyof Window]-?: NonNullable<Window[Name]> extends (...args: never[]) => unknown ? Name : never }[keyof Window];
type Arguments<Name extends Published> = Parameters<Extract<Window[Name], (...args: never[]) => unknown>>;

/** Calls a name that some room publishes. */
function call<Name extends Published>(name: Name, ...args: Partial<Arguments<Name>>): Action {
  return {
    ready: () => typeof window[name] === 'function',
    use: () => (window[name] as ((...args: unknown[]) => unknown) | undefined)?.(...args),
  };
}

/** Presses a button that stands elsewhere in the window. */
function press(id: string): Action {
  return {
    ready: () => byId<HTMLButtonElement>(id)?.disabled === false,
    use: () => byId(id)?.click(),
  };
}

const always = (use: () => unknown): Action => ({ ready: () => true, use });

/** What the entries with an id do. Switches that are not here are the business of their rooms. */
const actions: Record<string, Action> = {
  menuOpenDoc: press('workFileInput'),
  menuSave: {
    ready: () => !!(window.smartSave ?? window.saveLocal),
    use: () => (window.smartSave ? window.smartSave(true) : window.saveLocal?.({ fullMirror: true })),
  },
  menuSaveAs: call('saveWorkAsFile'),
  menuBackup: call('openBackupSyncDirect', 'export'),
  menuRestore: call('openBackupSyncDirect', 'restore'),
  menuOpenVersions: call('openVersionsModal'),
  menuStorageDoctor: call('openStorageDoctor'),
  menuExportEpub: call('exportEpub'),
  menuExportDocx: call('exportDocx'),
  menuExportNormseite: call('exportNormseiten'),
  menuExportPrintReadyPdf: call('openPrintProfiles'),
  menuExportPdf: call('exportPdf'),
  menuExportZip: call('exportProjectZip'),
  menuPrint: call('printBook'),
  menuExit: always(() => window.close()),

  menuViewWriting: call('showTintenkateWritingView'),
  menuViewPages: call('showTintenkatePagePreview'),
  menuViewZen: press('topbarZenBtn'),
  menuViewTypewriter: always(toggleTypewriter),
  menuViewBirdEye: call('openTintenkateBirdEye'),
  menuViewXray: always(toggleXray),
  menuZoomIn: always(() => changeSheetFont(1)),
  menuZoomOut: always(() => changeSheetFont(-1)),

  menuGotoChapters: call('openChapterDrawer'),
  menuGotoStart: always(() => goToEdge('start')),
  menuGotoEnd: always(() => goToEdge('end')),
  menuGotoStats: call('openStatsDashboard'),

  menuExtraGhostwriter: press('ghostwriterBtn'),
  menuExtraPlotTwists: call('generatePlotTwists'),
  menuExtraTTS: { ready: () => !!window.setRightSidebarView, use: showReadAloud },
  menuExtraTension: call('openTensionCurve'),
  menuPersonalDictionaryV54: {
    ready: () => !!window.TintenkateDictionaryManager,
    use: () => window.TintenkateDictionaryManager?.open('dict'),
  },
  menuExtraBowl: call('toggleSingingBowl'),
  menuExtraMeditation: call('toggleMeditationDrone'),
  menuExtraRain: call('toggleRain'),
  menuExtraFire: call('toggleFire'),

  menuHelpAiGuide: call('openHelpChat'),
  menuHelpFind: call('openFindReplace'),
  menuHelpDictate: call('toggleDictation'),
  // Pages that still hold are not laid out again, so this is as quick as printing them at once, and never yesterday's book.
  menuHelpPrint: call('printBook'),
  menuHelpGhost: press('ghostwriterBtn'),
  menuHelpZen: press('topbarZenBtn'),
  menuHelpFullscreen: always(() => toggleFullscreen().catch(() => {})),
};

/** Gives the menu entries their deeds, and the window its shortcuts. */
export function installMenuActions() {
  for (const entry of document.querySelectorAll<HTMLButtonElement>('.topbar .menu-entry[id]')) {
    entry.addEventListener('click', () => {
      closeAllMenus();
      run(actions[entry.id]);
    });
  }
  for (const option of document.querySelectorAll<HTMLButtonElement>('.type-sound-opt')) {
    option.addEventListener('click', () => window.setTypewriterSoundModel?.(option.dataset.sound as 'off'));
  }
  // There the keys of the page view open a private window, and no page can prevent it.
  if (navigator.userAgent.includes('Firefox/')) byId('menuViewPages')?.querySelector('.menu-shortcut')?.remove();
  beforeMenuOpens(updateEntries);
  document.addEventListener('keydown', onShortcut);
  window.addEventListener('beforeprint', () => {
    const built = document.querySelector('#pagePreviewStack .preview-paper');
    if (built && !byId('tintenkatePrintRoot')) window.prepareTintenkatePrintRoot?.();
  });
  window.addEventListener('afterprint', () => window.cleanupTintenkatePrintRoot?.());
}

async function run(action: Action | undefined) {
  try {
    await action?.use();
  } catch (error) {
    // Whoever offers an action tells the author about its failures; here it is only kept from vanishing.
    console.error('[Menü]', error);
  }
}

/** An entry whose room is not there, or not ready, can't be chosen. One that is busy looks after itself. */
function updateEntries(panel: HTMLElement) {
  for (const entry of panel.querySelectorAll<HTMLButtonElement>('.menu-entry')) {
    if (entry.getAttribute('aria-busy') === 'true') continue;
    const action = actions[entry.id];
    if (action) entry.disabled = !action.ready();
    else if (entry.classList.contains('type-sound-opt')) entry.disabled = !window.setTypewriterSoundModel;
  }
}

/** The entries that have a key of their own, by what the table of keys calls it. It acts wherever the focus is. */
const entriesWithKey: Partial<Record<Shortcut, string>> = {
  'zen mode': 'menuViewZen',
  dictate: 'menuHelpDictate',
  search: 'menuHelpFind',
  print: 'menuHelpPrint',
};

function onShortcut(event: KeyboardEvent) {
  const shortcut = shortcutOf(event);
  const action = shortcut && actions[entriesWithKey[shortcut] ?? ''];
  if (!action?.ready()) return;
  event.preventDefault();
  if (event.repeat) return;
  closeAllMenus();
  // What opens behind a dialog would take the keyboard away from it.
  if (!isAnythingOpen()) run(action);
}

function showReadAloud() {
  byId('audioNavBtn')?.click();
  setTimeout(() => {
    const play = byId('ttsPlayBtn');
    play?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    play?.focus({ preventScroll: true });
  }, 100);
}
