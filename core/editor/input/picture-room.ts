import type { Fragment, Node } from 'prosemirror-model';
import { picturesLength } from '../../model/published';

/** With more characters of pictures, some 675 MB of photos, the browser may run out of memory when it opens or saves the book. */
const mostPictures = 900_000_000;

export function picturesIn(content: Fragment | Node): number {
  let length = 0;
  content.descendants(({ attrs }) => {
    length += attrs.src?.length ?? 0;
  });
  return length;
}

/** Why so many more characters of pictures can't be put into the book on the sheet, for the author; null when they can. */
export function whyNoRoom(sheet: Node, more: number, most = mostPictures): string | null {
  if (!more) return null;
  const mounted = window.TintenkateChapterMode?.mountedBlocks();
  const elsewhere = mounted ? picturesLength(window.ManuscriptCore?.getState()?.blocks ?? []) - picturesLength(mounted) : 0;
  if (elsewhere + picturesIn(sheet) + more <= most) return null;
  return 'Damit wären die Bilder deines Buches zusammen zu groß, um es noch sicher zu öffnen und zu speichern. Verkleinere zuerst das neue Bild oder andere große Fotos.';
}
