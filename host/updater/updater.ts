/** Looks for a newer release once in a run and leaves every step to the author. */
import { type Clock, realClock } from '../../lib/async/clock';
import type { BuildSettings } from '../build-settings';
import type { makeCloseGuard } from '../close-guard';
import { germanMessage } from '../german-errors';
import type { StudioWindow } from '../runtime/window';
import type { Release } from './feed';
import { findInstallation } from './installation';
import { type Releases, signedReleases } from './releases';

interface System {
  platform: string;
  env: NodeJS.ProcessEnv;
}

interface Settings {
  /** Null in a build that can't replace itself. */
  releases: Releases | null;
  /**
   * Asked again before each use, because the window can be closed while a download or a box is
   * waiting.
   */
  window(): Pick<StudioWindow, 'exists' | 'warn' | 'tell' | 'showProgress'> | null;
  closing: ReturnType<typeof makeCloseGuard>;
  system?: System;
  clock?: Pick<Clock, 'after'>;
}

const CHECK_DELAY = 6000;

const ordinary = {
  offer: 'Möchtest du das Update jetzt herunterladen? Du kannst während des Downloads weiterarbeiten.',
  restart: 'Zum Installieren wird die Tintenkate geschlossen und danach neu gestartet.',
};

const wordings = {
  windows: { ...ordinary, name: 'Windows' },
  linux: { ...ordinary, name: 'Linux' },
  appImage: {
    name: 'Linux AppImage',
    offer:
      'Für dein Linux-AppImage ist eine neue Version verfügbar. Möchtest du sie jetzt herunterladen? Du kannst während des Downloads weiterarbeiten.',
    restart: 'Zum Aktualisieren wird das AppImage ersetzt. Die Tintenkate wird danach neu gestartet.',
  },
};

/**
 * An address without a key is not enough, since no feed could then be verified.
 */
const updaterSupportedOnThisBuild = ({ UPDATE_FEED_URL, UPDATE_PUBLIC_KEY }: BuildSettings, platform: string) =>
  !!UPDATE_FEED_URL && !!UPDATE_PUBLIC_KEY && ['win32', 'linux'].includes(platform);

/** Where this program's updates come from; null unless a starter has run it, on Windows or Linux, in a build with a feed. */
export function releasesFor(programFolder: string, build: BuildSettings, { platform, env }: System = process): Releases | null {
  const installation = findInstallation(programFolder, env);
  return installation && updaterSupportedOnThisBuild(build, platform) ? signedReleases(build, installation) : null;
}

export function makeUpdater({ releases, window, closing, system = process, clock = realClock }: Settings) {
  // Everything but Linux gets the Windows wording. That fits because `releasesFor` gives releases
  // only on these two platforms.
  const wording = system.platform !== 'linux' ? wordings.windows : system.env.APPIMAGE ? wordings.appImage : wordings.linux;
  const openWindow = () => (window()?.exists ? window() : null);
  const logError = (error: unknown) => console.error('[Updater] Fehler:', germanMessage(error));
  let updateCheckStarted = false;

  // Without an open window this resolves to undefined, which the callers treat like „Später“. So
  // nothing is downloaded or installed unasked.
  const agrees = async (title: string, message: string, detail: string, button: string) =>
    openWindow()?.warn({ title, message, detail, risky: button, safe: 'Später', isOffer: true });

  // Doesn't wait for the author to close the box. A box that fails is therefore caught here and
  // only logged.
  function tellFailure(message: string, error: unknown) {
    logError(error);
    openWindow()
      ?.tell({ title: 'Update fehlgeschlagen', message, detail: germanMessage(error), safe: 'Verstanden' })
      .catch(logError);
  }

  async function download(from: Releases, release: Release): Promise<boolean> {
    try {
      // The download counts from 0 to 100, the window from 0 to 1: 40 becomes 0.4.
      await from.download(release, percent => openWindow()?.showProgress(percent / 100));
      return true;
    } catch (error) {
      tellFailure('Das Update konnte nicht heruntergeladen werden.', error);
      return false;
    } finally {
      // Runs after success and failure alike, so no progress bar is left standing.
      openWindow()?.showProgress(null);
    }
  }

  /** The starter runs the new version when this process ends. */
  async function quitAndInstall(from: Releases, release: Release) {
    try {
      await from.install(release);
    } catch (error) {
      // The close has already been authorized at this point. This takes it back, so that the next
      // close saves whatever the author writes from now on.
      closing.updateFailed();
      return tellFailure('Das Update konnte nicht installiert werden.', error);
    }
    // Reached only when the new version is the one that starts; after a failed installation the
    // window stays open.
    await closing.closeRequested();
  }

  async function offer(from: Releases, release: Release) {
    const name = `Die Tintenkate ${release.version}`;
    if (!(await agrees('Update verfügbar', `${name} ist verfügbar.`, wording.offer, 'Herunterladen'))) return;
    if (!(await download(from, release))) return;
    if (!(await agrees('Update bereit', `${name} wurde heruntergeladen.`, wording.restart, 'Jetzt neu starten'))) return;
    // Comes last because the author may go on writing during the download and while the boxes are
    // open. If the text can't be saved and the author doesn't give it up, nothing is installed.
    if (await closing.phase15AuthorizeCloseForUpdate()) await quitAndInstall(from, release);
  }

  /** Never rejects. Of a failed check the author sees nothing, and the next page load tries again. */
  async function checkForAppUpdates() {
    if (!releases || updateCheckStarted) return;
    // Set before the first await, so a second page load during the check or the offer returns at
    // once.
    updateCheckStarted = true;
    console.log(`[Updater] Prüfe ${wording.name} auf Updates...`);
    try {
      const release = await releases.check();
      // Errors of the offer are caught here and don't reach the catch below. Thus only a failed
      // check resets the flag, and an offer that was declined or went wrong isn't repeated in this
      // run.
      if (release) await offer(releases, release).catch(logError);
      else console.log('[Updater] Die installierte Version ist aktuell.');
    } catch (error) {
      console.warn('[Updater] Updateprüfung fehlgeschlagen:', germanMessage(error));
      updateCheckStarted = false;
    }
  }

  return {
    checkForAppUpdates,
    // Every load sets a timer of its own. Surplus ones do no harm, because the check itself tests
    // the flag when they fire.
    pageLoaded() {
      if (releases) clock.after(CHECK_DELAY, checkForAppUpdates);
    },
  };
}
