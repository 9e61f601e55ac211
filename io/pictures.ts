import { fromBase64, toBase64 } from './bytes';

/** What the first bytes of a picture say about it; the name or type that came with it may be wrong. */
interface PictureHeader {
  type: 'png' | 'jpeg' | 'gif' | 'webp' | 'bmp';
  width: number;
  height: number;
  /** The camera was not held upright and has noted that instead of turning the photo. Word processors don't read the note. */
  isTurned?: boolean;
}

/** What the camera has noted from `start` on: 1 is a photo as it stands, 2 to 8 one that is turned or mirrored. */
function isTurnedBy(view: DataView, start: number): boolean {
  if (start + 8 > view.byteLength) return false;
  const isLittle = view.getUint16(start) === 0x4949;
  const list = start + view.getUint32(start + 4, isLittle);
  for (let at = list + 2; at + 12 <= view.byteLength && at < list + 2 + 12 * view.getUint16(list, isLittle); at += 12) {
    const orientation = view.getUint16(at + 8, isLittle);
    if (view.getUint16(at, isLittle) === 0x112) return orientation > 1 && orientation < 9;
  }
  return false;
}

/** Null for anything that no browser shows as a picture. */
function readPictureHeader(bytes: Uint8Array): PictureHeader | null {
  if (bytes.length < 26) return null;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const text = (from: number, to: number) => String.fromCharCode(...bytes.subarray(from, to));
  if (text(1, 4) === 'PNG') return { type: 'png', width: view.getUint32(16), height: view.getUint32(20) };
  if (text(0, 3) === 'GIF') return { type: 'gif', width: view.getUint16(6, true), height: view.getUint16(8, true) };
  if (text(0, 2) === 'BM') return { type: 'bmp', width: view.getInt32(18, true), height: Math.abs(view.getInt32(22, true)) };
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return { type: 'webp', width: 0, height: 0 };
  if (view.getUint16(0) !== 0xffd8) return null;
  let isTurned = false;
  for (let at = 2; at + 9 < bytes.length; ) {
    if (bytes[at] !== 0xff) return null;
    const marker = bytes[at + 1]!;
    // The frame's header; C4, C8 and CC are tables.
    if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      return { type: 'jpeg', width: view.getUint16(at + 7), height: view.getUint16(at + 5), isTurned };
    }
    if (marker === 0xe1 && text(at + 4, at + 8) === 'Exif') isTurned = isTurnedBy(view, at + 10);
    at += marker === 0xff ? 1 : 2 + view.getUint16(at + 2);
  }
  return { type: 'jpeg', width: 0, height: 0 };
}

/** The picture as a data address; null when no browser could show it. */
export function pictureAddress(bytes: Uint8Array): string | null {
  const header = readPictureHeader(bytes);
  return header && `data:image/${header.type};base64,${toBase64(bytes)}`;
}

/** The bytes of a Base64 data address; null for every other address. */
export function addressBytes(address: string): Uint8Array<ArrayBuffer> | null {
  const payload = /^data:[^,]*;base64,([\s\S]*)$/i.exec(address)?.[1];
  return payload ? fromBase64(payload) : null;
}

export interface Picture extends PictureHeader {
  type: 'png' | 'jpeg' | 'gif';
  bytes: Uint8Array<ArrayBuffer>;
}

/** How the files of a book's pictures end. */
export const pictureExtensions = { png: 'png', jpeg: 'jpg', gif: 'gif' };

/** The pictures of a book by their addresses. What can't be shown is missing. */
export async function bookPictures(book: Element, draw?: Draw): Promise<Map<string, Picture>> {
  const pictures = new Map<string, Picture>();
  for (const address of new Set([...book.querySelectorAll('img')].map(image => image.getAttribute('src') ?? ''))) {
    const picture = await pictureOf(address, draw);
    if (picture) pictures.set(address, picture);
  }
  return pictures;
}

/** The picture of a data address, upright and in a format that every reader of books knows. Others are drawn anew. */
export async function pictureOf(address: string, draw: Draw = drawAnew): Promise<Picture | null> {
  if (!/^data:image\//i.test(address)) return null;
  const bytes = addressBytes(address);
  const header = bytes && readPictureHeader(bytes);
  const known = bytes && header?.width && /^(png|jpeg|gif)$/.test(header.type) ? { ...(header as Picture), bytes } : null;
  if (known && !known.isTurned) return known;
  const drawn = await draw(address, known ? 'jpeg' : 'png');
  const size = drawn && readPictureHeader(drawn);
  return size ? { ...(size as Picture), bytes: drawn } : known;
}

type Draw = (address: string, type: 'png' | 'jpeg') => Promise<Uint8Array<ArrayBuffer> | null>;

async function drawAnew(address: string, type: 'png' | 'jpeg'): Promise<Uint8Array<ArrayBuffer> | null> {
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    const canvas = document.createElement('canvas');
    canvas.width = image.naturalWidth || 800;
    canvas.height = image.naturalHeight || 600;
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
    const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, `image/${type}`, 0.95));
    return blob && new Uint8Array(await blob.arrayBuffer());
  } catch {
    return null;
  }
}
