import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { WorkListStore } from '../../lib/store/work-list';
import { isObject } from '../../lib/store/work-record';
import { randomTail } from '../plan';
import type { NewResearchItem, ResearchItem } from '../published';

/** The research of each work, the newest item first. */
export const research = new WorkListStore<ResearchItem>({
  key: workKeys.research.key,
  isItem: (value): value is ResearchItem => isObject(value),
  what: 'deine Recherche',
});

/** Changes a work's list and has the drawer drawn. False when the store failed; the author has been told then. */
export async function changeResearch(workId: string, change: (list: ResearchItem[]) => ResearchItem[]): Promise<boolean> {
  try {
    await research.of(workId).change(change);
  } catch (error) {
    console.error('[Tintenkate] Recherche nicht gespeichert:', error);
    return false;
  }
  await window.renderResearchPanel?.();
  return true;
}

/** Puts each item in turn at the front of a work's list, all in one write. */
export function addResearchItems(items: readonly NewResearchItem[], workId = activeWorkId()): Promise<boolean> {
  return changeResearch(workId, list => {
    const added = items.map(item => {
      const isFree = item.id && !list.some(({ id }) => id === item.id);
      return { ...item, id: isFree ? item.id! : `rec_${Date.now()}_${randomTail(5)}`, addedAt: Date.now() };
    });
    return [...added.reverse(), ...list];
  });
}
