import type { ManuscriptSection } from '../../core/model/published';
import { readJson, removeKey, writeJson } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { busy } from '../../lib/ui/busy';
import { byId, hide, interfaceZoom, isShown, show } from '../../lib/ui/dom';
import { dragBy } from '../../lib/ui/drag';
import { focusHome } from '../../lib/ui/focus';
import type { ChapterMode } from '../published';
import { sectionTitle } from './sections';

const bannerId = 'tintenkateChapterBanner';
const placeKey = studioKeys.chapterBanner.name;
/** What the writing area leaves free at its right also without a drawer. */
const besideSheet = 20;

/** The banner's upper left corner in pixels of the window. */
interface Place {
  x: number;
  y: number;
}

const isPlace = (value: unknown): value is Place => Number.isFinite((value as Place)?.x) && Number.isFinite((value as Place)?.y);

let wasActive = false;
/** Closed by the author, until chapter mode is turned on the next time. */
let isClosed = false;

/** Wires the hint that only a part of the book is in the sheet. It can be moved, and a double click sends it home. */
export function wireChapterBanner(mode: ChapterMode, openMenu: () => void) {
  const banner = byId(bannerId)!;
  const wholeBook = byId<HTMLButtonElement>('chapterBannerLeave')!;
  wholeBook.addEventListener('click', () => busy(wholeBook, null, () => mode.leave()));
  byId('chapterBannerChoose')!.addEventListener('click', openMenu);
  byId('chapterBannerClose')!.addEventListener('click', () => {
    isClosed = true;
    hide(banner);
    focusHome();
  });

  let start: Place = { x: 0, y: 0 };
  dragBy(banner, {
    onStart(event) {
      if ((event.target as Element).closest('button')) return false;
      const { left, top } = banner.getBoundingClientRect();
      start = { x: left, y: top };
      banner.classList.add('is-dragging');
      return true;
    },
    scale: () => 1,
    onMove: ({ dx, dy }) => placeAt(banner, { x: start.x + dx, y: start.y + dy }),
    onEnd({ dx, dy }) {
      banner.classList.remove('is-dragging');
      if (!dx && !dy) return;
      const { left, top } = banner.getBoundingClientRect();
      writeJson(placeKey, { x: Math.round(left), y: Math.round(top) });
    },
  });
  banner.addEventListener('dblclick', event => {
    if ((event.target as Element).closest('button')) return;
    removeKey(placeKey);
    banner.removeAttribute('style');
  });
  window.addEventListener('resize', () => placeAsStored(banner));
}

/** Shows which section of how many is in the sheet. */
export function refreshChapterBanner(isActive: boolean, mounted: ManuscriptSection | undefined, count: number) {
  if (isActive && !wasActive) isClosed = false;
  wasActive = isActive;
  const banner = byId(bannerId);
  const text = banner?.querySelector<HTMLElement>('.chapter-banner-text');
  if (!banner || !text) return;
  text.textContent = mounted
    ? `Kapitelmodus: Kapitel ${mounted.index + 1} von ${count} geladen · Das ganze Buch ist gespeichert.`
    : 'Kapitelmodus: Nur ein Kapitel geladen · Das ganze Buch ist gespeichert.';
  text.title = mounted ? sectionTitle(mounted) : '';
  if (!isActive || isClosed) {
    hide(banner);
    return;
  }
  show(banner);
  placeAsStored(banner);
}

/** Says something about the mounted section in the banner's place, until that is brought up to date the next time. */
export function tellInBanner(message: string) {
  const banner = byId(bannerId);
  const text = banner?.querySelector<HTMLElement>('.chapter-banner-text');
  if (!banner || !text) return;
  text.textContent = message;
  text.title = message;
  show(banner);
  placeAsStored(banner);
}

function placeAsStored(banner: HTMLElement) {
  const stored = readJson(placeKey, isPlace);
  if (stored.state === 'found') placeAt(banner, stored.value);
}

/** Puts the banner there, but always inside the window and beside a drawer. */
function placeAt(banner: HTMLElement, { x, y }: Place) {
  if (!isShown(banner)) return;
  const { width, height } = banner.getBoundingClientRect();
  const zoom = interfaceZoom();
  const taken = Number.parseFloat(document.documentElement.style.getPropertyValue('--kt-content-right')) || 0;
  const within = (value: number, size: number) => Math.max(0, Math.min(value, size)) / zoom;
  Object.assign(banner.style, {
    transform: 'none',
    bottom: 'auto',
    left: `${within(x, innerWidth - Math.max(0, taken - besideSheet) - width)}px`,
    top: `${within(y, innerHeight - height)}px`,
  });
}
