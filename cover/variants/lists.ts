import { activeWorkId } from '../../lib/store/key-value';
import { shutStore } from '../../lib/store/trouble';
import { WorkListStore } from '../../lib/store/work-list';

/** A list in IndexedDB whose failures are sentences for the author. A list that can't be read is never written. */
export function keptList<T>(key: (workId: string) => string, isItem: (value: unknown) => value is T) {
  const store = new WorkListStore({ key, isItem });
  const unreadable = (cause: unknown) => new Error(shutStore, { cause });
  return {
    async read(workId = activeWorkId()): Promise<T[]> {
      try {
        return await store.of(workId).read();
      } catch (cause) {
        throw unreadable(cause);
      }
    },
    async change(edit: (list: T[]) => T[], workId = activeWorkId()): Promise<T[]> {
      let wasRead = false;
      try {
        return await store.of(workId).change(list => {
          wasRead = true;
          return edit(list);
        });
      } catch (cause) {
        throw wasRead ? new Error('Speichern nicht möglich (Speicherplatz prüfen).', { cause }) : unreadable(cause);
      }
    },
  };
}
