import { hideBrowserScript } from './hide-browser';
import type { BrowserEvent, Pipe } from './pipe';
import { openWithSystem } from './run';

interface Settings {
  browser: Pipe;
  /** Of the program's page. */
  origin: string;
  /** The target of the studio's window. */
  studio: string;
}

const printDialog = 'chrome://print/';
/** The host's own warning on systems without dialogs. */
const warning = 'data:text/html,';

/** The browser's PDF view puts the address there, and tells nobody when: so the name comes once more after it. */
const nameInTitle = `{
  const show = () => {
    if (top !== window || !name || document.title) return;
    for (const wait of [0, 1000, 4000]) setTimeout(() => { document.title = ''; document.title = name; }, wait);
  };
  if (document.readyState === 'complete') show();
  else addEventListener('load', show);
}`;

/**
 * Looks at every page that opens or goes elsewhere beside the studio. What the page has made itself, a proof to print or a file of the
 * research, stays as a window without the bridge. Everything else is closed, and a web address goes to the author's own browser.
 */
export function watchOtherWindows({ browser, origin, studio }: Settings) {
  const children = new Set<string>();

  /** The sessions of the page's windows and of the frames in them, which is how a PDF is shown. */
  const sessions = new Set<string>();

  async function adopt(targetId: string) {
    children.add(targetId);
    const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
    // A link in a file leads out of the program, and the file stays.
    const patterns = [{ urlPattern: `${origin}/*` }, { urlPattern: 'http*', resourceType: 'Document' }];
    await Promise.all([
      browser.send('Fetch.enable', { patterns }, sessionId),
      browser.send('Page.addScriptToEvaluateOnNewDocument', { source: nameInTitle, runImmediately: true }, sessionId),
      hideBrowserIn(sessionId),
    ]);
  }

  function hideBrowserIn(sessionId: string) {
    sessions.add(sessionId);
    const frames = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'iframe' }] };
    return Promise.all([
      browser.send('Page.enable', {}, sessionId),
      browser.send('Page.addScriptToEvaluateOnNewDocument', { source: hideBrowserScript, runImmediately: true }, sessionId),
      browser.send('Target.setAutoAttach', frames, sessionId),
    ]);
  }

  return {
    /** A target has come, or has another address now. */
    async look({ targetId, type, url, openerId }: BrowserEvent['params']) {
      if (targetId === studio || !url || url === printDialog || url === warning) return;
      if (type !== 'page' && !url.startsWith('devtools:')) return;
      const isFromStudio = openerId === studio || children.has(targetId);
      if (url.startsWith(`blob:${origin}/`) || (isFromStudio && url === 'about:blank')) {
        if (!children.has(targetId)) await adopt(targetId).catch(() => {}); // it is gone already
        return;
      }
      const { success } = await browser.send('Target.closeTarget', { targetId }).catch(() => ({ success: false }));
      if (success && isFromStudio && /^https?:/.test(url) && !url.startsWith(`${origin}/`)) await openWithSystem(url);
    },

    /** A frame has come in some window. */
    async lookAtFrame({ params, sessionId = '' }: BrowserEvent) {
      if (sessions.has(sessionId)) await hideBrowserIn(params.sessionId).catch(() => {});
    },

    /** The page stands still while a print dialog is open, and can't save. */
    async closePrintDialogs() {
      const { targetInfos } = await browser.send('Target.getTargets');
      for (const { targetId, url } of targetInfos) {
        if (url !== printDialog) continue;
        // It lets nobody close it but its own page.
        const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
        browser.send('Runtime.evaluate', { expression: "chrome.send('dialogClose')" }, sessionId).catch(() => {});
      }
    },
  };
}
