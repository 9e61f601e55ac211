/*
 * Builds the host's services, opens the one window and connects the two: requests of the page
 * arrive in answer() and go to the matching service, while events travel back through push(). The
 * services are made before the window exists, so they get functions that look it up when needed.
 * The profile's lock and databases must be dealt with before the browser starts. When the window
 * has gone, drafts, Ollama and the list of database files are finished off before the returned
 * `gone` resolves.
 */
import { rmSync } from 'node:fs';
import path from 'node:path';
import { buildSettings } from './build-settings';
import { makeCloseGuard } from './close-guard';
import { makeDrafts } from './drafts';
import { fontLibrary } from './fonts';
import { germanMessage } from './german-errors';
import { hostBridge } from './host-bridge';
import { thisMachine } from './local-model/machine';
import { localModel } from './local-model/requests';
import { listStores, partMergedStores } from './merged-stores';
import { makePathGuard } from './path-guard';
import { answerRequest, hostRequests } from './requests';
import { ClosedEarly, openChromiumWindow } from './runtime/chromium-window';
import { nativeDialogs } from './runtime/dialogs/native-dialogs';
import { lockedElsewhere } from './runtime/profile';
import { openWithSystem } from './runtime/run';
import type { StudioWindow } from './runtime/window';
import { makeSaveHandshake } from './save-handshake';
import { copyKeeper } from './second-copy/keeper';
import { speechServices } from './speech/services';
import { makeUpdater, releasesFor } from './updater/updater';

/**
 * The page's bridge gets these names together with those of the requests. An event is pushed as
 * group and member joined by a dot, such as 'desktopSetup.onFinished'.
 */
const events = {
  desktopSetup: ['onStatus', 'onProgress', 'onFinished', 'onError'],
  desktopAudio: ['onProgress'],
  desktopDictation: ['onProgress'],
};

/** Opens the window with everything that the host does for its page. */
export async function createMainWindow(programFolder: string, dataFolder: string) {
  // Stays null until the opening has succeeded and is not reset afterwards; whether the window is
  // still there is told by `exists`.
  let window: StudioWindow | null = null;
  let loadedBefore = false;
  // Throws before the opening and after the end of the window, so a service can't speak to a
  // window that isn't there.
  const theWindow = () => {
    if (!window?.exists) throw new Error('Schreibfenster ist nicht verfügbar');
    return window;
  };
  const guard = makePathGuard();
  const drafts = makeDrafts();
  const fonts = fontLibrary({ projekt: path.join(programFolder, 'fonts'), eigene: path.join(dataFolder, 'fonts') }, openWithSystem);
  const copy = copyKeeper(path.join(dataFolder, 'zweite-kopie'));
  const build = buildSettings(programFolder);
  const ollama = localModel({ machine: thisMachine(build), window: theWindow, dataFolder, open: openWithSystem });
  // Handlers of 'exit' can only do synchronous work. The orderly farewell is ollama.leave() below,
  // which is awaited once the window has gone.
  process.once('exit', ollama.quit);
  const speech = speechServices(programFolder, dataFolder, async (event, payload) => theWindow().push(event, payload));
  const requests = hostRequests({ window: theWindow, programFolder, guard, drafts, fonts, copy, build, ollama: ollama.requests, speech });
  // The owner is ignored because there is one window. The page sends the requestId back with its
  // 'closeAnswer', which matches the reply to the request.
  const handshake = makeSaveHandshake({ send: (_, requestId) => theWindow().push('prepareClose', { requestId }) });
  const closing = makeCloseGuard({
    save: () => handshake.request(theWindow().id),
    // This and the next answer fall back to false instead of using theWindow(), which would throw
    // when there is no window to ask about.
    windowExists: () => window?.exists ?? false,
    pageHangs: () => window?.hangs ?? false,
    close: () => theWindow().close(),
    mayEnd: ends =>
      theWindow().warn({
        title: 'Noch nicht fertig',
        message: 'Das ist noch nicht fertig und endet mit dem Fenster:',
        detail: `${ends}\n\nDein Manuskript ist gespeichert.`,
        safe: 'Weiterarbeiten',
        risky: 'Trotzdem schließen',
      }),
    mayLoseText: (message, detail) =>
      theWindow().warn({ title: 'Manuskript nicht gesichert', message, detail, safe: 'Weiterarbeiten', risky: 'Ohne Speichern beenden' }),
  });
  const updater = makeUpdater({ releases: releasesFor(programFolder, build), window: () => window, closing });

  const profileFolder = path.join(dataFolder, 'browser');
  // Comes first: if the author declines, it throws before anything in the profile has been moved.
  await takeOver(profileFolder);
  const notTidied = (error: unknown) => console.warn('[Tintenkate] Datenbanken des Fensters nicht geprüft:', error);
  // A failed check is only logged; it doesn't keep the author from her books.
  await partMergedStores(profileFolder).catch(notTidied);

  // The page may speak before the window has been handed over to us; it is heard right after.
  const opening = openChromiumWindow({
    title: 'Die Tintenkate',
    programFolder,
    profileFolder,
    size: { width: 1600, height: 1050 },
    bridge: hostBridge,
    bridgeData: { requests: Object.fromEntries(Object.entries(requests).map(([name, members]) => [name, Object.keys(members)])), events },
    // `opening` includes the step that sets `window`, so theWindow() works after this wait even
    // for a very early request.
    async answer(request) {
      await opening;
      if (request.name !== 'closeAnswer') return answerRequest(requests, request);
      const { requestId, ...answer } = (request.args[0] ?? {}) as Record<string, unknown>;
      // An answer without the `trusted` mark is dropped, and the save handshake goes on waiting.
      if (request.trusted) handshake.reply(theWindow().id, requestId, answer);
    },
    closeRequested: () => void opening.then(() => closing.closeRequested()),
    loaded() {
      void drafts.discardAll();
      updater.pageLoaded();
      // Everything above happens at each load of the page, a reload included; the event below is
      // sent for the first load only.
      if (loadedBefore) return;
      loadedBefore = true;
      opening.then(opened => opened.push('desktopSetup.onFinished')).catch(error => console.warn('[Tintenkate]', germanMessage(error)));
    },
  }).then(opened => {
    window = opened;
    return opened;
  });
  // The id is taken while the window lives, because theWindow() throws once it has gone and the
  // cleaning up still needs it.
  const { id, gone } = await opening;
  gone.then(() => {
    handshake.cancelOwner(id);
    guard.revoke(id);
  });
  // main.ts ends the process when this `gone` resolves, so asynchronous work at the end belongs in
  // this list or it may be cut off. listStores() has to wait for the browser's end, as files still
  // in use would make the list worthless.
  return {
    gone: gone.then(() => Promise.all([drafts.discardAll(), ollama.leave(), listStores(profileFolder).catch(notTidied)])),
    show: () => theWindow().focus(),
    requestClose: () => void closing.closeRequested(),
  };
}

/** The browser itself would ask in its own words, and after a careful answer never open the books again. */
async function takeOver(profileFolder: string) {
  const computer = lockedElsewhere(profileFolder);
  if (!computer) return;
  const dialogs = await nativeDialogs();
  const isClosedThere = await dialogs.warn(
    {
      title: 'Die Tintenkate',
      message: `Deine Bücher waren zuletzt auf dem Rechner „${computer}“ geöffnet und wurden dort nicht geschlossen.`,
      detail: 'Nach einem Absturz oder Umzug kannst du sie hier öffnen. Läuft die Tintenkate dort noch, schließe sie zuerst.',
      safe: 'Abbrechen',
      risky: 'Hier öffnen',
    },
    null,
  );
  // main.ts treats ClosedEarly as an ordinary end and shows no failure box.
  if (!isClosedThere) throw new ClosedEarly('Die Bücher bleiben auf dem anderen Rechner.');
  // Removed only after the author's consent. With `force`, a lock that has vanished in the
  // meantime is no error.
  rmSync(path.join(profileFolder, 'SingletonLock'), { force: true });
}
