import { unicodeWordCount } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import type { ProjectBundle } from '../published';

/** What the program reads and writes at most. */
export const largestProject = 300 * 1024 * 1024;

/** The project as the text of its file, in pieces: a book with pictures and versions is too much for one go and for one text. */
export async function projectFile(bundle: ProjectBundle): Promise<Blob> {
  const parts: BlobPart[] = [];
  await write(bundle, '', parts, new Pace());
  return new Blob(parts, { type: 'application/json;charset=utf-8' });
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
  return unicodeWordCount(text);
}
