import { readFile } from 'node:fs/promises';
import { contentPolicy, watchOrigin } from '../../lib/node/content-policy';
import { programFile } from '../../lib/program-files';
import { startBrowser } from './browser';
import { warnInBrowser } from './dialogs/browser-box';
import { withEnding } from './dialogs/file-ending';
import { type NativeDialogs, nativeDialogs } from './dialogs/native-dialogs';
import { hideBrowserScript } from './hide-browser';
import { watchLeaving } from './leaving';
import { watchOtherWindows } from './other-windows';
import { channelBinding, channelExpression, linkPages } from './page-link';
import { pageManners } from './page-manners';
import type { BrowserEvent } from './pipe';
import { ForeignProfile, inProfile } from './profile';
import { openWithSystem } from './run';
import type { PageRequest, StudioWindow, WindowOptions } from './window';
import { x11Window } from './x11-window';

/** The page's fixed address. No port is open there: the host answers the browser itself. What the page stores hangs on it. */
const origin = 'http://localhost';
const isOwn = (url: string) => url.startsWith(`${origin}/`);
const home = `${origin}/`;

/** Title bar and edges, as large as any window manager makes them. */
const frameHeight = 40;

/** The small frame that reports a wish to close even while the page hangs. */
const watchAddress = `${watchOrigin}/`;
const watchPage = `<!doctype html><script>addEventListener('beforeunload', () => schliessen(''))</script>`;

/** The author has closed the window before the studio stood in it. */
export class ClosedEarly extends Error {}

/**
 * Opens the studio in an installed Chromium. Rejects when the browser cannot show the page. A browser that a crashed host
 * has left behind may still be closing; it sends the new one away, so that one is started again.
 */
export async function openChromiumWindow<Data>(options: WindowOptions<Data>): Promise<StudioWindow> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await openOnce(options);
    } catch (error) {
      if (attempt === 3 || error instanceof ForeignProfile || error instanceof ClosedEarly) throw error;
      await new Promise(resolve => setTimeout(resolve, 1000));
    }
  }
}

/** Nobody has read a question before. A key that answers it sooner was meant for the text. */
const readingTime = 1000;

async function openOnce<Data>(options: WindowOptions<Data>): Promise<StudioWindow> {
  let target = '';
  let session = '';
  let watchSession: string | undefined;
  let ready = false;
  let exists = true;
  let mayClose = false;
  let showsOwnPage = false;
  let hasLoaded = false;
  let goesHome = false;
  let watchFrame = '';
  let isClosed = false;
  let lastCrash = 0;
  let force: NodeJS.Timeout | undefined;

  const page = (method: string, params?: unknown) => browser.send(method, params, session);
  const leaving = watchLeaving({ ownPage: isOwn, closeRequested });
  const link = linkPages({ page, isTrusted: (frameId, from) => frameId === target && from === origin, answer });

  const firstPage = `data:text/html,<title>${encodeURIComponent(options.title)}</title>`;
  const started = Date.now();
  const browser = startBrowser(firstPage, options.profileFolder, event => void receive(event).catch(report));
  const gone = browser.ended.then(() => {
    exists = false;
    clearTimeout(force);
  });

  target = await inProfile(browser, browser.profileFolder, started, firstTarget()).catch(async error => {
    browser.end();
    await gone;
    throw error;
  });
  const others = watchOtherWindows({ browser, origin, studio: target });
  const explain = (error: unknown) => {
    // Of a window that goes that soon the browser only says that it doesn't know it.
    const wasClosed = isClosed || /given id/.test(error instanceof Error ? error.message : '');
    if (wasClosed) browser.end();
    return Promise.reject(wasClosed ? new ClosedEarly('Das Fenster wurde geschlossen.') : error);
  };
  session = (await browser.send('Target.attachToTarget', { targetId: target, flatten: true }).catch(explain)).sessionId;
  await Promise.all([
    browser.send('Target.setDiscoverTargets', { discover: true }),
    allow(['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite', 'loopbackNetwork', 'localNetworkAccess']),
    placeWindow(),
    page('Page.enable'),
    page('Runtime.enable'),
    page('Emulation.setLocaleOverride', { locale: 'de-DE' }).catch(report), // dates and sorting, also where the browser itself speaks English
    page('Fetch.enable', { patterns: [{ urlPattern: `${home}*` }, { urlPattern: '*', resourceType: 'Document' }] }),
    page('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }, { type: 'worker' }],
    }),
    page('Runtime.addBinding', { name: channelBinding }),
    page('Page.addScriptToEvaluateOnNewDocument', { source: pageScript(options) }),
  ]).catch(explain);
  ready = true;
  await page('Page.navigate', { url: home }).catch(explain);

  async function firstTarget(): Promise<string> {
    for (;;) {
      const { targetInfos } = await browser.send('Target.getTargets');
      const found = targetInfos.find((info: { type: string }) => info.type === 'page');
      if (found) return found.targetId;
      await new Promise(resolve => setTimeout(resolve, 50));
    }
  }

  /** An older browser refuses a list that names a permission it does not know; then it gets the ones that all know. */
  async function allow(permissions: string[]) {
    const grant = (some: string[]) => browser.send('Browser.grantPermissions', { origin, permissions: some });
    await grant(permissions).catch(() => grant(permissions.slice(0, 3)).catch(report));
  }

  async function placeWindow() {
    const expression = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';
    const { result } = await page('Runtime.evaluate', { expression, returnByValue: true });
    const [left, top, wide, high] = result.value as [number, number, number, number];
    // The frame around the window needs room as well, and a title bar above the screen can't be reached.
    const [width, height] = [Math.min(options.size.width, wide), Math.min(options.size.height, high - frameHeight)];
    if (width === wide || height < options.size.height) return setBounds({ windowState: 'maximized' });
    await setBounds({ width, height, left: left + Math.round((wide - width) / 2), top: top + Math.round((high - height) / 2) });
  }

  async function setBounds(bounds: object) {
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: target });
    await browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async function receive(event: BrowserEvent) {
    const { method, params, sessionId } = event;
    if (method === 'Target.targetCreated' || method === 'Target.targetInfoChanged') return others.look(params.targetInfo);
    if (method === 'Target.targetDestroyed' && params.targetId === target) {
      isClosed = true;
      clearTimeout(force);
      force = setTimeout(browser.end, 3000);
      // A signal would cut short how the browser writes down what the page has stored last.
      return browser.send('Browser.close').catch(() => {});
    }
    if (method === 'Fetch.requestPaused') return serve(params, sessionId);
    if (method === 'Target.attachedToTarget' && sessionId === session) return attachFrame(params).catch(() => {});
    if (method === 'Target.attachedToTarget' && sessionId) return others.lookAtFrame(event);
    if (sessionId !== session) {
      if (method === 'Runtime.executionContextCreated' && params.context.origin === watchOrigin) watchSession = sessionId;
      if (method === 'Runtime.bindingCalled' && sessionId === watchSession) leaving.note();
      return;
    }
    link.receive(event);
    const isMainFrame = (params.frameId ?? params.frame?.id) === target;
    if (isMainFrame) watchNavigation(method, params);
    if (method === 'Page.frameRequestedNavigation' && params.url === watchAddress) watchFrame = params.frameId;
    // Escape has kept the page from coming, or the watching frame, which stops unseen once it is in its own process.
    if (method === 'Page.frameStoppedLoading' && ready && !mayClose) {
      if (isMainFrame && !hasLoaded) await goHome();
      else if (params.frameId === watchFrame) await page('Page.navigate', { url: watchAddress, frameId: watchFrame });
    }

    if (method === 'Page.frameNavigated' && isMainFrame) await arrived(params.frame.url);
    else if (method === 'Page.loadEventFired' && showsOwnPage) {
      hasLoaded = true;
      goesHome = false;
      options.loaded();
    }
    // Without any gesture the browser would close the window without asking the page.
    else if (method === 'Page.domContentEventFired') await page('Runtime.evaluate', { expression: '0', userGesture: true });
    else if (method === 'Page.javascriptDialogOpening') await page('Page.handleJavaScriptDialog', { accept: answerBox(params) });
    else if (method === 'Inspector.targetCrashed') await reloadAfterCrash();
  }

  /** No box of the browser stays: over one the window would close without asking. The page has boxes of its own. */
  function answerBox({ type, message }: BrowserEvent['params']): boolean {
    if (type === 'beforeunload') return mayClose || goesHome || !showsOwnPage || leaving.question();
    report(message);
    return false;
  }

  function closeRequested() {
    others.closePrintDialogs().catch(report);
    options.closeRequested();
  }

  function watchNavigation(method: string, { url, disposition, navigationType }: BrowserEvent['params']) {
    if (method === 'Page.frameRequestedNavigation' && disposition === 'currentTab') leaving.pageNavigates(url);
    else if (method === 'Page.frameStartedNavigating' && !navigationType.startsWith('sameDocument')) leaving.browserNavigates();
    else if (method === 'Page.frameStoppedLoading' || method === 'Page.frameClearedScheduledNavigation') leaving.stayed();
    else if (method === 'Page.frameNavigated') leaving.arrived();
  }

  /** The browser's first, empty page may come late and take the place of the studio, and so might a foreign one. */
  async function arrived(url: string) {
    showsOwnPage = isOwn(url);
    hasLoaded = false;
    goesHome = false;
    if (ready && !showsOwnPage) await goHome();
  }

  /** Brings the studio into the window. What stands there, even half of a page, is not asked. */
  async function goHome() {
    hasLoaded = false;
    goesHome = true;
    await page('Page.navigate', { url: home });
  }

  /** The recovery copies hold the text. A page that crashes again at once is left alone. */
  async function reloadAfterCrash() {
    console.error('[Tintenkate] Die Seite ist abgestürzt.');
    const again = Date.now() - lastCrash < 10_000;
    lastCrash = Date.now();
    if (!again) await goHome();
  }

  /** Answers the browser in place of a server; what the page no longer waits for is let go. Only the program's own page gets into the main frame. */
  async function serve({ requestId, request, resourceType, frameId }: BrowserEvent['params'], from?: string) {
    const { url } = request;
    const reply = (method: string, fields: object) => browser.send(method, { requestId, ...fields }, from).catch(() => {});
    const answer = (responseCode: number, type = 'text/plain', body: Buffer | string = '') => {
      const responseHeaders = [{ name: 'Content-Type', value: type }];
      if (type.includes('javascript')) responseHeaders.push({ name: 'Content-Security-Policy', value: contentPolicy });
      return reply('Fetch.fulfillRequest', { responseCode, responseHeaders, body: Buffer.from(body).toString('base64') });
    };
    if (url === watchAddress) return answer(200, 'text/html', watchPage);
    if (!isOwn(url)) {
      const isBeside = from !== session;
      const isPage = resourceType === 'Document' && (isBeside || frameId === target);
      if (isPage && isBeside) openWithSystem(url).catch(report);
      return isPage ? reply('Fetch.failRequest', { errorReason: 'Aborted' }) : reply('Fetch.continueRequest', {});
    }
    const parcel = link.parcel(url.slice(origin.length));
    if (parcel) return answer(200, 'text/plain; charset=utf-8', parcel);
    try {
      const found = programFile(options.programFolder, url.slice(origin.length));
      await (found.status === 200 ? answer(200, found.type, await readFile(found.file)) : answer(found.status));
    } catch (error) {
      report(error);
      await answer(500);
    }
  }

  /** The watching frame has a process of its own, as any other site's would. One that is gone before we are done needs nothing. */
  async function attachFrame({ sessionId: frame, targetInfo }: BrowserEvent['params']) {
    const inFrame = (method: string, params?: unknown) => browser.send(method, params, frame);
    // The page's workers wait for their start as well.
    if (targetInfo.type === 'worker') return inFrame('Runtime.runIfWaitingForDebugger');
    await inFrame('Runtime.enable');
    await inFrame('Runtime.addBinding', { name: 'schliessen' });
    await inFrame('Runtime.runIfWaitingForDebugger');
  }

  function answer(request: PageRequest) {
    if (!request.trusted) return options.answer(request);
    if (request.name === 'window.close') return closeRequested();
    if (request.name === 'window.openExternal') return openExternal(request.args[0]);
    return options.answer(request);
  }

  /** A box of the system takes the keyboard at once. Where no page is, nobody types. */
  async function writingPause() {
    await page('Runtime.evaluate', { expression: 'window.writingPause?.()', awaitPromise: true }).catch(() => {});
  }

  let dialogs: NativeDialogs | null = null;
  async function findDialogs() {
    dialogs ??= await nativeDialogs();
    return dialogs;
  }

  return {
    id: 1,
    gone,
    get exists() {
      return exists;
    },
    get hangs() {
      return leaving.unanswered;
    },

    async focus() {
      const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: target });
      const { bounds } = await browser.send('Browser.getWindowBounds', { windowId });
      if (bounds.windowState === 'minimized') await setBounds({ windowState: 'normal' });
      await page('Page.bringToFront');
    },

    async paste() {
      await page('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['paste'] });
    },

    push: link.push,

    async *printPdf() {
      const margins = { marginTop: 0, marginBottom: 0, marginLeft: 0, marginRight: 0 };
      const { stream } = await page('Page.printToPDF', {
        ...margins,
        printBackground: true,
        preferCSSPageSize: true,
        transferMode: 'ReturnAsStream',
      });
      try {
        for (let part = { data: '', eof: false }; !part.eof; ) {
          part = await page('IO.read', { handle: stream, size: 1024 * 1024 });
          yield Buffer.from(part.data, 'base64');
        }
      } finally {
        await page('IO.close', { handle: stream }).catch(() => {});
      }
    },

    close() {
      mayClose = true;
      page('Page.close').catch(() => {});
      // A page that hangs does not answer. The decision has been made, so the browser ends without it.
      force ??= setTimeout(browser.end, 2000);
    },

    async saveDialog(dialog) {
      const [system, parent] = [await findDialogs(), await x11Window('tintenkate')];
      return withEnding(await system.save(dialog, parent), dialog, box => system.warn(box, parent));
    },
    async openDialog(dialog) {
      const file = await (await findDialogs()).open(dialog, await x11Window('tintenkate'));
      return { canceled: !file, filePaths: file ? [file] : [] };
    },
    async warn(box) {
      const native = await findDialogs().catch(() => null);
      const ask = async () => (native ? native.warn(box, await x11Window('tintenkate')) : warnInBrowser(browser, box));
      if (!box.isOffer) return ask();
      for (let attempt = 1; ; attempt++) {
        await writingPause();
        const asked = Date.now();
        const answer = await ask();
        if (!exists || Date.now() - asked > readingTime || attempt === 3) return answer;
      }
    },
    async tell(box) {
      await writingPause();
      const native = await findDialogs().catch(() => null);
      await (native ? native.tell(box, await x11Window('tintenkate')) : warnInBrowser(browser, box));
    },

    // A browser's window has no progress bar in the taskbar, but its title stands there.
    showProgress(fraction) {
      const addition = fraction === null ? '' : ` – Download ${Math.round(fraction * 100)} %`;
      const expression = `document.title = document.title.replace(/ – Download \\d+ %$/, '') + '${addition}'`;
      page('Runtime.evaluate', { expression }).catch(() => {});
    },
  };
}

/** Everything that runs in the page before its own scripts, as one text. */
function pageScript<Data>({ bridge, bridgeData }: WindowOptions<Data>) {
  return `${hideBrowserScript}
  if (origin === '${origin}') {
    const channel = ${channelExpression()};
    if (top === globalThis) (${pageManners})(channel, ${JSON.stringify({ watchAddress })});
    (${bridge})(channel, ${JSON.stringify(bridgeData)});
  }`;
}

function openExternal(address: unknown) {
  if (typeof address !== 'string' || !/^(https?|mailto|tel):/i.test(address)) throw new Error('Diese Adresse kann nicht geöffnet werden.');
  return openWithSystem(new URL(address).href);
}

function report(error: unknown) {
  console.warn('[Tintenkate]', error instanceof Error ? error.message : error);
}
