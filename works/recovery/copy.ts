import type { ManuscriptModel } from '../../core/model/published';
import { activeWorkId, removeKey } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { lengthOf, smallCopyKey } from '../page-copies';
import type { RecoveryCheckpoint } from '../published';

/** No copy is longer than this many characters of HTML. */
export const longestCopy = 4000000;
const mostPages = 10000;

export const copyKey = workKeys.checkpoint.key;
export const dismissedKey = workKeys.dismissedCheckpoint.key;

/** What the key-value store can spare, the least useful first: small copies, which only an open book reads, then recovery copies. */
const spare = [/^tintenkate\.recovery\.(?!v2\.|dismissed\.)/, /^tintenkate\.recovery\.v2\./];

/** Takes copies of closed books out of a full key-value store: their texts stand in the indexed store. False when there are none. */
export function dropCopiesOfClosedBooks(): boolean {
  const isOpen = (key: string) => [smallCopyKey, copyKey].some(keyOf => keyOf(activeWorkId()) === key);
  const before = localStorage.length;
  for (const kind of spare) {
    for (const key of Object.keys(localStorage)) if (kind.test(key) && !isOpen(key)) removeKey(key);
    if (localStorage.length < before) return true;
  }
  return false;
}

/** The copy that the author has declined: the same one is not offered again. */
export interface Dismissal {
  capturedAt: number;
  length: number;
}

export const dismissalOf = ({ capturedAt, pages }: RecoveryCheckpoint): Dismissal => ({ capturedAt, length: lengthOf(pages) });

function isRecoveryCopy(value: unknown, workId: string): value is RecoveryCheckpoint {
  const copy = value as Partial<RecoveryCheckpoint> | null | undefined;
  return (
    copy?.version === 2 &&
    copy.workId === workId &&
    Number.isSafeInteger(copy.capturedAt) &&
    copy.capturedAt! > 0 &&
    Array.isArray(copy.pages) &&
    copy.pages.length > 0 &&
    copy.pages.length <= mostPages &&
    copy.pages.every(page => typeof page === 'string') &&
    lengthOf(copy.pages) <= longestCopy
  );
}

/** Of the copies found for a work the one to ask the author about, or null. On equal times the first counts. */
export function copyToOffer(
  workId: string,
  copies: readonly unknown[],
  model: Pick<ManuscriptModel, 'workId' | 'reason' | 'revision' | 'updatedAt'> | null,
  dismissed: Partial<Dismissal> | null,
): RecoveryCheckpoint | null {
  if (model && model.workId !== workId) return null;
  // A manuscript that was only just built from old pages has a fresh time but an old text.
  const saved = model?.reason === 'migration-from-pages' ? null : model;
  let newest: RecoveryCheckpoint | null = null;
  for (const copy of copies) {
    // While the clock is ahead, a copy gets a later time than the saves that follow it.
    if (!isRecoveryCopy(copy, workId) || (saved && saved.revision > (copy.revision ?? Infinity))) continue;
    if (!newest || copy.capturedAt > newest.capturedAt) newest = copy;
  }
  if (!newest) return null;
  const savedAt = saved?.updatedAt || 0;
  const { capturedAt, length } = dismissalOf(newest);
  if (capturedAt <= savedAt) return null;
  return dismissed?.capturedAt === capturedAt && dismissed.length === length ? null : newest;
}
