import { Queue } from '../../lib/async/queue';
import { dbSet, readStrict } from '../../lib/store/indexed-store';
import { keysAreSafe } from '../../lib/store/key-journal';
import { activeWorkId, readText, setAside, storeText } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { loadCoverFonts } from '../drawing/fonts';
import { ruler } from '../drawing/lettering';
import { studyPicture } from '../drawing/light';
import { arrangeTexts } from './arrange';
import { isEmbedded } from './defaults';
import { CoverHistory } from './history';
import { type Cover, completeCover, followTitle, itemsOf, openedCover } from './record';

/** What a live cover needs beside the stores. */
export interface Surroundings {
  titleOf(workId: string): string;
  /** Every change of the loaded cover has been stored and would survive a crash. */
  saved(): void;
  /** A cover could not be read or written. */
  failed(error: unknown): void;
}

/** A whole design has taken the place of the one before; something was edited; or something was moved that shows its place already. */
export type Change = 'replaced' | 'edited' | 'moved';

/** A work with what the stores are known to hold for it. */
interface StoredCover {
  readonly workId: string;
  text: string | null;
  /** Null when there is none; undefined when it is not known. */
  picture: string | null | undefined;
  /** The work's title, which stands in the record until the author types another. It is never stored, so that the cover follows it. */
  workTitle: string;
}

function storedText(workId: string): string | null {
  const read = readText(workKeys.cover.key(workId));
  if (read.state === 'failed') throw read.error;
  return read.state === 'found' ? read.value : null;
}

/** The one cover that is in memory. Loads and saves take turns, and a save belongs to the work that was loaded when it was asked for. */
export class LiveCover {
  /** Only a drag writes into it directly; all else goes through `change` or `replace`. */
  record = completeCover({});
  history = new CoverHistory(this.record);
  #loaded: StoredCover | null = null;
  #saves = 0;
  readonly #persistenceQueue = new Queue();
  readonly #listeners = new Set<(change: Change) => void>();

  constructor(private readonly surroundings: Surroundings) {}

  get loadedWorkId(): string | null {
    return this.#loaded?.workId ?? null;
  }

  /** Whether the record is the cover of this work, and this work the open one. */
  belongsTo(workId = activeWorkId()): boolean {
    return workId === this.loadedWorkId && workId === activeWorkId();
  }

  /** The listener hears of every change. */
  watch(listener: (change: Change) => void) {
    this.#listeners.add(listener);
  }

  #tell(change: Change) {
    for (const listener of this.#listeners) listener(change);
  }

  /** Makes the open work's cover the live one. False when it could not be read or another work was opened meanwhile. Never rejects. */
  async load(): Promise<boolean> {
    const workId = activeWorkId();
    try {
      await this.#persistenceQueue.add(() => this.#read(workId));
    } catch (error) {
      this.surroundings.failed(error);
    }
    return this.belongsTo(workId);
  }

  async #read(workId: string) {
    if (workId !== activeWorkId()) return;
    // The texts are measured with the record.
    const [stored] = await Promise.all([readStrict(workKeys.coverPicture.key(workId)), loadCoverFonts()]);
    if (workId !== activeWorkId()) return;
    const picture = typeof stored === 'string' && stored ? stored : null;
    const text = storedText(workId);
    const known = this.#loaded;
    if (known?.workId === workId) {
      // What the stores have refused lives only here. It gives way only to what another hand has written: a restored backup.
      if (text === known.text && (picture === known.picture || known.picture === undefined)) return this.#followWork(known);
      this.#loaded = null;
    }
    const fields: unknown = JSON.parse(text ?? 'null') ?? {};
    if (!isObject(fields)) throw new TypeError('Der gespeicherte Coverentwurf ist beschädigt.');
    const image = picture ?? fields.image;
    await studyPicture(image);
    if (workId !== activeWorkId()) return;
    const workTitle = this.surroundings.titleOf(workId);
    this.#loaded = { workId, text, picture, workTitle };
    this.record = openedCover({ ...fields, image }, workTitle);
    this.history = new CoverHistory(this.record);
    this.#tell('replaced');
  }

  /** The work may have got another title since. */
  #followWork(loaded: StoredCover) {
    const title = this.surroundings.titleOf(loaded.workId);
    if (title === loaded.workTitle) return;
    const isFollowing = this.record.title === loaded.workTitle;
    loaded.workTitle = title;
    if (!isFollowing) return;
    this.record.title = title;
    this.#tell('edited');
  }

  /** Edits the cover as one step of the history. True once it is stored. */
  change(edit: (cover: Cover) => unknown): Promise<boolean> {
    edit(this.record);
    followTitle(this.record);
    arrangeTexts(ruler(), this.record);
    // Otherwise the next load would put the standard cover in place and hide what the author has set.
    if (itemsOf(this.record).some(item => item.visible)) this.record.defaultCoverDismissed = true;
    this.history.record(this.record);
    return this.#showAndSave('edited');
  }

  /** A drag writes into the record as it goes. This makes one step of all that. */
  endDrag() {
    this.history.record(this.record);
    void this.#showAndSave('moved');
  }

  /** Takes another design. Undo brings the earlier one back, unless `isFinal`. True once it is stored. */
  replace(cover: Cover, { isFinal = false } = {}): Promise<boolean> {
    this.record = cover;
    if (isFinal) this.history = new CoverHistory(cover);
    else this.history.record(cover);
    return this.#showAndSave('replaced');
  }

  /** Gives the open work a blank design. A stored one that could not be read is put aside first. */
  async reset(): Promise<boolean> {
    const workId = activeWorkId();
    const isLoaded = this.belongsTo(workId);
    if (!isLoaded) {
      const text = storedText(workId);
      if (!setAside(workKeys.cover.key(workId), text)) throw new Error('Der beschädigte Coverentwurf ließ sich nicht beiseitelegen.');
      this.#loaded = { workId, text, picture: undefined, workTitle: this.surroundings.titleOf(workId) };
    }
    return this.replace(completeCover({ title: this.surroundings.titleOf(workId) }), { isFinal: !isLoaded });
  }

  /** Goes one step through the history, if there is one. */
  step(direction: 'undo' | 'redo') {
    const cover = this.history[direction]();
    if (!cover) return;
    this.record = cover;
    void this.#showAndSave('edited');
  }

  #showAndSave(change: Change): Promise<boolean> {
    const saved = this.#save();
    this.#tell(change);
    return saved;
  }

  async #save(): Promise<boolean> {
    const target = this.#loaded;
    if (!target) return false;
    const picture = isEmbedded(this.record.image) ? this.record.image : null;
    const title = this.record.title === target.workTitle ? '' : this.record.title;
    const text = JSON.stringify({ ...this.record, title, image: picture ? undefined : this.record.image });
    const save = ++this.#saves;
    try {
      await this.#persistenceQueue.add(() => write(target, text, picture));
      if (!(await keysAreSafe())) throw new Error('Das Cover liegt noch nicht auf dem Datenträger.');
    } catch (error) {
      this.surroundings.failed(error);
      return false;
    }
    if (target === this.#loaded && save === this.#saves) this.surroundings.saved();
    return true;
  }
}

/** The picture first, and only when it has changed: a record never counts on one that isn't there. */
async function write(target: StoredCover, text: string, picture: string | null) {
  if (picture !== target.picture) {
    if (!(await dbSet(workKeys.coverPicture.key(target.workId), picture))) throw new Error('Coverbild konnte nicht gespeichert werden');
    target.picture = picture;
  }
  storeText(workKeys.cover.key(target.workId), text);
  target.text = text;
}
