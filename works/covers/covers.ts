import { dbDelete, dbGet, dbSet, readStrict } from '../../lib/store/indexed-store';
import { workKeys } from '../../lib/store/stored-keys';
import { el } from '../../lib/ui/dom';
import { loadAllWorks, storedWorks, storeWorks } from '../library/library';
import type { WorkRecord } from '../published';

// A chosen cover has some 100 KB. The library is one small value that is read and written all the time, so it only names the
// picture; the picture itself stands in the indexed store.

const pictureStart = workKeys.libraryCover.name;

/** A new name for each picture: what was seen under a name never changes. */
export const newCoverKey = (workId: string, now = Date.now()) => `${workKeys.libraryCover.key(workId)}.${now}`;

/** Whether a library entry's cover is the key of its picture. */
export const isCoverKey = (cover: unknown): cover is string => typeof cover === 'string' && cover.startsWith(pictureStart);

/** When the picture of a cover came to its work; not a number where nobody knows. */
export const timeOfCover = (cover: unknown) => (isCoverKey(cover) ? Number(cover.split('.').at(-1)) : Number.NaN);

/** Forgets the picture of a cover that no work shows any more. */
export async function dropCover(cover: string | null | undefined) {
  if (isCoverKey(cover)) await dbDelete(cover);
}

/** Works with the same title look alike; an untitled one goes by its id. */
function getWorkCoverTone(work: Pick<WorkRecord, 'title' | 'id'>): number {
  const name = String(work.title || work.id || 'Werk');
  let hash = 0;
  for (let index = 0; index < name.length; index++) hash = (hash * 31 + name.charCodeAt(index)) | 0;
  return Math.abs(hash) % 6;
}

function getWorkCoverLetter(work: Pick<WorkRecord, 'title'>): string {
  const [first = 'W'] = String(work.title ?? '').trim();
  return first.toUpperCase();
}

/** Pictures of the program itself and data addresses. Anything else in a library is no picture. */
export const isPicture = (cover: string) => /^data:image\//i.test(cover) || /^(\.\/)?images\/[\w.-]+$/.test(cover);

/** The picture that a library entry names, null when it has none. Rejects when the store can't be read. */
export async function pictureOfCover(cover: unknown): Promise<string | null> {
  const picture = isCoverKey(cover) ? await readStrict(cover) : cover;
  return typeof picture === 'string' && isPicture(picture) ? picture : null;
}

/** Whether the author has chosen a cover for it, or it came with one. */
export const hasCover = ({ coverImage }: Pick<WorkRecord, 'coverImage'>) =>
  isCoverKey(coverImage) || (typeof coverImage === 'string' && isPicture(coverImage));

/** As many whole words of the title as a drawn cover has room for, in a size in which the longest one fits. */
function titleOnCover(title: string): HTMLElement {
  const text = title.length > 32 ? `${title.slice(0, 30).replace(/\s+\S*$/, '')} …` : title;
  // Capitals and a few other letters are wide.
  const longest = Math.max(...text.split(/[\s-]+/).map(word => word.length + word.replace(/[^\p{Lu}mw]/gu, '').length / 2));
  return el('b', { style: `--longest: ${longest}` }, text);
}

/** The work as a small book: with its picture, or drawn from its title. */
export function renderWorkCover(work: WorkRecord, large = false): HTMLElement {
  const size = large ? ' library-cover-large' : '';
  if (hasCover(work)) {
    const image = el('img', { alt: `Cover von ${work.title || 'Werk'}`, draggable: 'false', decoding: 'async' });
    const cover = el('div', { class: `library-cover${size} library-cover-real` }, image);
    if (isPicture(work.coverImage!)) image.src = work.coverImage!;
    else whenNear(cover, () => void fetchPicture(cover, image, work, large));
    return cover;
  }
  return el(
    'div',
    { class: `library-cover${size} library-cover-tone-${getWorkCoverTone(work)}` },
    el(
      'div',
      {},
      el('span', {}, 'TINTENKATE'),
      el('i', {}, getWorkCoverLetter(work)),
      titleOnCover(work.title || 'Unbenanntes Werk'),
      el('em', {}, work.genre || 'Belletristik'),
    ),
  );
}

async function fetchPicture(cover: HTMLElement, image: HTMLImageElement, work: WorkRecord, large: boolean) {
  const picture = await dbGet(work.coverImage!);
  if (typeof picture === 'string' && isPicture(picture)) image.src = picture;
  else cover.replaceWith(renderWorkCover({ ...work, coverImage: null }, large));
}

const waiting = new WeakMap<Element, () => void>();
let watcher: IntersectionObserver | null = null;

/** A library may have hundreds of pictures; each is read only when its book comes into view. */
function whenNear(element: Element, action: () => void) {
  watcher ??= new IntersectionObserver(
    entries => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue;
        watcher!.unobserve(target);
        waiting.get(target)!();
      }
    },
    { rootMargin: '400px' },
  );
  waiting.set(element, action);
  watcher.observe(element);
}

/**
 * Libraries of earlier versions hold their pictures themselves. Gives each its place; what can't be stored stays where it is. True
 * when the library has changed.
 */
export async function moveCoversOut(): Promise<boolean> {
  await window.TintenkateRepairReady;
  let haveMoved = false;
  for (const { id, coverImage } of loadAllWorks()) {
    if (!coverImage?.startsWith('data:')) continue;
    const key = newCoverKey(id);
    if (!(await dbSet(key, coverImage))) break;
    const works = storedWorks();
    const work = works.find(each => String(each.id) === String(id) && each.coverImage === coverImage);
    if (!work) continue;
    work.coverImage = key;
    storeWorks(works);
    haveMoved = true;
  }
  return haveMoved;
}
