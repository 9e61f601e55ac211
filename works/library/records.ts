import { dbDelete, keysStrict } from '../../lib/store/indexed-store';
import { removeKey } from '../../lib/store/key-value';
import type { WorkKey } from '../../lib/store/stored-keys';

/** The keys of the indexed store that a work may have under a line of `workKeys`. Rejects when the store can't be read. */
export async function indexedKeysOf({ key, family }: WorkKey, workId: string): Promise<string[]> {
  return [key(workId), ...(family ? await keysStrict(`${key(workId)}.`) : [])];
}

/** Removes what a work has under these lines of `workKeys`, from either store. A removal that fails is passed over. */
export async function removeRecords(workId: string, lines: readonly WorkKey[]) {
  for (const line of lines) {
    const key = line.key(workId);
    if (line.store !== 'indexed') removeKey(key);
    if (line.store === 'key-value') continue;
    for (const each of await indexedKeysOf(line, workId).catch(() => [key])) await dbDelete(each);
  }
}
