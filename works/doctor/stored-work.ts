import { type ManuscriptBlock, type ManuscriptModel, soundBlocks, withLastChanges } from '../../core/model/published';
import { openExisting, readStrict } from '../../lib/store/indexed-store';
import { activeWorkId, readJson, readText, textKeys } from '../../lib/store/key-value';
import { studioKeys, workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { readLibrary } from '../library/library';
import type { WorkRecord } from '../published';
import { session } from '../session';
import { blockText } from './duplicates';

export interface WorkEntry {
  id: string;
  title: string;
  meta: WorkRecord | null;
}

export interface LoadedWorkBlocks {
  source: 'model' | 'pages' | 'none';
  model: ManuscriptModel | null;
  blocks: readonly ManuscriptBlock[] | null;
  /** Of a work without a manuscript: the text that it came with. */
  pages?: string[];
}

/**
 * Runs an operation if this machine has a store; looking must not create one. The doctor itself reads and writes through the store's
 * helpers, below which the second copy hears of every change.
 */
export async function withDb<T>(operation: (connection: IDBDatabase) => T | Promise<T>): Promise<T> {
  const connection = await openExisting('Bitte andere Tintenkate-Fenster schließen.');
  if (!connection) throw new Error('Keine Manuskript-Datenbank gefunden.');
  try {
    return await operation(connection);
  } finally {
    connection.close();
  }
}

export function entryOf(id: string): WorkEntry {
  const meta = readLibrary()?.findLast(work => String(work.id) === id) ?? null;
  return { id, title: String(meta?.title || id), meta };
}

/** A work's title in a library that was put aside. That is no JSON any more, but the entry may have come through. */
function formerTitle(id: string): string | undefined {
  const start = `{"id":${JSON.stringify(id)},`;
  for (const key of textKeys(studioKeys.works.name).sort().reverse()) {
    const read = readJson(key);
    const text = (read.state === 'failed' && read.text) || '';
    const title = /^[^{]*?"title":("(?:[^"\\\p{Cc}]|\\["\\/bfnrt])+")/u.exec(text.split(start)[1] ?? '')?.[1];
    if (title) return JSON.parse(title);
  }
}

/** A name for a work that the library does not know: the title that it had, else its first words. Never `untitled`: a book may bear that name. */
export function nicknameOf(id: string, first: Partial<WorkRecord> | null, blocks: LoadedWorkBlocks['blocks']): string {
  const firstLine = blocks?.map(blockText).find(text => text.trim());
  return String(formerTitle(id) || first?.title || firstLine?.trim().slice(0, 60) || 'Werk ohne Titel');
}

/** The record that a work came with. Rejects when the store can't be read. */
export async function readFirstText(id: string): Promise<Partial<WorkRecord> | null> {
  const record = await readStrict(workKeys.firstText.key(id));
  return isObject(record) ? record : null;
}

/** A stored work's text, as its next opening would find it; none when it is damaged. Rejects when the store can't be read. */
export async function loadBlocks(id: string): Promise<LoadedWorkBlocks> {
  const stored = (await readStrict(workKeys.manuscript.key(id))) as ManuscriptModel | null;
  if (Array.isArray(stored?.blocks) && stored.blocks.length) {
    const model = withLastChanges({ ...stored, workId: id });
    if (!soundBlocks(model.blocks).damaged) return { source: 'model', model, blocks: model.blocks };
    return { source: 'none', model: null, blocks: null };
  }
  // Its first text must not pass for a manuscript that is lost: only opening the work finds the newer copies of that.
  if (readText(workKeys.hasManuscript.key(id)).state === 'found') return { source: 'none', model: null, blocks: null };
  // A work that was never opened may have its text in the library alone.
  const pages = [(await readFirstText(id))?.pages, entryOf(id).meta?.pages].find(list => Array.isArray(list) && list.length);
  const blocks = pages && window.ManuscriptCore ? await window.ManuscriptCore.modelFromPagesAsync(pages) : null;
  return { source: blocks ? 'pages' : 'none', model: null, blocks, pages };
}

/** The same for a file of any work: the open one comes from the sheet, which may hold more than a full store has taken. */
export async function loadLatest(id: string): Promise<LoadedWorkBlocks> {
  const model = id === activeWorkId() && session.mayCapture() ? window.ManuscriptCore?.syncFromEditor() : null;
  return model?.workId === id ? { source: 'model', model, blocks: model.blocks } : loadBlocks(id);
}
