import { isPlainValue, textProperties } from '../../../lib/plain-css';

/** One declaration, or as much of the rest as has no closing quote or bracket. */
const piece = /(?:"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|\([^)]*\)|[^;])+/g;

/** The declarations of a style attribute in their order, names in lower case, values as they stand. */
export function declarations(style: string): [name: string, value: string][] {
  const found: [string, string][] = [];
  for (const text of style.match(piece) ?? []) {
    const colon = text.indexOf(':');
    const value = text.slice(colon + 1).trim();
    if (colon > 0 && value) found.push([text.slice(0, colon).trim().toLowerCase(), value]);
  }
  return found;
}

/** The last value that an element's own style gives a property, as it stands there. */
export const writtenValue = (element: Element, property: string) =>
  declarations(element.getAttribute('style') ?? '').findLast(([name]) => name === property)?.[1];

/** The value of the last declaration that `read` accepts: a browser passes over values it does not know, too. */
export function styleValue<T>(style: string | null, name: string, read: (value: string) => T | undefined): T | undefined {
  if (!style) return undefined;
  let found: T | undefined;
  for (const [property, value] of declarations(style)) {
    if (property === name) found = read(value.replace(/\s*!\s*important$/i, '').toLowerCase()) ?? found;
  }
  return found;
}

const oneOf =
  <T extends string>(...words: T[]) =>
  (value: string): T | undefined =>
    words.find(word => word === value);

/** "start" is what a paragraph has anyway. */
export const readAlign = oneOf('left', 'right', 'center', 'justify', 'end');
export const readFloat = oneOf('left', 'right', 'none');
export const readPosition = oneOf('static', 'relative', 'absolute', 'fixed', 'sticky');

/** The six line heights a book knows. */
export const lineHeights: readonly string[] = ['1', '1.15', '1.25', '1.5', '1.75', '2'];

/** One of the six in its shortest form ("1.50" is "1.5"); any other valid value reads as the empty text. */
export function readLineHeight(value: string): string | undefined {
  if (/^\+?(\d+\.?\d*|\.\d+)$/.test(value)) return lineHeights.find(known => known === String(Number(value))) ?? '';
  return /^(normal|[\d.]+(%|[a-z]+))$/.test(value) ? '' : undefined;
}

/** A percentage as a number; any other width gives null. */
export function readPercent(value: string): number | null {
  return /^\+?(\d+\.?\d*|\.\d+)%$/.test(value) ? Number.parseFloat(value) : null;
}

/** Keeps the declarations that a stretch of text may carry: "color:red;font-size:14pt". */
export function inlineStyle(style: string | null): string {
  if (!style) return '';
  return declarations(style)
    .filter(([name, value]) => textProperties.includes(name) && isPlainValue(value))
    .map(([name, value]) => `${name}:${value}`)
    .join(';');
}
