// An ISBN as an EAN-13 symbol (ISO/IEC 15420) in its nominal size.

/** The L code of each digit. R is its negative, G is R backwards. */
const lCodes = ['0001101', '0011001', '0010011', '0111101', '0100011', '0110001', '0101111', '0111011', '0110111', '0001011'];
/** The first digit has no bars but chooses the codes of the left half. That of an ISBN is always 9. */
const parityOfNine = 'LGGLGL';
const quietZone = 11;
const modules = quietZone + 95 + 7;
const moduleWidth = 0.33;
const ink = '#111';
const family = 'Arial, sans-serif';

/** In millimetres, quiet zones included. */
export const barcodeSize = { width: modules * moduleWidth, height: 27 };

/** An ISBN as typed, without its blanks and hyphens. */
export const digitForm = (isbn: unknown) => String(isbn ?? '').replace(/[\s-]/g, '');

/** The check digit for twelve digits. */
export function isbnCheck12(digits: string): string {
  const sum = [...digits].reduce((sum, digit, index) => sum + Number(digit) * (index % 2 ? 3 : 1), 0);
  return String((10 - (sum % 10)) % 10);
}

export function validISBN13(isbn: unknown): boolean {
  const digits = digitForm(isbn);
  return /^97[89]\d{10}$/.test(digits) && digits[12] === isbnCheck12(digits.slice(0, 12));
}

function codeOf(digit: string, set: string): string {
  const left = lCodes[Number(digit)]!;
  const right = [...left].map(bit => (bit === '1' ? '0' : '1'));
  return set === 'L' ? left : (set === 'G' ? right.reverse() : right).join('');
}

export function bitPattern(isbn: unknown): { digits: string; bits: string } | null {
  if (!validISBN13(isbn)) return null;
  const digits = digitForm(isbn);
  const left = [...digits.slice(1, 7)].map((digit, index) => codeOf(digit, parityOfNine[index]!));
  const right = [...digits.slice(7)].map(digit => codeOf(digit, 'R'));
  return { digits, bits: ['101', ...left, '01010', ...right, '101'].join('') };
}

/** Neighbouring modules make one bar: drawn one by one between pixels, they would show seams. */
function barsOf(bits: string) {
  return [...bits.matchAll(/1+/g)].map(({ index, 0: run }) => ({
    x: quietZone + index,
    width: run.length,
    isGuard: index < 3 || (index >= 45 && index < 50) || index >= 92,
  }));
}

export function barcodeSvg(isbn: unknown): string {
  const pattern = bitPattern(isbn);
  if (!pattern) return '';
  const { digits, bits } = pattern;
  const bars = barsOf(bits).map(({ x, width, isGuard }) => `<rect x="${x}" y="2" width="${width}" height="${isGuard ? 73 : 67}"/>`);
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" class="cover-valid-ean" viewBox="0 0 ${modules} 82" preserveAspectRatio="none" role="img" ` +
    `aria-label="EAN-13 Barcode ${digits}"><rect width="${modules}" height="82" fill="#fff"/>` +
    `<g fill="${ink}" font-family="${family}" font-size="9.5" text-anchor="middle">${bars.join('')}` +
    `<text x="5.5" y="79">${digits[0]}</text>` +
    `<text x="33" y="79" letter-spacing="1.1">${digits.slice(1, 7)}</text>` +
    `<text x="80" y="79" letter-spacing="1.1">${digits.slice(7)}</text></g></svg>`
  );
}

export function drawBarcodeCanvas(context: CanvasRenderingContext2D, isbn: unknown, centerX: number, centerY: number, dpi: number) {
  const pattern = bitPattern(isbn);
  if (!pattern) return;
  const px = (millimetres: number) => (millimetres * dpi) / 25.4;
  const unit = px(moduleWidth);
  context.save();
  context.translate(centerX - px(barcodeSize.width) / 2, centerY - px(barcodeSize.height) / 2);
  context.fillStyle = '#fff';
  context.fillRect(0, 0, px(barcodeSize.width), px(barcodeSize.height));
  Object.assign(context, { fillStyle: ink, font: `${px(2.9)}px ${family}`, textAlign: 'center', textBaseline: 'alphabetic' });
  for (const { x, width, isGuard } of barsOf(pattern.bits)) context.fillRect(x * unit, px(0.5), width * unit, px(isGuard ? 24 : 22.2));
  for (const [index, digit] of [...pattern.digits].entries()) {
    const cell = index < 7 ? 3 + (index - 1) * 7 : 50 + (index - 7) * 7;
    context.fillText(digit, (index ? quietZone + cell + 3.5 : 5.5) * unit, px(26));
  }
  context.restore();
}
