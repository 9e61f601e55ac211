import { openCard } from '../../lib/ui/card';
import { el } from '../../lib/ui/dom';
import { dragBy } from '../../lib/ui/drag';
import { type Crop, keepCovered, partShown, placeOf } from './crop';

const cover = { width: 600, height: 900 };

let closeEarlier: (() => void) | null = null;

/** Lets the author choose the part of a picture that becomes the cover: a JPEG data address, or an abort error when cancelled. */
export function openCoverCropModal(image: HTMLImageElement, resolve: (cover: string) => void, reject: (error: unknown) => void) {
  closeEarlier?.();
  let crop: Crop = { zoom: 1, x: 0, y: 0 };
  const picture = { width: image.naturalWidth, height: image.naturalHeight };
  const stage = el('div', { class: 'cover-crop-stage' }, image, el('i', {}), el('i', {}));
  const slider = el('input', { type: 'range', min: 1, max: 3, step: 0.01, value: 1, 'aria-label': 'Zoom' });
  const size = () => ({ width: stage.clientWidth, height: stage.clientHeight });

  function show(next: Crop) {
    slider.style.setProperty('--tk-value', `${(next.zoom - 1) * 50}%`);
    crop = keepCovered(next, picture, size());
    const { left, top, width, height } = placeOf(crop, picture, size());
    Object.assign(image.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  }

  const reset = () => {
    slider.value = '1';
    show({ zoom: 1, x: 0, y: 0 });
  };

  let result: { cover: string } | { error: unknown } = { error: new DOMException('Cover-Auswahl abgebrochen.', 'AbortError') };
  const take = () => {
    try {
      const canvas = el('canvas', cover);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('Canvas nicht verfügbar.');
      const part = partShown(crop, picture, size());
      context.imageSmoothingQuality = 'high';
      context.drawImage(image, part.left, part.top, part.width, part.height, 0, 0, cover.width, cover.height);
      result = { cover: canvas.toDataURL('image/jpeg', 0.84) };
    } catch (error) {
      result = { error };
    }
    close();
  };

  slider.addEventListener('input', () => show({ ...crop, zoom: Number(slider.value) || 1 }));
  let start = crop;
  dragBy(stage, {
    onStart() {
      start = crop;
      stage.classList.add('is-dragging');
      return undefined;
    },
    onMove: ({ dx, dy }) => show({ ...crop, x: start.x + dx, y: start.y + dy }),
    onEnd: () => stage.classList.remove('is-dragging'),
  });

  const button = (text: string, onclick: () => void, cls?: string) => el('button', { type: 'button', class: cls, onclick }, text);
  const close = openCard({
    id: 'coverCropModal',
    kicker: 'BIBLIOTHEK',
    title: 'Cover-Ausschnitt wählen',
    closeButton: true,
    content: [
      el('p', { class: 'tk-message' }, 'Verschiebe das Bild mit der Maus und passe den Ausschnitt mit dem Zoomregler an.'),
      stage,
      el('div', { class: 'cover-crop-zoom' }, el('span', {}, '−'), slider, el('span', {}, '+')),
    ],
    actions: [
      button('Zurücksetzen', reset, 'tk-quiet cover-crop-reset'),
      el('button', { type: 'button', 'data-close': true }, 'Abbrechen'),
      button('✓ Cover übernehmen', take, 'tk-primary'),
    ],
    focus: slider,
    onClose() {
      closeEarlier = null;
      if ('cover' in result) resolve(result.cover);
      else reject(result.error);
    },
  });
  closeEarlier = close;
  reset();
}
