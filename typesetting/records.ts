import { activeWorkId, jsonOr, readJson, setAside, storeText } from '../lib/store/key-value';
import { RefusalNotice } from '../lib/store/refusals';
import { studioKeys, workKeys } from '../lib/store/stored-keys';
import { isObject, overDefaults } from '../lib/store/work-record';
import type { BookLayoutSettings, BookMatterSettings, BooksetSettings, PageNumberStyle } from './published';
import { bookLayoutDefaults, bookMatterDefaults, booksetDefaults } from './record-defaults';

// The typesetting rules, the same for all works.

const booksetKey = studioKeys.bookset.name;
let rules: BooksetSettings = { ...booksetDefaults };
const rulesNotice = new RefusalNotice('die Buchsatzregeln');

/** The rules in force; a copy. */
export function bookset(): BooksetSettings {
  return { ...rules };
}

/** Reads the stored rules; what can't be read leaves those in force. */
export function loadBookset(): BooksetSettings {
  const read = readJson(booksetKey, isObject);
  if (read.state === 'found') rules = { ...booksetDefaults, ...read.value };
  return bookset();
}

/** Changes some rules and stores all. When the store refuses, the author is told and they hold until the next start. */
export function changeBookset(values: Partial<BooksetSettings> = {}): BooksetSettings {
  rules = { ...rules, ...values };
  rulesNotice.after(isStored(booksetKey, rules, '[Tintenkate] Buchsatzregeln nicht gespeichert:'));
  return bookset();
}

// The book layout of the active work. Nothing is kept in memory, so a switch to another work holds at once.

const bookLayoutKey = () => workKeys.bookLayout.key(activeWorkId());

/** The active work's layout, every value within its limits. */
export function readBookLayout(): BookLayoutSettings {
  return normaliseBookLayout(jsonOr<unknown>(bookLayoutKey(), null));
}

/** Stores some values as they are given and answers the record as it reads now. Throws when the store refuses. */
export function saveBookLayout(values: Partial<BookLayoutSettings>): BookLayoutSettings {
  store(bookLayoutKey(), { ...readBookLayout(), ...values });
  return readBookLayout();
}

const numberStyles: readonly unknown[] = ['inherit', 'num', 'seite', 'von', 'roman-lower', 'roman-upper'] satisfies PageNumberStyle[];

/** Makes a complete record of whatever was stored. */
export function normaliseBookLayout(stored: unknown): BookLayoutSettings {
  const record = overDefaults(bookLayoutDefaults, stored);
  const millimetres = (name: 'insideMm' | 'outsideMm' | 'gutterMm') => {
    const value = Number(record[name]);
    return Number.isFinite(value) ? Math.min(50, Math.max(0, value)) : bookLayoutDefaults[name];
  };
  const start = Number(record.numberStart);
  return {
    ...record,
    insideMm: millimetres('insideMm'),
    outsideMm: millimetres('outsideMm'),
    gutterMm: millimetres('gutterMm'),
    numberStart: Number.isSafeInteger(start) ? Math.min(99999, Math.max(1, start)) : 1,
    numberStyle: numberStyles.includes(record.numberStyle) ? record.numberStyle : 'inherit',
  };
}

// What stands before and after the text of the active work.

let matter: { workId: string | null; record: BookMatterSettings } = { workId: null, record: { ...bookMatterDefaults } };
const matterNotice = new RefusalNotice('die Buchteile (Titelseite, Impressum, Widmung, Nachspann)');

/** The record last loaded or saved; a copy. */
export function bookMatter(): BookMatterSettings {
  return { ...matter.record };
}

/** Reads the active work's record. */
export function loadBookMatter(): BookMatterSettings {
  const workId = activeWorkId();
  const read = readJson(bookMatterKey(workId), isObject);
  matter = { workId, record: overDefaults(bookMatterDefaults, read.state === 'found' && read.value) };
  return bookMatter();
}

/** Changes some values of the active work's record. When the store refuses, the author is told and they hold until the next load. */
export function saveBookMatter(values: Partial<BookMatterSettings> = {}): BookMatterSettings {
  const workId = activeWorkId();
  // The record in memory may still be that of the work that was open before.
  if (matter.workId !== workId) loadBookMatter();
  matter = { workId, record: { ...matter.record, ...values } };
  matterNotice.after(isStored(bookMatterKey(workId), matter.record, '[Buchbestandteile V48] Speichern fehlgeschlagen:'));
  return bookMatter();
}

const bookMatterKey = workKeys.bookMatter.key;

/** Throws when the store refuses. Text that can't be read is put aside before it is overwritten. */
function store(key: string, record: object) {
  const before = readJson(key, isObject);
  if (before.state === 'failed' && !setAside(key, before.text)) throw new Error('Der Speicher ist voll.');
  storeText(key, JSON.stringify(record));
}

function isStored(key: string, record: object, tag: string): boolean {
  try {
    store(key, record);
    return true;
  } catch (error) {
    console.warn(tag, error);
    return false;
  }
}
