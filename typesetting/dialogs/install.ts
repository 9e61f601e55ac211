import { publish } from '../../lib/publish';
import { byId, el } from '../../lib/ui/dom';
import { nativeConfirm } from '../../lib/ui/native-box';
import { closePopover } from '../../lib/ui/popover';
import { applyDefaultParagraphSpacingV58, storedAdvancedLayout } from '../advanced-layout';
import { resetLayout } from '../layout-ribbon';
import { showHyphens } from '../text-display';
import type { LayoutTab } from './layout-dialog';

// The ways into the dialogs. Each dialog is loaded when it is first opened.

/** Opens the layout dialog at a tab; on a page without that dialog, a panel with the rules. */
export async function openLayoutAt(tab: LayoutTab) {
  const dialog = byId('layoutSettingsModal');
  if (dialog) (await import('./layout-dialog')).openLayoutDialog(dialog, tab);
  else (await import('./rules-panel')).openRulesPanel();
}

function enable(id: string, use: () => unknown) {
  const button = byId<HTMLButtonElement>(id);
  if (!button) return;
  button.disabled = false;
  button.onclick = use;
}

/** What was applied in the dialog holds from the start. Margins and rules have records and starts of their own. */
export function installLayoutDialog() {
  const { spaceBefore, spaceAfter, hyphen } = storedAdvancedLayout();
  applyDefaultParagraphSpacingV58(spaceBefore, spaceAfter);
  showHyphens(hyphen === true);
  enable('openAdvancedLayoutBtn', () => openLayoutAt('layout'));
  enable('resetLayoutBtn', async () => (await nativeConfirm('Layout auf Standardwerte zurücksetzen?')) && resetLayout());
}

export function installPrintProfiles() {
  publish({ openPrintProfiles: async () => (await import('./print-profiles')).openPrintProfiles() });
}

export function installFrontMatter() {
  enable('openTiteleiModalBtn', async () => (await import('./front-matter')).openFrontMatterDialog());
}

/** The way in is the last entry of the margin menu. */
export function installBookLayoutDialog() {
  const open = async () => (await import('./book-layout-dialog')).openBookLayoutDialog();
  publish({ TintenkateBookLayoutDialog: { open } });
  const menu = byId('marginMenu');
  if (!menu || byId('tk2BookLayoutButton')) return;
  const onclick = () => {
    closePopover(menu);
    void open();
  };
  const title = 'Gespiegelte Seitenränder, Bundsteg, Kopf- und Fußzeilen, Seitennummerierung';
  const entry = { type: 'button', id: 'tk2BookLayoutButton', class: 'tk2-layout-menu-button', title, onclick };
  menu.append(el('div', { class: 'menu-divider' }), el('button', entry, '📖 Professionelles Buchlayout …'));
}
