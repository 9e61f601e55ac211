import { signFont, sizeAroundInitial } from '../../core/editor/published';
import { linkAddress, xml } from './xml';

/** What a stretch of text inherits from the elements around it. Nothing switches a property off again. */
export interface RunStyle {
  /** Whether the paragraph's style is italic. Emphasis in it is upright. */
  isQuoted?: boolean;
  /** By its style an initial is known again when the document comes back from an editor, who may have changed its looks. */
  isInitial?: boolean;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  vert?: 'superscript' | 'subscript';
  /** Six hexadecimal digits. */
  color?: string;
  /** The ground of the letters, in six hexadecimal digits. */
  marker?: string;
  /** Half points. */
  size?: number;
  /** That of the text around an initial, in half points. Where it lies on the initial, that is larger nevertheless. */
  sizeAround?: number;
  font?: string;
}

const byTag: Record<string, RunStyle> = {
  STRONG: { bold: true },
  EM: { italic: true },
  U: { underline: true },
  S: { strike: true },
  SUP: { vert: 'superscript' },
  SUB: { vert: 'subscript' },
};

/** The runs of an element: its text with everything that its inner elements say about it. */
export function runsOf(parent: Node, style: RunStyle): string {
  let text = '';
  for (const node of parent.childNodes) {
    if (node.nodeType === 3) text += textRun(node.nodeValue ?? '', style);
    else if (node.nodeName === 'BR') text += '<w:r><w:br/></w:r>';
    else if (node.nodeType === 1 && !/^(IMG|svg|SCRIPT|STYLE|BUTTON)$/i.test(node.nodeName)) {
      const runs = runsOf(node, inherit(node as HTMLElement, style));
      const address = linkAddress(node as Element);
      text += address ? `<w:hyperlink r:id="${xml(address)}">${runs}</w:hyperlink>` : runs;
    }
  }
  return text;
}

export function textRun(text: string, style: RunStyle): string {
  const pieces = text.split(/([\n\t])/).map(piece => {
    if (piece === '\n') return '<w:br/>';
    if (piece === '\t') return '<w:tab/>';
    const safe = xml(piece);
    return safe && `<w:t xml:space="preserve">${safe}</w:t>`;
  });
  const content = pieces.join('');
  return content && `<w:r>${runProperties(style)}${content}</w:r>`;
}

/** The order is that of the format's schema. */
export function runProperties({ isQuoted, isInitial, font, bold, italic, strike, color, marker, size, underline, vert }: RunStyle): string {
  const name = font && xml(font);
  const properties = [
    isInitial && '<w:rStyle w:val="TintenkateInitiale"/>',
    name && `<w:rFonts w:ascii="${name}" w:hAnsi="${name}"/>`,
    bold && '<w:b/>',
    italic && (isQuoted ? '<w:i w:val="0"/>' : '<w:i/>'),
    strike && '<w:strike/>',
    color && `<w:color w:val="${color}"/>`,
    size && `<w:sz w:val="${size}"/>`,
    underline && '<w:u w:val="single"/>',
    // Text from web pages brings the white of its page along.
    marker && marker !== 'FFFFFF' && `<w:shd w:val="clear" w:color="auto" w:fill="${marker}"/>`,
    vert && `<w:vertAlign w:val="${vert}"/>`,
  ]
    .filter(Boolean)
    .join('');
  return properties && `<w:rPr>${properties}</w:rPr>`;
}

function inherit(element: HTMLElement, around: RunStyle): RunStyle {
  const style = { ...around, ...byTag[element.tagName] };
  if (element.classList.contains('drop-cap')) Object.assign(style, initialStyle(element));
  if (element.tagName === 'A') {
    style.underline = true;
    style.color ??= '0563C1';
  }
  const { fontWeight, fontStyle, textDecoration, color, backgroundColor, fontSize, fontFamily } = element.style;
  if (fontWeight === 'bold' || Number(fontWeight) >= 600) style.bold = true;
  if (fontStyle === 'italic') style.italic = true;
  if (textDecoration.includes('underline')) style.underline = true;
  if (textDecoration.includes('line-through')) style.strike = true;
  style.color = hexColor(color) ?? style.color;
  style.marker = hexColor(backgroundColor) ?? style.marker;
  const size = halfPoints(fontSize);
  if (size) style.size = size === style.sizeAround ? enlarged(size) : size;
  if (fontFamily) style.font = fontName(fontFamily);
  return style;
}

/** That of a paragraph's end, in which a word processor draws the sign of an item. */
export function signStyle(text: Element): RunStyle {
  const { font, size } = signFont(text);
  return { font: fontName(font), size: halfPoints(size) };
}

const enlarged = (sizeAround: number) => Math.round((sizeAround * 68) / 24);

/** In a line that is centred or on the right an initial is a letter like the others. */
function initialStyle(initial: Element): RunStyle {
  const sizeAround = halfPoints(sizeAroundInitial(initial));
  const { textAlign } = initial.closest<HTMLElement>('[style*="text-align"]')?.style ?? {};
  if (/center|right|end/.test(textAlign ?? '')) return { isInitial: true, size: sizeAround };
  return { isInitial: true, bold: true, font: 'Georgia', size: enlarged(sizeAround ?? 24), sizeAround };
}

/** No other computer has the studio's own: there the text has that of the document. */
function fontName(family: string | null): string | undefined {
  const name = (family ?? '').split(',')[0]!.replace(/["']/g, '').trim();
  return name && name !== 'Tintenkate' ? name : undefined;
}

export function halfPoints(value: string | null): number | undefined {
  const [, number, unit] = /^([\d.]+)(pt|px)/i.exec(value ?? '') ?? [];
  if (!number) return undefined;
  const size = Math.round(Number(number) * (unit!.toLowerCase() === 'pt' ? 2 : 1.5));
  return Number.isFinite(size) ? Math.min(144, Math.max(12, size)) : undefined;
}

/** A colour as six digits. Word knows none that shows through: a hint of black would be black. */
function hexColor(value: string): string | undefined {
  const numbers = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(value)?.slice(1);
  return numbers
    ?.map(number => Number(number).toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase();
}
