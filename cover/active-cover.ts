import { isObject } from '../lib/store/work-record';
import { findWork, titleInBook } from '../works/published';
import { layerNames } from './design/defaults';
import { LiveCover } from './design/live-cover';
import { type Cover, completeCover, copyOf } from './design/record';
import { inOneLine, showsSample } from './design/texts';
import { cutOut, encode, renderCoverCanvas } from './drawing/canvas';
import { studyPicture } from './drawing/light';
import { dataUrlOf } from './drawing/pictures';
import { showCoverStorageError, showSaved } from './notices';
import type { CoverMetadata } from './published';

/** The cover of the open work. */
export const live = new LiveCover({
  titleOf: workId => titleInBook(findWork(workId)) ?? '',
  saved: showSaved,
  failed: showCoverStorageError,
});

export async function getStateSnapshot(): Promise<Cover | null> {
  return (await live.load()) ? copyOf(live.record) : null;
}

/** A copy of the open work's cover. Rejects with a message to show where `getStateSnapshot` has no answer. */
export async function requireCover(): Promise<Cover> {
  const cover = await getStateSnapshot();
  if (!cover) throw new Error('Cover konnte nicht geladen werden. Bitte Studio erneut öffnen.');
  return cover;
}

export async function applyStateSnapshot(design: unknown): Promise<true> {
  if (isObject(design)) await studyPicture(design.image);
  if (!(await live.load())) throw new Error('Aktives Werk wurde gewechselt.');
  if (!isObject(design)) throw new Error('Ungültiger Coverentwurf.');
  if (await live.replace(completeCover({ ...design, defaultCoverDismissed: true }))) return true;
  throw new Error('Der Entwurf konnte nicht gespeichert werden.');
}

export async function getMetadata(): Promise<CoverMetadata> {
  const { title = '', subtitle = '', author = '', genre = '', series = '', volume = '' } = (await getStateSnapshot()) ?? {};
  return { title: inOneLine(title), subtitle: inOneLine(subtitle), author: inOneLine(author), genre, series, volume };
}

export async function getFrontCoverDataUrl(): Promise<string> {
  const cover = await getStateSnapshot();
  if (!cover) return '';
  try {
    // A sample text invites the author to write; nobody else should read it.
    for (const name of layerNames) if (showsSample(cover, name)) cover.elements[name].visible = false;
    const { canvas, sheet } = await renderCoverCanvas(cover);
    return await dataUrlOf(await encode(cutOut(canvas, sheet.zones.front), 'image/jpeg', 0.92));
  } catch (error) {
    console.warn('[Cover] Vorderseite konnte nicht gezeichnet werden:', error);
    return '';
  }
}

/** The whole wrap at 72 dpi; without an argument that of the open work. */
export async function renderThumbnail(cover?: Cover): Promise<string> {
  const { canvas } = await renderCoverCanvas(cover ?? (await requireCover()), 'thumbnail');
  return dataUrlOf(await encode(canvas, 'image/jpeg', 0.75));
}
