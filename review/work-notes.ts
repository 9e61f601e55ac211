import { isObject, overDefaults, type WorkRecordHandle, WorkRecordStore } from '../lib/store/work-record';
import { nativeAlert } from '../lib/ui/native-box';

/** A list for each work in the key-value store. Whatever was stored, every record read has the members of `blank` and an id. */
export function noteStore<T extends { id: string }>(key: (workId: string) => string, blank: T) {
  return new WorkRecordStore<T[]>({
    key,
    isShape: Array.isArray,
    normalise: stored =>
      ((stored ?? []) as unknown[]).filter(isObject).map((each, index) => overDefaults({ ...blank, id: blank.id + index }, each)),
  });
}

/** Changes such a list; when the store refuses, the author is told that `what` was not saved. */
export function changeNotes<T>(list: WorkRecordHandle<T[]>, change: (notes: T[]) => T[], what: string, logLine: string): boolean {
  if (list.change(change)) return true;
  console.error(logLine, list.workId);
  void nativeAlert(
    `❌ ${what} konnte nicht gespeichert werden (Speicher voll?). Bitte sichere dein Projekt als Backup und lösche alte Versionen.`,
  );
  return false;
}
