import { dbDelete, keysStrict } from '../../lib/store/indexed-store';
import { removeKey } from '../../lib/store/key-value';
import type { WorkKey } from '../../lib/store/stored-keys';

/** Removes what a work has under these lines of `workKeys`, from either store. A removal that fails is passed over. */
export async function removeRecords(workId: string, lines: readonly WorkKey[]) {
  for (const { key, store, family } of lines) {
    if (store !== 'indexed') removeKey(key(workId));
    if (store === 'key-value') continue;
    const further = family ? await keysStrict(`${key(workId)}.`).catch(() => []) : [];
    for (const each of [key(workId), ...further]) await dbDelete(each);
  }
}
