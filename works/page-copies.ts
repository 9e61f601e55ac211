import { parseInert } from '../lib/clean-html';
import { withPictures, withStandIns } from '../lib/stand-ins';
import { dbSet, keysStrict, readStrict } from '../lib/store/indexed-store';
import { removeKey, writeJson } from '../lib/store/key-value';
import { inGroups, joined, LongText } from '../lib/store/long-text';
import { studioKeys, workKeys } from '../lib/store/stored-keys';
import type { RecoveryMirror } from './published';

// The copies of the open book's pages that stand beside its manuscript.

/** Above this many characters a copy in the key-value store would freeze the window and fill the store. */
export const smallBook = 180000;

const pagesKey = studioKeys.currentPages.name;
export const legacyPagesKey = studioKeys.legacyPages.name;

/** The pages of a book that is only to be stored. */
export type Pages = readonly (string | LongText)[];

export const lengthOf = (pages: Pages) => pages.reduce((sum, page) => sum + page.length, 0);

/** The copy of the open book's pages, null when there is none. Rejects when it can't be read. */
export async function readOpenPages(): Promise<string[] | null> {
  return asPages(await readStrict(pagesKey));
}

/** True only after the store has confirmed it. */
export function writeOpenPages(pages: Pages): Promise<boolean> {
  return dbSet(pagesKey, pages);
}

/** Whether the store holds a manuscript of the work; its pages are copies then, and nothing is lost with them. */
export async function hasManuscript(workId: string): Promise<boolean> {
  const key = workKeys.manuscript.key(workId);
  return (await keysStrict(key)).includes(key);
}

/** A list of HTML texts with at least one entry, or null. One that was too long for a text becomes several. */
export function asPages(value: unknown): string[] | null {
  const isPage = (page: unknown) => typeof page === 'string' || page instanceof LongText;
  return Array.isArray(value) && value.length && value.every(isPage) ? value.flatMap(inTexts) : null;
}

function inTexts(page: string | LongText): string | string[] {
  if (typeof page === 'string') return page;
  const { html, pictures } = withStandIns(page);
  const elements = [...parseInert(html).children].map(({ outerHTML }) => ({ html: String(withPictures(outerHTML, pictures)) }));
  return inGroups(elements).map(joined);
}

export const smallCopyKey = workKeys.smallCopy.key;

/** Keeps a second copy of a small book, in one go. A larger one leaves the latest small copy in place. */
export function keepSmallCopy(workId: string, pages: Pages, savedAt = Date.now()) {
  if (lengthOf(pages) > smallBook) return;
  writeJson(smallCopyKey(workId), { version: 1, savedAt, pages: pages.map(String) } satisfies RecoveryMirror);
}

/** Stores the copy of the pages that older readers look for, or removes it when the book is too long for it. */
export function writeLegacyPages(pages: readonly string[]) {
  if (lengthOf(pages) > smallBook || !writeJson(legacyPagesKey, pages)) removeKey(legacyPagesKey);
}
