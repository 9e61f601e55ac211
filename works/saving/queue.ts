import { type Clock, Debounce, realClock } from '../../lib/async/clock';
import { reasonOf } from '../../lib/text';
import type { Pages } from '../page-copies';
import type { SaveOptions, SessionLock } from '../published';
import type { Stability } from './stability';

/** The sheet's text as it was at one moment. */
export interface Capture {
  /** The whole book as HTML for the copy beside the manuscript; null when only the mounted chapter was taken. */
  pages: Pages | null;
  /** Makes the captured text the manuscript's newest revision. */
  intoModel(): void;
}

/** What saving needs of the rest of the studio. Everything here answers at once, except the three writes. */
export interface SaveSurroundings {
  repairing(): boolean;
  mayCapture(lock?: SessionLock): boolean;
  /** Whether the sheet holds the text of a work that is no longer the active one. */
  isForeign(): boolean;
  activeWork(): string;
  model(): { readonly workId: string; readonly revision: number } | null;
  /** The live sheet's document, a new object after every change; null for a sheet without editor. */
  document(): object | null;
  /** Throws, and changes nothing, when the text can't be taken safely. */
  capture(wholeBook: boolean): Capture;
  keepViewSettings(): void;
  keepSmallCopy(workId: string, pages: Pages): void;
  writeModel(): Promise<boolean>;
  writePages(pages: Pages): Promise<boolean>;
  /** Loads the stored manuscript of the work that the sheet holds again, after a load of another one failed half-way. */
  bringModelBack(workId: string): Promise<boolean>;
  cancelAutosave(): void;
  showError(message: string): void;
  clearError(): void;
  /** Tells the author that the text can't be taken out of the sheet. */
  warn(message: string): void;
}

/** What was saved: the same three again mean that there is nothing new. */
interface Identity {
  document: object | null;
  workId: string;
  revision: number;
}

const same = (one: Identity | null, other: Identity | null) =>
  !!one && !!other && one.document === other.document && one.workId === other.workId && one.revision === other.revision;

const retryAfter = 10000;
const mismatch = 'Aktives Werk und Manuskriptmodell stimmen nicht überein.';
const incomplete = 'Manuskript konnte nicht vollständig gespeichert werden.';

/**
 * Saves the sheet. Everything up to the queued write happens in the turn of the request, so that each request stores exactly the
 * text of its moment; the results come in the order of the requests.
 */
export class SaveQueue {
  #last: Promise<boolean> = Promise.resolve(true);
  #queued: Identity | null = null;
  #confirmed: Identity | null = null;
  #outstanding = 0;
  #warned = false;
  #listeners = new Set<(workId: string, wholeBook: boolean) => void>();
  #retry: Debounce;

  constructor(
    private readonly studio: SaveSurroundings,
    private readonly stability: Stability,
    private readonly clock: Clock = realClock,
  ) {
    this.#retry = new Debounce(() => void this.save(), clock);
  }

  get outstanding() {
    return this.#outstanding;
  }

  /** Resolves when every save requested until now has ended. */
  settled(): Promise<unknown> {
    return this.#last;
  }

  /** Calls back after every confirmed save, and tells whether the copy of the whole book was written with it. */
  onConfirmed(listener: (workId: string, wholeBook: boolean) => void) {
    this.#listeners.add(listener);
  }

  /** Whether the sheet's present text is stored and nothing else is under way. */
  isSaved(): boolean {
    const now = this.#now();
    return this.#outstanding === 0 && now.document !== null && same(now, this.#confirmed);
  }

  /** Whether a save has not ended yet, the last one has failed or none is possible. */
  isAtRisk(): boolean {
    return this.#outstanding > 0 || this.#warned || this.studio.isForeign() || this.stability.figures.lastError !== null;
  }

  /** Whether the live sheet was changed after the last confirmed save had taken its text. */
  hasNewText(): boolean {
    return this.studio.document() !== this.#confirmed?.document;
  }

  /** `saveLocal` of the window. */
  async save(options: SaveOptions = {}): Promise<boolean> {
    const { studio } = this;
    if (studio.repairing()) return false;
    if (!studio.mayCapture(options.lock)) {
      if (studio.isForeign()) studio.showError(mismatch);
      return false;
    }
    // Only now: after a refusal the autosave still has to come.
    studio.cancelAutosave();
    const workId = studio.activeWork();
    const model = studio.model();
    if (model && model.workId !== workId) {
      studio.showError(mismatch);
      console.error('[Tintenkate] Speicherauftrag abgebrochen:', workId, model.workId);
      return (await studio.bringModelBack(workId)) && studio.model()?.workId === workId && this.save(options);
    }
    studio.keepViewSettings();
    const now = this.#now();
    if (!options.fullMirror && now.document) {
      if (same(now, this.#queued)) return this.#last;
      if (same(now, this.#confirmed) && same(this.#queued, this.#confirmed)) return true;
    }
    return this.#request(now, !!options.fullMirror);
  }

  #now(): Identity {
    return { document: this.studio.document(), workId: this.studio.activeWork(), revision: this.studio.model()?.revision ?? 0 };
  }

  #request({ document, workId }: Identity, wholeBook: boolean): Promise<boolean> {
    const { studio, stability } = this;
    const started = performance.now();
    let captured: Capture;
    try {
      captured = studio.capture(wholeBook);
    } catch (error) {
      console.error('[Tintenkate] Speichern gestoppt – Manuskript bleibt im Editor:', error);
      if (!this.#warned) studio.warn(reasonOf(error));
      this.#warned = true;
      return Promise.resolve(false);
    }
    this.#warned = false;
    this.#retry.cancel();
    stability.record('HTML-Snapshot', performance.now() - started);
    let written: Promise<boolean>;
    try {
      captured.intoModel();
      written = studio.writeModel();
    } catch (error) {
      console.error('[Tintenkate] Manuskriptmodell konnte nicht vorbereitet werden:', error);
      written = Promise.resolve(false);
    }
    stability.record('Manuskriptmodell', performance.now() - started);
    const { pages } = captured;
    if (pages) studio.keepSmallCopy(workId, pages);
    const identity = { document, workId, revision: studio.model()?.revision ?? 0 };
    this.#queued = identity;
    this.#outstanding++;
    stability.figures.attempts++;
    this.#last = this.#last.then(async () => {
      try {
        const modelWritten = await written;
        // The copy belongs to whichever work is active; after a change of works this text is no longer its text.
        const pagesWritten = !pages || studio.activeWork() !== workId || (await studio.writePages(pages));
        if (!modelWritten || !pagesWritten) throw new Error(incomplete);
        this.#succeeded(identity, pages !== null, performance.now() - started);
        return true;
      } catch (error) {
        this.#failed(identity, error);
        return false;
      } finally {
        this.#outstanding--;
      }
    });
    return this.#last;
  }

  #succeeded(identity: Identity, wholeBook: boolean, duration: number) {
    const { figures } = this.stability;
    this.#confirmed = identity;
    figures.completed++;
    figures.lastSaveAt = this.clock.now();
    figures.lastSaveMs = Math.round(duration);
    figures.lastError = null;
    this.stability.record('Autosave-Gesamtdauer', duration);
    this.studio.clearError();
    for (const listener of this.#listeners) {
      try {
        listener(identity.workId, wholeBook);
      } catch (error) {
        console.error('[Tintenkate] Folge eines Speichervorgangs fehlgeschlagen:', error);
      }
    }
  }

  #failed(identity: Identity, error: unknown) {
    const { figures } = this.stability;
    // The same text again is a new attempt then, not a share in this failure.
    if (this.#queued?.document === identity.document && this.#queued.workId === identity.workId) this.#queued = null;
    figures.failures++;
    figures.lastError = reasonOf(error);
    this.studio.showError(figures.lastError);
    console.error('[Tintenkate] Speichervorgang fehlgeschlagen:', error);
    // The author may have stopped writing because of the banner; the store may be well again all the same.
    this.#retry.start(retryAfter);
  }
}
