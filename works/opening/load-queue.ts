import type { LoadResult, ManuscriptModel } from '../../core/model/published';
import { Queue } from '../../lib/async/queue';
import type { LoadOptions } from '../published';

/** What a load needs of the rest of the studio. */
export interface LoadSurroundings {
  /** Resolves when stored books may be read. */
  repaired(): Promise<void>;
  activeWork(): string;
  /** Marks the sheet as loading; the result takes that back. */
  beginLoad(): () => void;
  /** Pages from which a work without stored manuscript is built; null when none are needed or there are none. Rejects when unreadable. */
  seedPages(workId: string): Promise<readonly string[] | null>;
  model(): ManuscriptModel | null;
  loadModel(workId: string, pages: readonly string[]): Promise<LoadResult>;
  /** Lets the author decide about a newer recovery copy. Rejects when a restore could not be completed. */
  resolveRecovery(workId: string, model: ManuscriptModel): Promise<unknown>;
  /** The section to open the book at, null for the whole book. */
  chooseSection(workId: string): Promise<string | null>;
  wholeBook(): string;
  writePages(pages: readonly string[]): Promise<boolean>;
  /** `isOther` when another work was open before, or none. */
  mount(html: string, workId: string, isOther: boolean): void;
  mounted(workId: string): void;
  /** Tells the author that so many paragraphs were damaged in the store. */
  tellDamage(workId: string, count: number): void;
  showError(message: string): void;
}

const notLoaded =
  'Manuskript konnte nicht sicher geladen werden. Bitte schreib nicht weiter und schließe das Programm nicht; prüfe dein Backup.';

/**
 * Loads the active work into the sheet, one load at a time. Nothing is mounted before the manuscript is safely there, and a load
 * that fails before its mount leaves sheet and manuscript as they were.
 */
export class LoadQueue {
  #queue = new Queue();

  constructor(private readonly studio: LoadSurroundings) {}

  /** `lastPages` serve a work that has neither a stored manuscript nor a copy of its pages. */
  load(options: LoadOptions & { lastPages?: readonly string[] } = {}): Promise<void> {
    return this.#queue.add(() => this.#run(options));
  }

  async #run({ pages, lastPages = [] }: Parameters<LoadQueue['load']>[0] & {}) {
    const { studio } = this;
    const failed = studio.beginLoad();
    const before = studio.model()?.workId ?? null;
    let wasReplaced = false;
    try {
      await studio.repaired();
      const workId = studio.activeWork();
      const seed = pages?.length ? pages : await studio.seedPages(workId);
      const { state, damagedBlocks } = await studio.loadModel(workId, seed ?? lastPages);
      wasReplaced = true;
      await studio.resolveRecovery(workId, state);
      let html = await studio.chooseSection(workId);
      if (html === null) {
        html = studio.wholeBook();
        // A copy that could not be written is written again by the next save.
        await studio.writePages([html]);
      }
      if (studio.activeWork() !== workId) throw new Error('Während des Ladens wurde ein anderes Werk geöffnet.');
      studio.mount(html, workId, before !== workId);
      studio.mounted(workId);
      if (damagedBlocks) studio.tellDamage(workId, damagedBlocks);
    } catch (error) {
      console.error('[Tintenkate] Manuskript-Laden abgebrochen: Das Modell konnte nicht sicher geladen werden.', error);
      studio.showError(notLoaded);
      if (before !== null && (wasReplaced || studio.model()?.workId !== before)) await this.#bringBack(before);
      failed();
      throw error;
    }
  }

  /** The sheet still shows the earlier work; its manuscript has to be the open one again before anything is saved. */
  async #bringBack(workId: string) {
    try {
      await this.studio.loadModel(workId, []);
    } catch (error) {
      console.error('[Tintenkate] Das Manuskript des bisherigen Werks ist noch nicht wieder geladen:', error);
    }
  }
}
