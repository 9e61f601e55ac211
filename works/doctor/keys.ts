import { allWorkKeys, studioKeys, type WorkKey } from '../../lib/store/stored-keys';
import { storedWorks } from '../library/library';

/** What the table of stored keys knows of one of them. */
export interface KnownKey {
  /** In the author's words. */
  holds: string;
  /** Both absent for a key of the whole studio. */
  workId?: string;
  line?: WorkKey;
  /** It is the copy of something that could not be read, made before that was overwritten. */
  isSetAside: boolean;
}

const longestFirst = <Line extends { name: string }>(lines: readonly Line[]) => [...lines].sort((a, b) => b.name.length - a.name.length);
const studioLines = longestFirst(Object.values(studioKeys));
const workLines = longestFirst(allWorkKeys);

/** The ids that the studio gives. Anything else behind a known name may as well be a key of a newer version. */
const ownId = /^(work_[\w-]+|default)/;

/** Null for a key that the table does not know. `workIds` are those of the works that exist, whatever they look like. */
export function identifyKey(stored: string, workIds: readonly string[]): KnownKey | null {
  const key = stored.replace(/\.unlesbar\.\d+$/, '');
  const isSetAside = key !== stored;
  const studio = studioLines.find(({ name, family }) => key === name || (family && key.startsWith(`${name}.`)));
  if (studio) return { holds: studio.holds, isSetAside };
  const line = workLines.find(({ name }) => key.startsWith(name));
  if (!line) return null;
  const guessed = ownId.exec(key.slice(line.name.length))?.[0];
  const ids = [...workIds, ...(guessed ? [guessed] : [])];
  const workId = ids.find(id => key === line.key(id)) ?? ids.find(id => line.family && key.startsWith(`${line.key(id)}.`));
  return workId === undefined ? null : { holds: line.holds, workId, line, isSetAside };
}

/** What an entry holds, and of which work. */
export function nameOfKey(key: string): string {
  const works = storedWorks();
  const known = identifyKey(
    key,
    works.map(({ id }) => String(id)),
  );
  const title = known?.workId && works.find(({ id }) => String(id) === known.workId)?.title;
  return `${known?.holds ?? 'ein Eintrag'}${title ? ` von „${title}“` : ''}`;
}
