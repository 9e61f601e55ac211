import { writeText } from '../store/key-value';
import { studioKeys } from '../store/stored-keys';
import { type Catalogue, type CopyKeeper, entriesOf, textName } from './catalogue';
import { settledKey, stampKey } from './stamp';
import { unpack } from './unpack';

/** The browser may keep the key-value store in memory for so long. */
const longestDelay = 60_000;

/** The key-value store's side of the copy. It writes past the helpers: what it puts back is no news for the journal. */
export class CopiedTexts {
  /** All that the store holds. It is small, and its readers can't wait for files. */
  #held = new Map<string, string>();
  #id: string | null = null;
  #openedAt = Date.now();

  /**
   * At the start: fills a store that was wiped, and brings one that a crash has set back up to the copy. The key journal goes on from
   * there. True when a wiped store has got something back.
   */
  async open(keeper: CopyKeeper, catalogue: Catalogue): Promise<boolean> {
    const copied = entriesOf(catalogue, textName);
    const isWiped = localStorage.getItem(stampKey) !== catalogue.id;
    const journalKey = studioKeys.journalStamp.name;
    const isBehind = Number(localStorage.getItem(journalKey)) < Number(copied.get(journalKey)?.text);
    const texts = new Map<string, string>();
    for (const [key, entry] of isWiped || isBehind ? copied : []) {
      const text = (await unpack(keeper, entry))?.value;
      if (typeof text === 'string') texts.set(key, text);
    }
    const before = snapshot();
    if (isWiped) {
      // What was written into a store that had lost its past stays, and so does the copy that it will be written over.
      if ([...texts].some(([key, text]) => before.has(key) && before.get(key) !== text)) await keeper.keepAside();
      for (const [key, text] of before) texts.set(key, key === studioKeys.works.name ? joinLibraries(text, texts.get(key)) : text);
    } else if (isBehind) for (const key of before.keys()) if (!copied.has(key)) localStorage.removeItem(key);
    // The stamps come last: after a crash in between, all of it is done again.
    for (const [key, text] of texts) if (key !== journalKey) localStorage.setItem(key, text);
    if (texts.has(journalKey)) localStorage.setItem(journalKey, texts.get(journalKey)!);
    localStorage.setItem(stampKey, catalogue.id);
    if (!isWiped) writeText(settledKey, '1');
    this.#id = catalogue.id;
    this.#held = snapshot();
    return isWiped && copied.has(settledKey) && [...texts].some(([key, text]) => before.get(key) !== text);
  }

  /** To be told of every entry that is written or removed. */
  note(key: string, text: string | null) {
    if (text === null) this.#held.delete(key);
    else this.#held.set(key, text);
  }

  /** Puts everything back, in this very turn, when the store has been wiped since the start. True when it had. */
  heal(): boolean {
    if (this.#id === null || localStorage.getItem(stampKey) !== null) return false;
    for (const [key, text] of this.#held) localStorage.setItem(key, text);
    localStorage.setItem(stampKey, this.#id);
    return true;
  }

  /** All entries as they are now; null when the store has lost its stamp, and then they are nothing to copy. */
  take(): ReadonlyMap<string, string> | null {
    if (this.#id === null || localStorage.getItem(stampKey) !== this.#id) return null;
    if (!this.#held.has(settledKey) && Date.now() - this.#openedAt > longestDelay) writeText(settledKey, '1');
    const texts = snapshot();
    this.#held = new Map(texts);
    return texts;
  }
}

function snapshot(): Map<string, string> {
  const texts = new Map<string, string>();
  for (const key of Object.keys(localStorage)) {
    const text = localStorage.getItem(key);
    if (text !== null && key !== stampKey) texts.set(key, text);
  }
  return texts;
}

/** The works of both libraries; the first where they have the same one. */
function joinLibraries(present: string, copied = '[]'): string {
  try {
    const works: { id: unknown }[] = JSON.parse(present);
    const ids = new Set(works.map(work => String(work.id)));
    return JSON.stringify([...works, ...(JSON.parse(copied) as typeof works).filter(work => !ids.has(String(work.id)))]);
  } catch {
    return present;
  }
}
