import { type Clock, Debounce, realClock } from '../async/clock';
import { KeyedQueue, Queue } from '../async/queue';
import { guardValues } from '../store/indexed-store';
import { guardTexts, watchKeys } from '../store/key-value';
import { studioKeys } from '../store/stored-keys';
import {
  type Catalogue,
  type CatalogueChange,
  type CopiedEntry,
  type CopyKeeper,
  changed,
  entriesOf,
  isSame,
  piecesOf,
  succeed,
  textName,
  valueName,
} from './catalogue';
import { type Packed, type PackJob, piecesOfJson } from './pack';
import { isCopied, markKey, outdatedKey, putMark, type Stamp, stampKey } from './stamp';
import { CopiedTexts, type TextsFound } from './texts';
import { toJson } from './value-json';
import { type Losses, lookAt, noteBeginning, putBack, type Refilled, readMarks, reconcile, whileStamped } from './values';

/** What the author has to be told after a loss. */
export interface Recovery extends Losses {
  /** How recent it is, what came back; null when it is everything up to now. */
  at: number | null;
  /** Why the rest could not be put back yet. */
  error?: unknown;
  /** Nothing came back: the stores are empty, and the files that can't be read lie here. */
  unreadable?: string;
  /** The stores were not damaged: they had an older state than the copy. */
  wasOlder?: boolean;
}

export interface CopySurroundings {
  keeper: CopyKeeper;
  pack(job: PackJob): Promise<Packed>;
  /** Resolves when the author's hands rest, and at the latest at the given time. */
  whenQuiet(latest: number): Promise<void>;
  recovered(recovery: Recovery): void;
  /** The copy has begun to fail. Not called again before it has worked. */
  failed(error: unknown): void;
  clock?: Clock;
}

/** Together with a round's own time they keep the copy less than a minute behind. */
const roundDelay = 15_000;
const patience = 20_000;
/** For what must not come back, and for what an earlier run has left. */
const soon = 2000;

/** Values with more in files go their own way, so that no manuscript waits for them. */
const mostFileBytes = 8 * 1024 * 1024;
const keysPerJob = 25;

const hasLosses = ({ older, lost, spoilt }: Losses) => !!(older?.length || lost.length || spoilt?.length);

/** Whether the copy has this very value. Most are plain JSON, which is written far quicker. */
async function isCopiedAs({ parts }: CopiedEntry, stored: unknown): Promise<boolean> {
  const isSaid = async (json: string) => (await piecesOfJson(json)).join() === parts.value?.join();
  return (await isSaid(JSON.stringify(stored))) || isSaid(toJson(stored).json);
}

/** Keeps the second copy of both stores up to date, and the stores whole. It sits below the store helpers; no room knows of it. */
export class SecondCopy {
  readonly #clock: Clock;
  readonly #texts = new CopiedTexts();
  readonly #timer: Debounce;
  /** Changes of the catalogue and refills, one at a time. */
  readonly #turns = new Queue();
  readonly #fetches = new KeyedQueue();
  readonly #rounds = new Queue();
  readonly #heavyRounds = new Queue();
  #catalogue!: Catalogue;
  /** The texts as the catalogue has them; null before they were compared. */
  #sentTexts: Map<string, string> | null = null;
  /** What was stored since the copy was written. A store that is wiped in mid-run loses nothing of it. */
  #unsent = new Map<string, { at: number; value: unknown }>();
  #heavy = new Set<string>();
  /** Entries whose values the store was seen to have as they are. */
  readonly #compared = new WeakSet<CopiedEntry>();
  /** Names of entries whose files are not all there. */
  #incomplete = new Set<string>();
  /** Counts the refills: what was read before one says nothing of the store after it. */
  #refills = 0;
  #isChecked = false;
  #textsWereWiped = false;
  #isFailing = false;
  #isHurried = false;
  #due = Infinity;

  constructor(private readonly world: CopySurroundings) {
    this.#clock = world.clock ?? realClock;
    this.#timer = new Debounce(() => void this.#round(), this.#clock);
  }

  /**
   * Puts back what the stores have lost, then follows every change. To be awaited before anybody reads them. Never rejects: a copy that
   * can't be read is left alone for this run. Answers up to which stamp of the key journal it has the texts.
   */
  async open(): Promise<number> {
    const { keeper } = this.world;
    let texts: TextsFound;
    const isEmpty = !Object.keys(localStorage).length;
    try {
      const catalogue = (await keeper.open()) ?? { id: crypto.randomUUID(), round: 0, at: 0, entries: {} };
      texts = await this.#texts.open(keeper, catalogue);
      this.#catalogue = catalogue;
    } catch (error) {
      this.#fail(error);
      if (isEmpty) await noteBeginning().catch(() => {});
      // The marks tell the next run what has changed in this one.
      guardValues({ mark: (store, key, value) => isCopied(key) && putMark(store, key, value === null) });
      return 0;
    }
    const copiedUpTo = Number(this.#catalogue.entries[textName(studioKeys.journalStamp.name)]?.text) || 0;
    await this.#turns.add(() => this.#refill(this.#catalogue.at, texts));
    const unreadable = isEmpty && !(await readMarks().catch(() => null))?.marks.size && (await keeper.unreadable());
    if (unreadable) this.world.recovered({ at: null, lost: [], unreadable });
    guardTexts(() => this.#healTexts());
    watchKeys((key, text) => {
      this.#texts.note(key, text);
      this.#schedule(roundDelay);
    });
    guardValues({
      mark: (store, key, value) => this.#mark(store, key, value),
      stamp: { key: stampKey, refill: () => this.#turns.add(() => this.#check()).then(() => {}) },
      correct: (key, value) => this.#correct(key, value),
      mend: (key, error) => (this.#catalogue.entries[valueName(key)] ? this.#mend(key, error) : false),
    });
    this.#schedule(soon);
    return copiedUpTo;
  }

  /** Writes now all that the copy lacks, also while the author types. Never rejects. */
  async flush(): Promise<void> {
    if (!this.#catalogue) return;
    this.#isHurried = true;
    // The second time is for what has changed, or turned out to be missing, on the way.
    for (let time = 0; time < 2; time++) {
      await this.#round();
      await this.#heavyRounds.idle();
    }
    this.#isHurried = false;
  }

  /**
   * Reads every file of the copy once, while the author's hands rest, and has those written anew that are damaged: a finished book
   * would never notice. Never rejects.
   */
  async inspect(): Promise<void> {
    if (!this.#catalogue) return;
    await this.#attempt(async () => {
      let isWhole = true;
      for (const piece of new Set(Object.values(this.#catalogue.entries).flatMap(piecesOf))) {
        await this.#quiet(this.#clock.now() + patience);
        isWhole = (await this.world.keeper.isSound(piece)) && isWhole;
      }
      if (!isWhole) await this.#turns.add(() => this.#commit([], new Map()));
    });
  }

  #mark(store: IDBObjectStore, key: string, value: unknown) {
    if (!isCopied(key)) return;
    const { at } = putMark(store, key, value === null);
    store.transaction.addEventListener('complete', () => {
      if (value !== undefined) this.#unsent.set(key, { at, value });
      this.#schedule(value === null ? soon : roundDelay);
    });
  }

  #schedule(delay: number) {
    const due = this.#clock.now() + delay;
    if (this.#timer.waiting && this.#due <= due) return;
    this.#due = due;
    this.#timer.start(delay);
  }

  #fail(error: unknown) {
    console.warn('[Tintenkate] Zweite Kopie:', error);
    if (!this.#isFailing) this.world.failed(error);
    this.#isFailing = true;
  }

  // From the files to the stores.

  #healTexts() {
    if (!this.#texts.heal()) return;
    this.#textsWereWiped = true;
    void this.#turns.add(() => this.#check());
  }

  /** In its turn: refills a store that has lost its stamp. Answers the stamp and the marks; null when it can't be made whole. */
  async #check() {
    try {
      this.#healTexts();
      const found = await readMarks();
      if (this.#isChecked && found.stamp && !this.#textsWereWiped) return found;
      const wasWiped = this.#textsWereWiped;
      this.#textsWereWiped = false;
      // Until the first round is through, changes of an earlier run may be neither in the files nor in memory.
      const texts = { wasDamaged: wasWiped, wasWiped: false, lost: [] };
      await this.#refill(this.#isChecked && this.#sentTexts ? null : this.#catalogue.at, texts);
      return this.#isChecked ? await readMarks() : null;
    } catch (error) {
      this.#fail(error);
      return null;
    }
  }

  async #refill(at: number | null, { wasDamaged, wasWiped, ...losses }: TextsFound) {
    const wasOlder = localStorage.getItem(outdatedKey) !== null;
    this.#refills++;
    const lostTexts = losses.lost.length;
    const refilled: Refilled = { count: 0, ...losses };
    try {
      const unsent = new Map([...this.#unsent].map(([key, { value }]) => [key, value]));
      await reconcile(this.world.keeper, this.#catalogue, unsent, refilled, wasOlder);
      localStorage.removeItem(outdatedKey);
      this.#texts.note(outdatedKey, null);
      this.#isChecked = true;
      await this.#giveUp(refilled.lost.slice(lostTexts));
    } catch (error) {
      this.#isChecked = false;
      this.#fail(error);
    }
    const { count, later = [], outdated = [], ...rest } = refilled;
    for (const key of outdated) this.#unsent.delete(key);
    // Texts that were damaged and not wiped are back as they were last.
    const isOld = count || later.length || wasWiped;
    if (count || later.length || wasDamaged || hasLosses(rest) || rest.error)
      this.world.recovered({
        at: outdated.length ? this.#catalogue.at : isOld ? at : null,
        ...rest,
        ...(wasOlder && { wasOlder }),
      });
    this.#schedule(soon);
    void this.#fetchLater(later);
  }

  async #fetchLater(keys: readonly string[]) {
    const refilled: Refilled = { count: 0, lost: [] };
    for (const key of keys) await this.#fetch(key, undefined, refilled).catch(error => (refilled.error = error));
    const { count, ...trouble } = refilled;
    if (trouble.error || hasLosses(trouble)) this.world.recovered({ at: this.#catalogue.at, ...trouble });
  }

  /** What is damaged in the files too counts as deleted from now on; its remains are kept. */
  async #giveUp(keys: readonly string[]) {
    if (!keys.length) return;
    await this.world.keeper.keepAside();
    await whileStamped(store => {
      for (const key of keys) putMark(store, key, true);
    });
  }

  /** A key that the copy has was read as missing, or could not be read. True when it is worth reading again. */
  async #mend(key: string, error: unknown): Promise<boolean> {
    const refilled: Refilled = { count: 0, lost: [] };
    const isThere = await this.#fetch(key, error, refilled);
    // Whoever is told "missing" would write something new in its place.
    if (refilled.error) throw refilled.error;
    const { count, ...news } = refilled;
    if (count || news.lost.length) this.world.recovered({ at: this.#catalogue.at, ...news });
    return isThere || count > 0;
  }

  /**
   * Compares a value with the copy, once for each of its generations. Nobody has changed it since, so a difference is damage, and the copy's
   * takes its place. True when it has.
   */
  async #correct(key: string, stored: unknown): Promise<boolean> {
    const entry = this.#catalogue.entries[valueName(key)];
    if (!entry || this.#compared.has(entry)) return false;
    this.#compared.add(entry);
    const isCurrent = () => this.#catalogue.entries[valueName(key)] === entry;
    try {
      if (await isCopiedAs(entry, stored)) return false;
      const { mark } = await lookAt(key);
      if (mark || !isCurrent()) return false;
      // An earlier version of the program may have gone on writing without a mark. Then it is the copy that lacks something.
      if ((stored as { updatedAt?: number }).updatedAt! > entry.at) {
        await whileStamped(store => putMark(store, key));
        return false;
      }
      const { before, ...present } = entry;
      const refilled: Refilled = { count: 0, lost: [] };
      await putBack(this.world.keeper, key, present, undefined, refilled, isCurrent);
      if (refilled.count) this.world.recovered({ at: null, lost: [], ...(refilled.spoilt && { spoilt: refilled.spoilt }) });
      return refilled.count > 0;
    } catch (error) {
      console.warn('[Tintenkate] Nicht mit der zweiten Kopie verglichen:', key, error);
      return false;
    }
  }

  /** Puts one key back if it is lost or its reading ended in `error`; saves and rounds go on meanwhile. True when there was no need. */
  #fetch(key: string, error: unknown, refilled: Refilled): Promise<boolean> {
    return this.#fetches.add(key, async () => {
      const entryNow = () => this.#catalogue.entries[valueName(key)];
      const { mark, isThere } = await lookAt(key);
      const entry = entryNow();
      if (isThere && !error) return true;
      // With a mark the store is ahead of the copy; only a value that is gone for good is replaced by an older one.
      const isGone = isThere ? error instanceof DOMException && error.name === 'NotReadableError' : !mark?.isRemoval;
      if (!entry || (mark && !isGone)) return false;
      await putBack(this.world.keeper, key, entry, mark, refilled, () => entryNow() === entry);
      if (refilled.lost.includes(key) && !isThere) await this.#giveUp([key]);
      return entryNow() !== entry;
    });
  }

  // From the stores to the files.

  #round(): Promise<void> {
    this.#timer.cancel();
    return this.#rounds.add(() =>
      this.#attempt(async latest => {
        await this.#quiet(latest);
        if (!(await this.#turns.add(() => this.#check()))) throw new Error('Der Speicher ist nicht erreichbar.');
        // The texts first: a library that names a work is then never copied without that work's manuscript.
        const texts = this.#texts.take();
        const keys = [...(await readMarks()).marks.keys()].filter(key => !this.#heavy.has(key));
        for (const key of await this.#copy(texts, keys, mostFileBytes, latest)) this.#copyHeavy(key);
      }),
    );
  }

  #copyHeavy(key: string) {
    this.#heavy.add(key);
    void this.#heavyRounds.add(async () => {
      await this.#attempt(latest => this.#copy(null, [key], Infinity, latest));
      this.#heavy.delete(key);
      // It may have changed on its way, and the rounds have passed it over.
      this.#schedule(roundDelay);
    });
  }

  async #attempt(work: (latest: number) => Promise<unknown>) {
    try {
      await work(this.#clock.now() + patience);
    } catch (error) {
      this.#fail(error);
      this.#schedule(roundDelay + patience);
    }
  }

  #quiet(latest: number) {
    return this.#isHurried ? undefined : this.world.whenQuiet(latest);
  }

  /** Copies the texts that have changed and these keys, in one step. Answers the keys that were too heavy for it. */
  async #copy(texts: ReadonlyMap<string, string> | null, keys: string[], mostFileBytes: number, latest: number): Promise<string[]> {
    const refills = this.#refills;
    const earlier = this.#catalogue.entries;
    const known = (key: string) => (this.#incomplete.has(valueName(key)) ? {} : (earlier[valueName(key)]?.parts ?? {}));
    const entries: CatalogueChange['entries'] = [];
    const marks = new Map<string, number>();
    const heavy: string[] = [];
    let failure: string | undefined;

    if (texts) for (const key of entriesOf(this.#catalogue, textName).keys()) if (!texts.has(key)) entries.push([textName(key), null]);
    const newTexts = [...(texts ?? [])].filter(([key, text]) => this.#sentTexts?.get(key) !== text);
    while (newTexts.length || keys.length) {
      const values = keys.splice(0, keysPerJob).map((key): PackJob['values'][number] => [key, known(key)]);
      const packed = await this.world.pack({ texts: newTexts.splice(0), values, mostFileBytes });
      await this.#send(packed.pieces, latest);
      for (const [key, next] of packed.texts) {
        const present = earlier[textName(key)];
        if (!present || !isSame(present, next)) entries.push([textName(key), succeed(present, next)]);
      }
      for (const [key, at, next] of packed.values) {
        if (next !== undefined) entries.push([valueName(key), next && succeed(earlier[valueName(key)], next)]);
        marks.set(key, at);
      }
      heavy.push(...packed.heavy);
      failure ??= packed.failed[0]?.[1];
    }

    const isDone = await this.#turns.add(
      async () => refills === this.#refills && (!(entries.length || marks.size) || this.#commit(entries, marks)),
    );
    if (!isDone) this.#schedule(soon);
    else if (texts) this.#sentTexts = new Map([...texts].filter(([key]) => !this.#incomplete.has(textName(key))));
    if (failure) this.#fail(new Error(failure));
    else if (isDone && entries.length && !(await readMarks()).marks.size) this.#isFailing = false;
    return heavy;
  }

  async #send(pieces: ReadonlyMap<string, Blob>, latest: number) {
    const { keeper } = this.world;
    for (const name of pieces.size ? await keeper.lacks([...pieces.keys()]) : []) {
      const bytes = new Uint8Array(await pieces.get(name)!.arrayBuffer());
      await this.#quiet(latest);
      await keeper.putPiece(name, bytes);
    }
  }

  /** In its turn: the stamp, then the catalogue, then the marks. False when the store was wiped meanwhile; nothing has changed then. */
  async #commit(entries: CatalogueChange['entries'], marks: ReadonlyMap<string, number>): Promise<boolean> {
    const { id } = this.#catalogue;
    let round = 0;
    const isStamped = await whileStamped((store, stamp) => {
      round = Math.max(stamp.round, this.#catalogue.round) + 1;
      if (stamp.round >= 0) store.put({ ...stamp, round } satisfies Stamp, stampKey);
    });
    if (!isStamped) return false;
    const change = { id, round, entries };
    const incomplete = await this.world.keeper.commit(change);
    this.#catalogue = changed(this.#catalogue, change, incomplete);
    this.#incomplete = new Set(incomplete);
    for (const name of incomplete) this.#sentTexts?.delete(name.slice(textName('').length));
    const done = [...marks].filter(([key]) => !this.#incomplete.has(valueName(key)));
    for (const [key, at] of done) if ((this.#unsent.get(key)?.at ?? Infinity) <= at) this.#unsent.delete(key);
    await whileStamped((store, stamp) => {
      if (stamp.round >= 0) store.put({ id, round, done: round } satisfies Stamp, stampKey);
      for (const [key, at] of done) {
        const mark = store.get(markKey(key));
        mark.onsuccess = () => mark.result?.at === at && store.delete(markKey(key));
      }
      // Files have gone from the copy; the store replaces them.
      for (const key of entriesOf(this.#catalogue, valueName).keys()) {
        if (!this.#incomplete.has(valueName(key))) continue;
        const present = store.getKey(key);
        present.onsuccess = () => present.result && putMark(store, key);
      }
    });
    if (incomplete.length) this.#schedule(soon);
    return true;
  }
}
