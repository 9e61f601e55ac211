import { unicodeWordCount } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { germanNumber } from '../../lib/text';
import type { ProjectBundle } from '../published';

/** What the program writes at most: the host takes no larger file. */
export const largestProject = 300 * 1024 * 1024;

/** What the page can hold as a single text. The vault keeps as much, and earlier versions have written such files. */
export const largestReadable = 500 * 1024 * 1024;

/**
 * The project as the text of its file, in pieces: a book with pictures and versions is too much for one go and for one text. Rejects
 * with a sentence for the author when it is larger than what can be read again.
 */
export async function projectFile(bundle: ProjectBundle, largest = largestProject): Promise<Blob> {
  const parts: BlobPart[] = [];
  await write(bundle, '', parts, new Pace());
  const file = new Blob(parts, { type: 'application/json;charset=utf-8' });
  if (file.size > largest) throw new Error(tooLargeText);
  return file;
}

/** For a text that even without its research and versions makes too large a file. */
export const tooLargeText =
  'Das Manuskript ist mit seinen Bildern zu groß für eine Datei, die sich wieder einspielen lässt. Verkleinere die größten Bilder.';

/** Measures what a project file still has room for, and notes what it has not. */
export class FileRoom {
  readonly missing: string[] = [];
  #left: number;

  constructor(largest = largestProject) {
    // The file is indented, and its records come with names.
    this.#left = largest * 0.98;
  }

  /** Whether a part of this many bytes still fits. */
  fits(bytes: number, name: string): boolean {
    const isIn = bytes <= this.#left;
    if (isIn) this.#left -= bytes;
    else this.missing.push(name);
    return isIn;
  }
}

const encoder = new TextEncoder();

/** How many bytes a value takes in a file. */
export const bytesOf = (value: unknown) => encoder.encode(JSON.stringify(value)).length;

const mostNamed = 6;

/** Tells the author what a file lacks because it would have been too large; empty when it is complete. */
export function missingText({ data: { missing } }: { data: { missing?: unknown } }): string {
  if (!Array.isArray(missing) || !missing.length) return '';
  const more = missing.length - mostNamed;
  const names = [...missing.slice(0, mostNamed), ...(more > 0 ? [`und ${germanNumber(more)} weitere`] : [])];
  const list = names.map(name => `– ${name}`).join('\n');
  const reason = 'Das Manuskript ist gesichert, aber nicht alles andere: Damit wäre die Sicherung zu groß, um sie wieder einzuspielen.';
  return `⚠️ ${reason} Es fehlen:\n${list}\n\nIn der Tintenkate ist das alles noch da. Bewahre davon selbst eine Kopie auf.`;
}

const steps = 3;

/** Writes like `JSON.stringify(value, null, 2)`. */
async function write(value: unknown, indent: string, parts: BlobPart[], pace: Pace) {
  const isOpened = typeof value === 'object' && value !== null && indent.length < steps * 2 && Object.keys(value).length > 0;
  if (!isOpened) {
    const text = JSON.stringify(value, null, 2).replaceAll('\n', `\n${indent}`);
    // A long text becomes bytes at once: all of them together at the end would hold up the window.
    parts.push(text.length > 100_000 ? new Blob([text]) : text);
    return pace.next();
  }
  const isList = Array.isArray(value);
  const inner = `${indent}  `;
  let before = isList ? '[' : '{';
  for (const [name, member] of Object.entries(value)) {
    if (member === undefined && !isList) continue;
    parts.push(before, `\n${inner}`, isList ? '' : `${JSON.stringify(name)}: `);
    await write(member ?? null, inner, parts, pace);
    before = ',';
  }
  parts.push(`\n${indent}`, isList ? ']' : '}');
}

/** A project's file name without its ending. */
export const projectName = (title: string) => title.replace(/[^a-zA-Z0-9äöüÄÖÜß_ -]/g, '_').trim();

/** The words of a project's `pages`, which are no printed pages: a whole novel is one. They are still unchecked, so nothing is parsed. */
export function wordsInPages(pages: unknown): number {
  const html = Array.isArray(pages) ? pages.filter(page => typeof page === 'string').join(' ') : '';
  const text = html.replace(/<(?:\/(?:p|h[1-6]|li|div|pre)|br\s*\/?)>/gi, ' ').replace(/<[^<>]*>/g, '');
  return unicodeWordCount(text.replaceAll('&#39;', "'").replace(/&(?:amp|lt|gt|quot);/g, ' '));
}
