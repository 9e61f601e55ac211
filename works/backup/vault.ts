import { whenIdle } from '../../lib/async/pause';
import { dbDelete, dbSet, readStrict } from '../../lib/store/indexed-store';
import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { WorkListStore } from '../../lib/store/work-list';
import type { ProjectBundle, SessionLock } from '../published';
import { session } from '../session';
import { buildFullBackupBundle } from './bundle';
import { isProject } from './bundle-check';
import { largestInVault, missingText, projectFile, readProjectFile, wordsInPages } from './bundle-file';

/** A copy of a whole project. Its file stands beside the list, so that the list stays small; older entries hold their project. */
export interface VaultEntry {
  id: string;
  title: string;
  timeStr: string;
  words?: number;
  /** The revision of the manuscript in it. */
  revision?: number;
  /** It was made because another text took the place of this one, which the author had written, or only just restored as well. */
  replaced?: 'written' | 'restored';
  bundle?: ProjectBundle;
}

const mostEntries = 8;
/** That a text was replaced by mistake may show only after days of writing. So many of those stay beside the others. */
const mostReplaced = 4;
const interval = 15 * 60000;

/** Why the manuscript has its text, for as long as nothing in it has changed since a restore. */
export const restoredReason = 'backup-restore-v56';

const isEntry = (value: unknown): value is VaultEntry => typeof (value as VaultEntry | null)?.id === 'string';
const vault = new WorkListStore({ key: workKeys.vault.key, isItem: isEntry });
const fileKey = (workId: string, entry: VaultEntry) => `${workKeys.vault.key(workId)}.${entry.id}`;

/** Date and time as in 5.3.2026, 18:04:09. */
export const germanTime = (time: Date) =>
  `${time.toLocaleDateString('de-DE')}, ${time.toLocaleTimeString('de-DE', { hour: '2-digit', minute: '2-digit', second: '2-digit' })}`;

/** The copies of the active work, newest first. Rejects when the store can't be read. */
export const readVault = () => vault.of().read();

/** The project of a copy; rejects when it can't be read. */
export async function projectIn(entry: VaultEntry, workId = activeWorkId()): Promise<unknown> {
  if (entry.bundle) return entry.bundle;
  const file = await readStrict(fileKey(workId, entry));
  if (!(file instanceof Blob)) throw new Error('Diese Sicherung ist nicht mehr vorhanden.');
  return readProjectFile(file);
}

/** The text of a work's newest copy that can still be read, with its time; null when there is none. */
export async function latestInVault(workId: string): Promise<{ pages: unknown; at: number } | null> {
  for (const entry of await vault.of(workId).read()) {
    const project = await projectIn(entry, workId).catch(() => null);
    if (isProject(project)) return { pages: project.data.pages, at: Date.parse(project.exportedAt) };
  }
  return null;
}

/**
 * Puts a copy of the active work into its vault, and answers what had no place in it; rejects when that did not succeed. The ninth copy
 * pushes the oldest out, but not the latest of those that were replaced: a restore, which holds the lock, keeps what was there before it.
 */
export async function keepInVault(lock?: SessionLock): Promise<string> {
  const bundle = await buildFullBackupBundle(lock, largestInVault);
  const now = new Date();
  const state = window.ManuscriptCore?.getState();
  const { id: workId, title } = bundle.work;
  const entry: VaultEntry = {
    id: `vault_${now.getTime()}`,
    title,
    timeStr: germanTime(now),
    words: wordsInPages(bundle.data.pages),
    revision: state?.revision,
    ...(lock && { replaced: state?.reason === restoredReason ? 'restored' : 'written' }),
  };
  if (!(await dbSet(fileKey(workId, entry), await projectFile(bundle))))
    throw new Error('Der Speicher hat die Sicherung nicht angenommen.');
  let dropped: VaultEntry[] = [];
  try {
    await vault.of(workId).change(list => {
      const all = [entry, ...list];
      // Who tries one copy after the other must not lose her own text over it.
      const replaced = (['written', 'restored'] as const).flatMap(kind => all.filter(each => each.replaced === kind));
      const kept = replaced.slice(0, mostReplaced);
      dropped = all.filter(each => !kept.includes(each)).slice(mostEntries);
      return all.filter(each => !dropped.includes(each));
    });
  } catch (error) {
    await dbDelete(fileKey(workId, entry));
    throw error;
  }
  for (const old of dropped) await dbDelete(fileKey(workId, old));
  return missingText(bundle);
}

/** A copy every quarter of an hour, when there is something new in the text and nobody is changing works. */
async function keepRegularly() {
  if (!session.mayCapture() || !(await window.saveLocal?.())) return;
  const revision = window.ManuscriptCore?.getState()?.revision;
  const [latest] = await readVault();
  if (latest && latest.revision === revision) return;
  if (session.mayCapture()) await keepInVault();
}

export function watchVault() {
  const quietly = () => keepRegularly().catch(error => console.warn('[Tintenkate] Automatische Tresor-Sicherung nicht möglich:', error));
  setInterval(() => whenIdle(quietly, 60000), interval);
}
