import { unicodeWordCount } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { activeWorkId, readJson, setAside, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import type { WorkRecord } from '../published';

const worksKey = studioKeys.works.name;
const isLibrary = (value: unknown): value is WorkRecord[] => Array.isArray(value);

/** The stored library in its stored order. Null when it can't be read; then it must not be written back either. */
export function readLibrary(): WorkRecord[] | null {
  const read = readJson(worksKey, isLibrary);
  if (read.state === 'failed') return null;
  return read.state === 'found' ? read.value.filter(work => work && typeof work === 'object') : [];
}

/** The same, but an empty one when it can't be read. */
export const storedWorks = () => readLibrary() ?? [];

const newestFirst = (works: WorkRecord[]) => works.sort((a, b) => (b.updatedAt || 0) - (a.updatedAt || 0));

export function loadAllWorks(): WorkRecord[] {
  return newestFirst(storedWorks());
}

/** Stores the library as it is given. Throws when the store refuses; a stored one that can't be read is put aside first. */
export function storeWorks(works: readonly WorkRecord[]) {
  const earlier = readJson(worksKey, isLibrary);
  const isSafe = earlier.state !== 'failed' || setAside(worksKey, earlier.text);
  if (!isSafe || !writeText(worksKey, JSON.stringify(works))) throw new Error('Die Bibliothek konnte nicht gespeichert werden.');
  if (earlier.state === 'failed') void window.customAlert?.('Bibliothek', unreadable, '⚠️', 'BIBLIOTHEK');
}

const unreadable =
  'Die Liste deiner Werke war nicht lesbar und wurde beiseitegelegt. Deine Texte sind weiterhin gespeichert: Der Speicher-Doktor ' +
  'zeigt auch die, die hier fehlen.';

export function saveAllWorks(works: WorkRecord[]) {
  storeWorks(newestFirst(works));
  window.renderWorksList?.();
}

/** Changes one entry of the stored library, whatever else was changed in it meanwhile. False when there is no such entry. */
export function changeWork(id: string, change: (work: WorkRecord) => void): boolean {
  const works = loadAllWorks();
  const work = works.find(each => String(each.id) === String(id));
  if (!work) return false;
  change(work);
  saveAllWorks(works);
  return true;
}

export function setActiveWorkId(id: string) {
  if (!writeText(studioKeys.activeWork.name, String(id))) throw new Error('Das aktive Werk konnte nicht gespeichert werden.');
}

export function findWork(id: string): WorkRecord | undefined {
  return loadAllWorks().find(work => String(work.id) === String(id));
}

/** The open work's library entry; none while the library does not know it or can't be read. */
export const openWork = () => findWork(activeWorkId());

/** For after a wait: throws when another work has been opened, whose text and settings would be taken for those of this one. */
export function requireOpenWork(workId: string) {
  if (activeWorkId() !== workId)
    throw new Error('Inzwischen wurde ein anderes Werk geöffnet. Öffne wieder das richtige und beginne noch einmal.');
}

/** What a work without a title is called, except where a place has words of its own for it. */
export const untitled = 'Mein Roman';

/** What the library calls a restored copy, so that it is not taken for the original. */
export const nameOfCopy = (title: string) => `${title} (Wiederhergestellt)`;

/** The name for a file that comes in under the title of an earlier work: a corrected manuscript is not taken for the old one. */
export function nameBesideOthers(title: string): Pick<WorkRecord, 'title' | 'copyOf'> {
  const taken = new Set(loadAllWorks().map(work => work.title));
  if (!taken.has(title)) return { title };
  let number = 2;
  while (taken.has(`${title} (${number})`)) number++;
  return { title: `${title} (${number})`, copyOf: title };
}

const copyMark = /^ \((Wiederhergestellt|\d+)\)$/;

/** A work's title as it stands in its book: without the library's addition for a copy, but as the author has written it. */
export const titleInBook = ({ title, copyOf }: Partial<WorkRecord> = {}) =>
  copyOf && title?.startsWith(copyOf) && copyMark.test(title.slice(copyOf.length)) ? copyOf : title;

/** The open work's title for its book, in any case a text to show. */
export const openTitle = () => String(titleInBook(openWork()) || untitled);

/** Title and author of the open work, for everything that is printed. */
export function getWorkTitleAndAuthor(): { title: string; author: string } {
  return { title: openTitle(), author: String(openWork()?.author || '') };
}

/** The open work's name in the library, which tells it from every copy. */
export const openName = () => String(openWork()?.title || untitled);

/** The words of page HTML. */
export function countWordsInHtml(pages: unknown): number {
  if (!Array.isArray(pages)) return 0;
  // Two blocks are two words, also without a blank between them.
  const text = parseInert(pages.join(' ').replace(/<(?=\/?(?:p|h[1-6]|li|div|blockquote|pre|br)\b)/gi, ' <')).textContent ?? '';
  return unicodeWordCount(text);
}

/** Automatic first works have this title; so may books of the author. */
export const isWelcomeTitle = (title: unknown) =>
  String(title ?? '')
    .trim()
    .toLocaleLowerCase('de-DE') === 'willkommen';

export function publishLibrary() {
  window.getActiveWorkId = activeWorkId;
  window.setActiveWorkId = setActiveWorkId;
  window.loadAllWorks = loadAllWorks;
  window.saveAllWorks = saveAllWorks;
}
