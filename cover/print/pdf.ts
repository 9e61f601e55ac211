import type { CoverMetrics, Size } from '../drawing/geometry';

const points = (millimetres: number) => ((millimetres * 72) / 25.4).toFixed(3);

/** A PDF of one page as large as the sheet with its bleed, covered by one JPEG of `pixels`. */
export function makeRasterPdf(jpeg: Blob, pixels: Size, { totalW, totalH }: Pick<CoverMetrics, 'totalW' | 'totalH'>): Blob {
  const [width, height] = [points(totalW), points(totalH)];
  const content = `q\n${width} 0 0 ${height} 0 0 cm\n/Im0 Do\nQ\n`;
  const image = `/Type /XObject /Subtype /Image /Width ${pixels.width} /Height ${pixels.height} /ColorSpace /DeviceRGB /BitsPerComponent 8`;
  const objects: BlobPart[][] = [
    ['<< /Type /Catalog /Pages 2 0 R >>'],
    ['<< /Type /Pages /Kids [3 0 R] /Count 1 >>'],
    [`<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Resources << /XObject << /Im0 4 0 R >> >> /Contents 5 0 R >>`],
    [`<< ${image} /Filter /DCTDecode /Length ${jpeg.size} >>\nstream\n`, jpeg, '\nendstream'],
    [`<< /Length ${content.length} >>\nstream\n${content}endstream`],
  ];
  // The second line tells programs that the file is no plain text.
  let file = new Blob(['%PDF-1.4\n%âãÏÓ\n']);
  let table = 'xref\n0 6\n0000000000 65535 f \n';
  for (const [index, parts] of objects.entries()) {
    table += `${String(file.size).padStart(10, '0')} 00000 n \n`;
    file = new Blob([file, `${index + 1} 0 obj\n`, ...parts, '\nendobj\n']);
  }
  return new Blob([file, table, `trailer\n<< /Size 6 /Root 1 0 R >>\nstartxref\n${file.size}\n%%EOF`], { type: 'application/pdf' });
}
