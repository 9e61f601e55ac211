import { transact } from '../../lib/store/indexed-store';
import { textKeys } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { findWork } from '../library/library';
import { readStartContent } from '../opening/start-content';

/**
 * The work's own id where nothing has it yet: by that its universe knows it on another machine. Else a new one, as for every id that the
 * program has not given to a work of the author.
 */
export async function idForNew(id: string, now: number): Promise<string> {
  const isFree = /^work_\w{1,40}$/.test(id) && !findWork(id) && !(await isWelcomeId(id)) && !(await hasLeftTraces(id));
  return isFree ? id : `work_${now}`;
}

const isWelcomeId = (id: string) =>
  readStartContent().then(
    ({ work }) => work.id === id,
    () => true,
  );

/**
 * Whether any key of either store names the work, also one that only notes a deletion for the second copy. The journal's notes don't count:
 * a restore that was refused leaves them, and the next attempt writes over them.
 */
async function hasLeftTraces(id: string): Promise<boolean> {
  const keys = await transact('readonly', 'IndexedDB read aborted', store => store.getAllKeys());
  const ownKeys = keys.map(String).filter(key => !key.startsWith(`${studioKeys.journal.name}.`));
  return [...ownKeys, ...textKeys()].some(key => key.includes(id));
}
