import { publish } from '../../lib/publish';
import { byId, onEnter } from '../../lib/ui/dom';
import { wireHelp } from '../../lib/ui/modal';
import { installResultDialog, showDramaResult, showJob } from './result-dialog';

/** The tools, with their long prompts and word lists, are loaded when the panel is first shown. */
async function use(controlId: string) {
  const { tools } = await import('./tools');
  // In the middle of a switch the sheet still holds the text of the work before.
  await window.TintenkateSession?.whenFree();
  await tools[controlId]?.();
}

function wirePanel(panel: HTMLElement) {
  const whenShown = new MutationObserver(() => {
    if (panel.hidden) return;
    whenShown.disconnect();
    void use('bodyEmotionSelect');
  });
  whenShown.observe(panel, { attributeFilter: ['hidden'] });
  panel.addEventListener('click', event => {
    const button = (event.target as Element).closest('button[id]');
    if (button) void use(button.id);
  });
  // The way to a passage leaves the keyboard in the sheet: giving it back to a whole novel takes the browser a tenth of a second.
  panel.addEventListener('mousedown', event => {
    if ((event.target as Element).closest('.fw-box button, article button')) event.preventDefault();
  });
  byId('bodyEmotionSelect')?.addEventListener('change', () => use('bodyEmotionSelect'));
  onEnter(byId('customBodyInput'), () => use('findCustomBodyBtn'));
  wireHelp('openLektorHelpBtn', 'lektorHelpModal');
}

/** Starts the desk and the result dialog that it shares with the plot tools. */
export function installLektorDesk() {
  if (!window.TintenkateLektorQuality) console.error('[Lektor] Der Qualitätskern fehlt; KI-Änderungen lassen sich nicht sicher anwenden.');
  publish({ showJob, showDramaResult });
  installResultDialog();
  const panel = byId('lektorSidePanel');
  if (panel) wirePanel(panel);
}
