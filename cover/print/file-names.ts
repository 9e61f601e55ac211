import { formatMetrics, mmText } from '../drawing/geometry';
import type { CoverProject } from '../published';

function safeFileName({ title }: CoverProject, ending: string): string {
  const stem = (title || 'buchcover').normalize('NFC').replace(/[^a-zäöüß0-9_-]+/gi, '-');
  return stem.replace(/^-+|-+$/g, '') + ending;
}

/** What the files of a cover are called: the picture by its trim size, the PDF by the whole sheet. */
export function fileNamesOf(cover: CoverProject) {
  const { w, h, dpi, totalW, totalH } = formatMetrics(cover);
  return {
    png: safeFileName(cover, `-${mmText(w)}x${mmText(h)}mm-${dpi}dpi.png`),
    pdf: safeFileName(cover, `-druck-${mmText(totalW)}x${mmText(totalH)}mm.pdf`),
    project: safeFileName(cover, '.tintenkate-cover.json'),
  };
}
