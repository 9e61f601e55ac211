import { type Clock, realClock } from '../lib/async/clock';
import type { SaveOutcome } from './save-handshake';

interface Settings {
  /** Asks the page to save. */
  save(): Promise<SaveOutcome>;
  windowExists(): boolean;
  /** Whether the page still owes the answer to the last wish. Until it wakes up, further clicks on the close button are lost. */
  pageHangs?(): boolean;
  /** Closes the window for good. */
  close(): void;
  /** Asks whether what is still running may end with the window. */
  mayEnd?(ends: string): Promise<boolean>;
  /** Shows the author a native box; true only for the express choice to end without saving. */
  mayLoseText(message: string, detail: string): Promise<boolean>;
  clock?: Pick<Clock, 'after'>;
}

const advice =
  'Weiterarbeiten ist empfohlen. Nur wenn du die Änderungen anderweitig gesichert hast, kannst du ausdrücklich ohne Speichern beenden.';

/** After this time a page that still hangs may be given up, in place of the click that cannot get through. */
const hangPause = 30_000;

/** How long an update may take to close the window before the permission lapses. */
const updateGrace = 10_000;

/** Stands between every wish to close the window and the closing: nothing passes before the text is saved or the author gives it up. */
export function makeCloseGuard({
  save,
  windowExists,
  pageHangs = () => false,
  close,
  mayEnd = async () => true,
  mayLoseText,
  clock = realClock,
}: Settings) {
  let authorizedClose = false;
  let closeInProgress = false;

  async function phase15AuthorizeClose(message: string): Promise<boolean> {
    const { ok, error, ends, later } = await save();
    if (ok) return !ends || mayEnd(ends);
    if (later || !windowExists()) return false;
    return mayLoseText(message, `${error || 'Unbekannter Fehler'}\n\n${advice}`);
  }

  async function closeAfter(question: () => Promise<boolean>) {
    if (closeInProgress) return;
    closeInProgress = true;
    try {
      authorizedClose = await question();
    } catch (error) {
      console.error('[Phase15] Beenden abgebrochen:', error);
    } finally {
      closeInProgress = false;
    }
    if (!windowExists()) return;
    if (authorizedClose) close();
    else if (pageHangs()) clock.after(hangPause, askAgain);
  }

  function askAgain() {
    if (windowExists() && pageHangs()) closeAfter(() => mayLoseText('Die Tintenkate reagiert nicht mehr.', advice));
  }

  return {
    /** The author wants to close the window. Does nothing while an earlier wish is being looked into. */
    async closeRequested() {
      if (authorizedClose) close();
      else await closeAfter(() => phase15AuthorizeClose('Die Tintenkate konnte nicht sicher speichern.'));
    },

    /**
     * Whether a downloaded update may be installed now, which closes the window without further question. The permission
     * lapses when the window is still there after ten seconds, or at once through `updateFailed`.
     */
    async phase15AuthorizeCloseForUpdate(): Promise<boolean> {
      if (closeInProgress) return false;
      closeInProgress = true;
      try {
        authorizedClose = await phase15AuthorizeClose('Update zurückgestellt: Speichern fehlgeschlagen.');
        if (authorizedClose) clock.after(updateGrace, () => (authorizedClose = false));
        return authorizedClose;
      } finally {
        closeInProgress = false;
      }
    },

    updateFailed() {
      authorizedClose = false;
    },
  };
}
