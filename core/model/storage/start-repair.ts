import { askFor, markChanged, openExisting, storeName } from '../../../lib/store/indexed-store';
import { activeWorkId, readText, removeKey, storeText, writeText } from '../../../lib/store/key-value';
import { studioKeys, workKeys } from '../../../lib/store/stored-keys';
import { isPictureKey } from '../../../lib/store/stored-pictures';
import { counted, reasonOf } from '../../../lib/text';
import { nativeAlert, nativeConfirm } from '../../../lib/ui/native-box';
import { renderBlocks } from '../blocks/write-block';
import type { ManuscriptModel } from '../records';
import { detectCopies } from './detect-copies';
import { modelKey } from './persistence';

const doneKey = studioKeys.repairDone.name;

type Work = { id: unknown; title?: string; pages?: string[]; updatedAt?: number; wordCount?: number };

/**
 * Looks once for books that are stored several times in a row, before anything is loaded, and keeps one copy of those for
 * which the author agrees. Loading waits for `TintenkateRepairReady`, saving for the end of `TintenkateRepairBusy`.
 */
export function installStartRepair() {
  if (window.TintenkateRepairReady) return;
  window.TintenkateDuplicateDetector = detectCopies;
  window.TintenkateRepairRescan = () => removeKey(doneKey);
  const flag = readText(doneKey);
  window.TintenkateRepairBusy = !(flag.state === 'found' && flag.value === '1');
  window.TintenkateRepairReady = window.TintenkateRepairBusy ? scan() : Promise.resolve();
}

async function scan() {
  let database: IDBDatabase | null = null;
  try {
    database = await openExisting();
    if (database) await scanStore(database);
  } catch (error) {
    console.error('[Tintenkate Reparatur]', error);
    const text = reasonOf(error);
    await nativeAlert(`Die Reparatur wurde gestoppt: ${text}\nBitte die Originaldatei oder eine ältere Sicherung verwenden.`);
  } finally {
    database?.close();
    window.TintenkateRepairBusy = false;
  }
}

async function scanStore(database: IDBDatabase) {
  const prefix = modelKey('');
  const works = readWorks();
  let repaired = 0;
  let declined = 0;
  for (const key of await ask(database, store => store.getAllKeys())) {
    if (typeof key !== 'string' || !key.startsWith(prefix) || isPictureKey(key)) continue;
    const model = (await readWhole(database, key)) as ManuscriptModel | undefined;
    if (!Array.isArray(model?.blocks)) continue;
    const { length, factor } = await detectCopies(model.blocks);
    if (factor === 1) continue;
    const workId = key.slice(prefix.length);
    const title = works.find(work => String(work.id) === workId)?.title || workId;
    if (await nativeConfirm(proposal(title, factor, model.blocks.length, length))) {
      await repairOne(database, { workId, title, model, length, factor });
      repaired++;
    } else {
      declined++;
    }
  }
  if (!declined) writeText(doneKey, '1');
  if (repaired)
    await nativeAlert(
      `${counted(repaired, 'Werk', 'Werke')} repariert. Der vorherige Stand bleibt als Sicherung im Speicher, bis du ihn im Speicher-Doktor löschst.`,
    );
}

function proposal(title: string, factor: number, before: number, after: number): string {
  return [
    `Reparaturvorschlag für „${title}“:`,
    '',
    `Das gesamte Buch besteht aus ${factor} identischen Kopien.`,
    `Absätze/Blöcke vorher: ${before}`,
    `Nachher: ${after}`,
    '',
    'Eine Kopie behalten? Vor der Änderung wird eine vollständige Sicherung angelegt.',
    'Abbrechen lässt dieses Werk unverändert.',
  ].join('\n');
}

/** The library; text that is no list of works stops the repair. */
function readWorks(): Work[] {
  return JSON.parse(localStorage.getItem(studioKeys.works.name) ?? '[]') as Work[];
}

function ask<T>(database: IDBDatabase, question: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const request = question(database.transaction(storeName).objectStore(storeName));
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** A stored value with its pictures, because the repair writes it under other keys too. */
async function readWhole(database: IDBDatabase, key: string): Promise<unknown> {
  let whole!: () => unknown;
  await ask(database, store => {
    const asked = askFor(store, key);
    whole = asked.whole;
    return asked.last;
  });
  return whole() ?? undefined;
}

interface Finding {
  workId: string;
  title: string;
  model: ManuscriptModel;
  length: number;
  factor: number;
}

/** Backup and repair are one transaction: either both are stored or nothing has changed. */
async function repairOne(database: IDBDatabase, finding: Finding) {
  const { workId, title, model, length, factor } = finding;
  const isOpen = workId === activeWorkId();
  const now = Date.now();
  const dataKey = workKeys.firstText.key(workId);
  const workData = (await readWhole(database, dataKey)) as object | undefined;
  const mirror = isOpen ? { [studioKeys.currentPages.name]: await readWhole(database, studioKeys.currentPages.name) } : {};
  const localKeys = [studioKeys.works.name, workKeys.smallCopy.key(workId), ...(isOpen ? [studioKeys.legacyPages.name] : [])];
  const backup = {
    version: 1,
    title,
    workId,
    savedAt: now,
    factor,
    entries: { [modelKey(workId)]: model, [dataKey]: workData, ...mirror },
    local: Object.fromEntries(localKeys.map(key => [key, localStorage.getItem(key)])),
  };
  const blocks = model.blocks.slice(0, length);
  const revision = (typeof model.revision === 'number' ? model.revision : 0) + 1;
  const repaired = { ...model, blocks, revision, updatedAt: now, reason: 'duplicate-book-repair' };
  const pages = [renderBlocks(blocks)];

  await new Promise<void>((resolve, reject) => {
    const transaction = database.transaction(storeName, 'readwrite', { durability: 'strict' });
    const store = transaction.objectStore(storeName);
    const current = store.get(modelKey(workId)) as IDBRequest<ManuscriptModel | undefined>;
    current.onsuccess = () => {
      const isSame =
        current.result?.revision === model.revision &&
        current.result.updatedAt === model.updatedAt &&
        current.result.blocks?.length === model.blocks.length &&
        isOpen === (workId === activeWorkId());
      if (!isSame) return transaction.abort();
      const backupKey = `${studioKeys.repairBackup.name}.${now}.${workId}`;
      for (const key of [backupKey, modelKey(workId), ...(workData ? [dataKey] : [])]) markChanged(store, key);
      store.add(backup, backupKey);
      store.put(repaired, modelKey(workId));
      if (workData) store.put({ ...workData, pages }, dataKey);
      if (isOpen) store.put(pages, studioKeys.currentPages.name);
    };
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('Daten haben sich verändert oder die Sicherung ist fehlgeschlagen.'));
  });
  repairCopies(workId, pages, now, isOpen);
}

/** Brings the small copies in the key-value store in line. The book itself is repaired already. */
function repairCopies(workId: string, pages: string[], now: number, isOpen: boolean) {
  try {
    // Read anew: a work may have been added meanwhile.
    const works = readWorks().map(work => {
      if (String(work.id) !== workId) return work;
      const { wordCount, ...rest } = work;
      return { ...rest, pages, updatedAt: now };
    });
    storeText(studioKeys.works.name, JSON.stringify(works));
    storeText(workKeys.smallCopy.key(workId), JSON.stringify({ version: 1, savedAt: now, pages }));
    if (isOpen) storeText(studioKeys.legacyPages.name, JSON.stringify(pages));
  } catch (error) {
    const text = reasonOf(error);
    void nativeAlert(`Der Manuskriptspeicher wurde repariert. Einige alte Zwischenspeicher konnten nicht aktualisiert werden: ${text}`);
  }
}
