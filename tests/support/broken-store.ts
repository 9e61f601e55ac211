import type { Page } from '@playwright/test';

/** From now on the indexed store fails for keys that begin so; an empty list heals it. */
export const breakStore = (page: Page, { reads = [], writes = [] }: { reads?: string[]; writes?: string[] }) =>
  page.evaluate(
    faults => {
      const store = IDBObjectStore.prototype as IDBObjectStore & { healthy?: Pick<IDBObjectStore, 'get' | 'put'> };
      store.healthy ??= { get: store.get, put: store.put };
      const { get, put } = store.healthy;
      const fail = (keys: string[], key: unknown) => {
        if (keys.some(start => String(key).startsWith(start))) throw new DOMException('Der Datenträger antwortet nicht.', 'UnknownError');
      };
      store.get = function (key) {
        fail(faults.reads, key);
        return get.call(this, key);
      };
      store.put = function (value, key) {
        fail(faults.writes, key);
        return put.call(this, value, key);
      };
    },
    { reads, writes },
  );
