import { hasFallenBack, isNoted, lateEntries, listLate, type Note, readNotes, rewriteNotes, stampAnew } from '../store/key-journal';
import { writeText } from '../store/key-value';
import { studioKeys } from '../store/stored-keys';
import { type Catalogue, type CopiedEntry, type CopyKeeper, entriesOf, textName } from './catalogue';
import { piecesOfJson } from './pack';
import { notedKey, outdatedKey, settledKey, stampKey } from './stamp';
import { unpack } from './unpack';
import { keepReplaced, type Losses, noteOlder, readMarks, wasBegun } from './values';

/** The browser may keep the key-value store in memory for so long. */
const longestDelay = 60_000;

const journalKey = studioKeys.journalStamp.name;
const worksKey = studioKeys.works.name;

/** What the start has found in the key-value store. */
export interface TextsFound extends Losses {
  /** Whether it had lost more than a crash takes, and has got it back. */
  wasDamaged: boolean;
  wasWiped: boolean;
}

type Read = (key: string, entry: CopiedEntry) => Promise<string | null>;

/** The key-value store's side of the copy. It writes past the helpers: what it puts back is no news for the journal. */
export class CopiedTexts {
  /** All that the store holds. It is small, and its readers can't wait for files. */
  #held = new Map<string, string>();
  #id: string | null = null;
  #openedAt = Date.now();

  /**
   * At the start: fills a store that was wiped, and puts back what it has lost since the copy was written. The key journal goes on from
   * there.
   */
  async open(keeper: CopyKeeper, catalogue: Catalogue): Promise<TextsFound> {
    const copied = entriesOf(catalogue, textName);
    const isWiped = localStorage.getItem(stampKey) !== catalogue.id;
    const found: TextsFound = { wasDamaged: false, wasWiped: isWiped, lost: [] };
    const read: Read = (key, entry) => readCopied(keeper, key, entry, found);
    if (isWiped) await this.#fill(keeper, catalogue.id, copied, read, found);
    else found.wasDamaged = await repair(catalogue, copied, read);
    if (found.lost.length) await keeper.keepAside();
    localStorage.setItem(stampKey, catalogue.id);
    if (!isWiped) writeText(settledKey, '1');
    writeText(notedKey, '1');
    this.#id = catalogue.id;
    this.#held = snapshot();
    return found;
  }

  async #fill(keeper: CopyKeeper, id: string, copied: ReadonlyMap<string, CopiedEntry>, read: Read, found: TextsFound) {
    const { before, notes, isBegun } = await foreignPast(id);
    const texts = new Map<string, string>();
    for (const [key, entry] of copied) {
      const text = await read(key, entry);
      if (text !== null) texts.set(key, text);
    }
    // The newer side wins, and what it replaces stays in the copy's files or in the indexed store.
    const isOutdated = before.size > 0 && lastChange(before) < lastChange(texts);
    if (isOutdated) localStorage.setItem(outdatedKey, '1');
    const [first, second] = isOutdated || isBegun ? [texts, before] : [before, texts];
    const replaced = [...second].filter(([key, text]) => first.has(key) && first.get(key) !== text);
    if (replaced.length && second === texts) await keeper.keepAside();
    if (replaced.length && second === before) await keepReplaced(worksKey, Object.fromEntries(replaced));
    const works = joinLibraries(first.get(worksKey), second.get(worksKey));
    const joined = new Map([...second, ...first]);
    if (joined.has(worksKey)) joined.set(worksKey, works);
    // The notes of that past must not come back over it, at this start or after a crash.
    const stamp = Math.max(...[before, texts].map(each => Number(each.get(journalKey)) || 0));
    if (stamp) joined.set(journalKey, String(stamp));
    await rewriteNotes(notes.map(({ key }) => ({ key, value: joined.get(key) ?? null, stamp })));
    putBack(joined);
    found.wasDamaged = copied.has(settledKey) && [...joined].some(([key, text]) => before.get(key) !== text);
  }

  /** To be told of every entry that is written or removed. */
  note(key: string, text: string | null) {
    if (text === null) this.#held.delete(key);
    else this.#held.set(key, text);
  }

  /** Puts everything back, in this very turn, when the store has been wiped or has fallen back since the start. True when it had. */
  heal(): boolean {
    if (this.#id === null || (localStorage.getItem(stampKey) !== null && !hasFallenBack())) return false;
    for (const key of snapshot().keys()) if (isNoted(key) && !this.#held.has(key)) localStorage.removeItem(key);
    for (const [key, text] of this.#held) localStorage.setItem(key, text);
    stampAnew();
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

/** What lies in the stores if they are of another past than the copy, also what only the journal has of it yet. */
async function foreignPast(id: string): Promise<{ before: Map<string, string>; notes: Note[]; isBegun: boolean }> {
  const before = snapshot();
  const { stamp } = await readMarks().catch(() => ({ stamp: undefined }));
  if (stamp?.id === id) return { before, notes: [], isBegun: false };
  const notes = await readNotes().catch(() => []);
  const stored = Number(before.get(journalKey)) || 0;
  for (const { key, value, stamp } of notes) {
    if (stamp <= stored) continue;
    if (value === null) before.delete(key);
    else before.set(key, value);
    before.set(journalKey, String(stamp));
  }
  return { before, notes, isBegun: await wasBegun().catch(() => false) };
}

async function readCopied(keeper: CopyKeeper, key: string, entry: CopiedEntry, found: TextsFound): Promise<string | null> {
  const unpacked = await unpack(keeper, entry);
  const text = typeof unpacked?.value === 'string' ? unpacked.value : null;
  if (text !== null && unpacked!.from !== entry) noteOlder(found, key, unpacked!.from.at);
  if (text === null && localStorage.getItem(key) === null) found.lost.push(key);
  return text;
}

/**
 * A crash takes the latest entries out of the store, a damaged file any of them. Only what has a note was changed or removed since the
 * copy was written; everything else has to be as the copy has it. True when more was lost than a crash takes.
 */
async function repair(catalogue: Catalogue, copied: ReadonlyMap<string, CopiedEntry>, read: Read): Promise<boolean> {
  const copiedAt = Number(copied.get(journalKey)?.text) || 0;
  const storedAt = Number(localStorage.getItem(journalKey)) || 0;
  const isBehind = storedAt < copiedAt;
  // Notes that went with the indexed store, or were set back with it, say nothing. On a full disk the latest may be missing.
  const marks = await readMarks().catch(() => null);
  const isJournalOwn = marks?.stamp?.id === catalogue.id && marks.stamp.round >= catalogue.round && copied.has(notedKey);
  const latest = isJournalOwn ? await readNotes() : [];
  // The store is ahead of both: the page ended, or its disk was full, before the latest entries had their notes.
  const isAhead = storedAt > copiedAt && storedAt > (latest.at(-1)?.stamp ?? 0);
  // The notes are there but can't be read now, and they alone tell what was removed.
  if (isAhead && !marks) return false;
  const late = isAhead ? lateEntries(storedAt) : null;
  /** Whether an entry changed after the last note. Where nobody has listed those, all that is there may have, but none that is missing. */
  const isLate = (key: string, present: string | null) => {
    const isRemoval = late?.get(key);
    if (present === null) return isRemoval === true;
    return isAhead && (isRemoval === false || !(late && isJournalOwn));
  };

  const notes = new Map(latest.map(note => [note.key, note]));
  const texts = new Map<string, string | null>();
  const unnoted = new Map<string, string | null>();
  let isDamaged = false;
  for (const key of new Set([...copied.keys(), ...notes.keys(), ...(late?.keys() ?? [])])) {
    const present = localStorage.getItem(key);
    const entry = copied.get(key);
    const note = notes.get(key);
    if (key === journalKey || note?.value === present || !(isBehind || isNoted(key))) continue;
    if (isLate(key, present)) {
      if (note || !entry || present === null || !(await isText(present, entry))) unnoted.set(key, present);
    } else if (note && (note.stamp > copiedAt || !entry)) {
      texts.set(key, note.value);
      isDamaged ||= note.stamp <= storedAt;
    } else if (entry && !(present !== null && (await isText(present, entry)))) {
      const text = await read(key, present === null ? entry : { ...entry, before: undefined });
      if (text === null) continue;
      texts.set(key, text);
      isDamaged ||= !isBehind;
    }
  }
  listLate(unnoted);
  if (isBehind) for (const key of snapshot().keys()) if (!copied.has(key) && !notes.get(key)?.value) texts.set(key, null);
  if (isBehind) texts.set(journalKey, String(copiedAt));
  putBack(texts);
  return isDamaged;
}

async function isText(text: string, entry: CopiedEntry): Promise<boolean> {
  if (entry.text !== undefined) return text === entry.text;
  return (await piecesOfJson(JSON.stringify(text))).join() === entry.parts.value?.join();
}

/** The journal's stamp comes last: after a crash in between, all of it is done again. */
function putBack(texts: ReadonlyMap<string, string | null>) {
  for (const [key, text] of texts) {
    if (key === journalKey) continue;
    if (text === null) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
  }
  const stamp = texts.get(journalKey);
  if (stamp) localStorage.setItem(journalKey, stamp);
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
function joinLibraries(first = '[]', second = '[]'): string {
  try {
    const works: { id: unknown }[] = JSON.parse(first);
    const ids = new Set(works.map(work => String(work.id)));
    return JSON.stringify([...works, ...(JSON.parse(second) as typeof works).filter(work => !ids.has(String(work.id)))]);
  } catch {
    return first;
  }
}

/** When a store was last written to, by its journal or by its library: an early version had no journal. */
function lastChange(texts: ReadonlyMap<string, string>): number {
  let works: { updatedAt?: number }[] = [];
  try {
    works = JSON.parse(texts.get(worksKey) ?? '[]');
  } catch {}
  return Math.max(Number(texts.get(journalKey)) || 0, ...works.map(({ updatedAt }) => Number(updatedAt) || 0));
}
