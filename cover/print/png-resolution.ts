/** The checksum that a PNG has behind each of its parts. */
function checksum(bytes: Uint8Array): number {
  let sum = -1;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum >>> 0;
}

/** The same picture with its resolution, without which other programs take it for a screen's and print it four times as large. */
export async function withResolution(png: Blob, dpi: number): Promise<Blob> {
  const part = new DataView(new ArrayBuffer(21));
  part.setUint32(0, 9);
  for (const [index, sign] of [...'pHYs'].entries()) part.setUint8(4 + index, sign.charCodeAt(0));
  const dotsPerMetre = Math.round(dpi / 0.0254);
  part.setUint32(8, dotsPerMetre);
  part.setUint32(12, dotsPerMetre);
  part.setUint8(16, 1);
  part.setUint32(17, checksum(new Uint8Array(part.buffer, 4, 13)));
  // Behind the signature of 8 bytes and the first part, which is always 25 long.
  return new Blob([png.slice(0, 33), part.buffer, png.slice(33)], { type: png.type });
}
