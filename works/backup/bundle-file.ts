import { unicodeWordCount } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { parseFile } from '../../lib/json-file';
import { readWithStandIns, withPictures, withStandIns } from '../../lib/stand-ins';
import { inGroups, joined, LongText, longestJoined } from '../../lib/store/long-text';
import { germanNumber } from '../../lib/text';
import type { Pages } from '../page-copies';
import type { ProjectBundle } from '../published';
import { isProject } from './bundle-check';

/** What a project file holds beside a long text ends here; the host takes no larger one in one go. */
export const largestProject = 300 * 1024 * 1024;

/** The vault keeps as much, and earlier versions have written such files. */
export const largestInVault = 500 * 1024 * 1024;

/** The project as the text of its file, in pieces: a book with pictures and versions is too much for one go and for one text. */
export async function projectFile(bundle: ProjectBundle): Promise<Blob> {
  const parts: BlobPart[] = [];
  await write(bundle, '', parts, new Pace());
  return new Blob(parts, { type: 'application/json;charset=utf-8' });
}

/**
 * What a project file of any size holds; rejects when it is damaged. A text of the book that is too long for one comes as a `LongText`,
 * whose parts are its pictures and what stands between them.
 */
export async function readProjectFile(file: Blob, longest = longestJoined): Promise<unknown> {
  if (file.size <= longest) return parseFile(await file.text());
  const { text, pictures } = await readWithStandIns(file);
  const project = parseFile(text);
  const data = isProject(project) ? project.data : null;
  const pages: unknown = data?.pages;
  if (!data || !Array.isArray(pages)) return putIn(project, pictures);
  data.pages = [];
  putIn(project, pictures);
  data.pages = pages.map(page => (typeof page === 'string' ? withPictures(page, pictures, longest) : page));
  return project;
}

function putIn(value: unknown, pictures: readonly string[]): unknown {
  if (typeof value === 'string') return String(withPictures(value, pictures));
  if (typeof value !== 'object' || value === null) return value;
  for (const [name, member] of Object.entries(value)) Object.defineProperty(value, name, { value: putIn(member, pictures) });
  return value;
}

/** Measures what a project file still has room for, and notes what it has not. */
export class FileRoom {
  readonly missing: string[] = [];
  #left: number;

  /** The text is in the file however long it is, and something always fits beside it. */
  constructor(largest: number, pages: Pages) {
    // The file is indented, and its records come with names.
    this.#left = Math.max(largest * 0.98 - pages.reduce((sum, page) => sum + bytesOf(page), 0), largest / 10);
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
export const bytesOf = (value: unknown) => (value instanceof LongText ? value.length : encoder.encode(JSON.stringify(value)).length);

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

/** A long text becomes bytes at once: all of them together at the end would hold up the window. */
const inBytes = (text: string) => (text.length > 100_000 ? new Blob([text]) : text);

async function writeLongText(text: LongText, parts: BlobPart[], pace: Pace) {
  parts.push('"');
  for (const group of inGroups(text.parts, 100_000)) {
    parts.push(inBytes(JSON.stringify(joined(group)).slice(1, -1)));
    await pace.next();
  }
  parts.push('"');
}

/** Writes like `JSON.stringify(value, null, 2)`. */
async function write(value: unknown, indent: string, parts: BlobPart[], pace: Pace) {
  if (value instanceof LongText) return writeLongText(value, parts, pace);
  const isOpened = typeof value === 'object' && value !== null && indent.length < steps * 2 && Object.keys(value).length > 0;
  if (!isOpened) {
    parts.push(inBytes(JSON.stringify(value, null, 2).replaceAll('\n', `\n${indent}`)));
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
  const texts = Array.isArray(pages) ? pages.map(page => (page instanceof LongText ? withStandIns(page).html : page)) : [];
  const html = texts.filter(page => typeof page === 'string').join(' ');
  // The label of a page break is drawn into the sheet, and no word of the author's.
  const written = html.replace(/<span class="manual-page-break-label">[^<]*/g, '');
  const text = written.replace(/<(?:\/(?:p|h[1-6]|li|div|pre)|br\s*\/?)>/gi, ' ').replace(/<[^<>]*>/g, '');
  return unicodeWordCount(text.replaceAll('&#39;', "'").replace(/&(?:amp|lt|gt|quot);/g, ' '));
}
