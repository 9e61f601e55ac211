import { inBookQuotes } from '../../core/editor/published';
import { glyphOf } from '../design/ornaments';
import type { Cover } from '../design/record';
import { displayText } from '../design/texts';
import { barcodeSize, validISBN13 } from '../print/barcode';
import type { CoverAlign, CoverLayerName, CoverOrnament } from '../published';
import type { Box, Sheet } from './geometry';

// Stage and file both take their lines from here, which is why they break them at the same words.

/** What is needed of a drawing context to measure text. */
export type Measuring = Pick<CanvasRenderingContext2D, 'font'> & { measureText(text: string): { width: number } };

/** A text as it is set on a sheet, in the sheet's pixels. Its box is centred on the point of its layer or ornament. */
export interface Lettering {
  /** The lines that are drawn. One that is wider than the box is condensed. */
  lines: string[];
  /** With those that are left out; the box is as high as all of them. */
  lineCount: number;
  width: number;
  size: number;
  weight: number;
  family: string;
  align: CoverAlign;
}

export const lineHeight = 1.25;

export const fontOf = ({ weight, size, family }: Pick<Lettering, 'weight' | 'size' | 'family'>) => `${weight} ${size}px ${family}`;

/** The program's own signs stand in where a machine has no font for an ornament. */
export const ornamentFamily = 'Georgia, "Tintenkate Zeichen", serif';

/** The layers that wrap, and how many lines they may have. */
const mostLines: Partial<Record<CoverLayerName, number>> = { blurb: 28, title: 6, subtitle: 6, backTagline: 6 };

/** The program's own fonts, for a machine that lacks the chosen one: what else stands in there may be a third wider. */
export const standIns: Readonly<Record<string, string>> = { serif: '"Tintenkate"', 'sans-serif': '"Source Sans 3"' };

/** A list of fonts in a form that canvas and styles both take, whatever a file has put into it. */
function familyOf(list: string): string {
  const names = list.split(',').map(name => name.replace(/["'\\\u0000-\u001f]/g, '').trim());
  const isGeneric = (name: string) => /^(serif|sans-serif|monospace|cursive|fantasy)$/.test(name);
  return names.flatMap(name => (!name ? [] : isGeneric(name) ? [standIns[name] ?? [], name].flat() : `"${name}"`)).join(', ');
}

/** A text whose line breaks are kept: its paragraphs stay apart, with an empty line where one was typed. */
const wrapParagraphs = (context: Measuring, text: string, width: number) =>
  text
    .trim()
    .split(/\r?\n/)
    .map(line => line.trim())
    .filter((line, index, lines) => line || lines[index - 1])
    .flatMap(line => (line ? wrapText(context, line, width) : ['']));

/** Fills each line with as many words as fit. Typed line breaks count as blanks; a word that is too long has a line of its own. */
export function wrapText(context: Measuring, text: string, width: number): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length && context.measureText(longer).width <= width) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

/** Sets a text layer. Leaves its font on the context. */
export function setLayer(context: Measuring, cover: Cover, name: CoverLayerName, sheet: Sheet): Lettering {
  const layer = cover.elements[name];
  const zone = sheet.zones[layer.zone];
  const wanted = Math.max(5, Math.round(sheet.scale * (layer.size || 12)));
  const type = {
    size: layer.zone === 'spine' ? Math.max(6, Math.min(wanted, 0.75 * zone.width)) : wanted,
    weight: name === 'title' || name === 'spineTitle' ? 700 : 400,
    family: familyOf(layer.font) || familyOf(cover.font) || familyOf('Georgia, serif'),
  };
  const width = ((layer.width || 70) / 100) * (layer.rotate ? zone.height : zone.width);
  const text = inBookQuotes(displayText(cover, name));
  context.font = fontOf(type);
  const wrap = name === 'blurb' ? wrapParagraphs : wrapText;
  const lines = mostLines[name] ? wrap(context, text, width) : [text.replace(/\s/g, ' ')].filter(Boolean);
  return { ...type, lines: lines.slice(0, mostLines[name]), lineCount: lines.length, width, align: layer.align };
}

/** What printers want free of text along an edge, in millimetres. */
export const safeDistance = 5;

/**
 * The room that a layer's drawn lines take on their face, in millimetres from its upper left corner; null when it draws nothing. A
 * slanted text takes the room around it.
 */
export function boxOf(context: Measuring, cover: Cover, name: CoverLayerName, sheet: Sheet): Box | null {
  const layer = cover.elements[name];
  const zone = sheet.zones[layer.zone];
  const perMillimetre = zone.height / sheet.metrics.h;
  const middle = { x: ((layer.x / 100) * zone.width) / perMillimetre, y: (layer.y / 100) * sheet.metrics.h };
  const around = (width: number, height: number, x = middle.x) => ({ x: x - width / 2, y: middle.y - height / 2, width, height });
  if (name === 'isbn') return validISBN13(cover.isbn) ? around(barcodeSize.width, barcodeSize.height) : null;
  const { lines, lineCount, width, size, align } = setLayer(context, cover, name, sheet);
  if (!lines.some(Boolean)) return null;
  const longest = Math.min(width, Math.max(...lines.map(line => context.measureText(line).width))) / perMillimetre;
  const height = (((lineCount - 1) * lineHeight + 1) * size) / perMillimetre;
  const angle = ((layer.rotate ?? 0) * Math.PI) / 180;
  if (!angle) {
    const free = (width / perMillimetre - longest) / 2;
    return around(longest, height, middle.x + { left: -free, center: 0, right: free }[align]);
  }
  const [along, across] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  return around(longest * along + height * across, longest * across + height * along);
}

/** Measures text where no stage is at hand. Without a canvas, as in a test, letters are half as wide as high. */
export function ruler(): Measuring {
  const context = typeof OffscreenCanvas === 'function' && new OffscreenCanvas(1, 1).getContext('2d');
  if (context) return context;
  return {
    font: '',
    measureText(text) {
      return { width: text.length * 0.5 * Number(/([\d.]+)px/.exec(this.font)?.[1] ?? 12) };
    },
  };
}

/** Sets an ornament in a box as wide as itself. Leaves its font on the context. */
export function setOrnament(context: Measuring, ornament: CoverOrnament, sheet: Sheet): Lettering {
  const zone = sheet.zones[ornament.zone];
  const wanted = Math.max(8, Math.round(sheet.scale * (ornament.size || 28)));
  const size = ornament.zone === 'spine' ? Math.max(7, Math.min(wanted, 0.8 * zone.width)) : wanted;
  const type = { size, weight: 400, family: ornamentFamily };
  const glyph = glyphOf(ornament);
  context.font = fontOf(type);
  const width = Math.min(context.measureText(glyph).width, Math.max(12, 0.8 * zone.width));
  return { ...type, lines: [glyph], lineCount: 1, width, align: 'center' };
}
