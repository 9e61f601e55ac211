import { escapeXml } from '../../lib/text';

/** A stretch of text as it stands on a PDF page: `transform` holds its font size and place, y upwards. */
export interface PdfTextItem {
  str: string;
  transform: readonly number[];
  width?: number;
  height?: number;
  fontName?: string;
}

interface Piece {
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
  size: number;
  isBold: boolean;
}

export interface Line {
  text: string;
  /** The same with its emphasis. */
  rich: string;
  x: number;
  end: number;
  y: number;
  height: number;
  size: number;
  isBold: boolean;
}

/** Emphasis begins and ends at these signs until the text becomes markup. */
const on = '\ue000';
const off = '\ue001';
const plain = (rich: string) => rich.replace(/[\ue000\ue001]/g, '');
/** The text as markup. One emphasis goes on over the end of a line or of a stretch. */
export const markup = (rich: string) =>
  escapeXml(rich.replace(/\ue001(\s*)\ue000/g, '$1'))
    .replaceAll(on, '<i>')
    .replaceAll(off, '</i>');

const sizeOf = ({ transform, height }: PdfTextItem) => Math.hypot(transform[0] ?? 0, transform[1] ?? 0) || height || 12;

/** The size that most stretches of text have; the largest of several. Hidden letters and the marks of a printer are none. */
export function bodySizeOf(pages: readonly (readonly PdfTextItem[])[]): number {
  const counts = new Map<number, number>();
  for (const item of pages.flat()) {
    const size = Math.round(sizeOf(item));
    if (item.str.trim() && size > 5 && size < 90) counts.set(size, (counts.get(size) ?? 0) + 1);
  }
  return [...counts].sort(([a, countA], [b, countB]) => countB - countA || b - a)[0]?.[0] ?? 11;
}

function pieceOf(item: PdfTextItem): Piece {
  const { str, transform, width = 0, height, fontName = '' } = item;
  const text = /ital|obli/i.test(fontName) ? plain(str).replace(/\S(.*\S)?/s, `${on}$&${off}`) : plain(str);
  const size = sizeOf(item);
  const [x = 0, y = 0] = transform.slice(4);
  return { text, x, y, width, height: height || size, size, isBold: /bold|black|heavy|demi/i.test(fontName) };
}

/**
 * A chapter's initial stands on the last of the lines beside it, but its word begins the first. It comes to its word, and the other
 * lines begin at the text's edge like all others.
 */
function placeInitials(pieces: Piece[], bodySize: number): Piece[] {
  for (const initial of pieces) {
    if (initial.size < 1.8 * bodySize || !/^\s*["„“«»‚‘']?\p{L}\s*$/u.test(plain(initial.text))) continue;
    const top = initial.y + 0.85 * initial.size - 0.6 * bodySize;
    const beside = pieces.filter(
      ({ text, size, x, y }) => text.trim() && size < 1.5 * bodySize && x > initial.x && y > initial.y - 0.3 * bodySize && y < top,
    );
    const starts = beside.filter(piece => !beside.some(other => Math.abs(other.y - piece.y) < 3 && other.x < piece.x));
    const first = starts.reduce<Piece | null>((highest, piece) => (highest && highest.y >= piece.y ? highest : piece), null);
    if (!first || first.x - initial.x > 2 * initial.size) continue;
    for (const piece of starts) {
      if (piece === first) continue;
      piece.width += piece.x - initial.x;
      piece.x = initial.x;
    }
    const { y, height, size } = first;
    Object.assign(initial, { text: initial.text.trim(), y, height, size, width: first.x - initial.x });
  }
  return pieces;
}

/** The lines of a page. Rows first, then from left to right: raised signs and uneven lines make any single order contradict itself. */
export function linesOf(items: readonly PdfTextItem[], bodySize: number): Line[] {
  const pieces = placeInitials(items.filter(item => item.str).map(pieceOf), bodySize);
  const rows: Piece[][] = [];
  for (const piece of pieces.sort((a, b) => b.y - a.y)) {
    const main = rows.at(-1)?.reduce((tallest, each) => (each.height > tallest.height ? each : tallest));
    const limit = Math.max(3, 0.55 * Math.max(piece.height, main?.height ?? 0)) || 4;
    if (main && main.y - piece.y <= limit) rows.at(-1)!.push(piece);
    else rows.push([piece]);
  }
  return rows.flatMap(row => {
    row.sort((a, b) => a.x - b.x);
    const words = row.filter(piece => piece.text.trim());
    if (!words.length) return [];
    // An initial or a raised sign says nothing about its line.
    const main = words.reduce((longest, piece) => (piece.text.length > longest.text.length ? piece : longest));
    const rich = textOf(row);
    return {
      text: plain(rich),
      rich,
      x: words[0]!.x,
      end: Math.max(...words.map(piece => piece.x + piece.width)),
      y: main.y,
      height: main.height,
      size: main.size,
      isBold: words.some(piece => piece.isBold),
    };
  });
}

function textOf(row: readonly Piece[]): string {
  let text = '';
  let end = 0;
  for (const piece of row) {
    const isApart = piece.x - end > Math.max(3.2, 0.28 * piece.size);
    text += text && isApart && !/\s$/.test(text) && !/^\s/.test(piece.text) ? ` ${piece.text}` : piece.text;
    end = piece.x + piece.width;
  }
  return (
    text
      .trim()
      // LibreOffice may print the number of a note close to its first word.
      .replace(/^(\d+)(?=\p{Lu}\p{Ll})/u, '$1 ')
      // Some files have umlauts from another font, at some distance: "f ü r".
      .replace(/(\p{L})\s+([äöüß])\s+(?=\p{Ll})/gu, '$1$2')
  );
}
