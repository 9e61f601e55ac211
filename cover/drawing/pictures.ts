import { readDataUrl } from '../../lib/data-url';
import { el } from '../../lib/ui/dom';
import { isEmbedded } from '../design/defaults';

export const dataUrlOf = (picture: Blob) => readDataUrl(picture, 'Bild konnte nicht gelesen werden');

/** An empty file, which no image can show, when the text is no base64. */
export function fileOf(dataUrl: string): Blob {
  try {
    const text = atob(dataUrl.slice(dataUrl.indexOf(',') + 1));
    const bytes = new Uint8Array(text.length);
    for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
    return new Blob([bytes], { type: dataUrl.slice('data:'.length, dataUrl.indexOf(';')) });
  } catch {
    return new Blob();
  }
}

/** Has the element load a cover's picture. An embedded one goes in as a file: as a URL its megabytes stop the window for a second. */
export function setSource(image: HTMLImageElement, picture: string): HTMLImageElement {
  const address = isEmbedded(picture) ? URL.createObjectURL(fileOf(picture)) : picture;
  image.src = address;
  if (address !== picture) {
    for (const type of ['load', 'error']) image.addEventListener(type, () => URL.revokeObjectURL(address), { once: true });
  }
  return image;
}

/** Null for a picture that is missing or damaged. */
export function loadPicture(picture: string): Promise<HTMLImageElement | null> {
  return new Promise(resolve => {
    const image = el('img', { onload: () => resolve(image), onerror: () => resolve(null) });
    setSource(image, picture);
  });
}
