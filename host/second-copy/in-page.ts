import { runInWorker } from '../../lib/async/worker-job';
import { SecondCopy } from '../../lib/second-copy/second-copy';
import { storesLieIn } from '../../lib/store/trouble';
import { openCard } from '../../lib/ui/card';
import { el } from '../../lib/ui/dom';
import { failureNotice, type Notice, recoveryNotice } from './notices';

/** No key for so long is a pause in the typing. */
const pause = 600;

/** After so long the start is over, and what it had to copy is copied. */
const settlingTime = 60_000;

let copy: SecondCopy | null = null;
let lastKey = 0;

const wait = (time: number) => new Promise<void>(resolve => setTimeout(resolve, time));
const startWorker = () => new Worker(new URL('../../lib/second-copy/pack-worker.ts', import.meta.url), { type: 'module' });

async function whenQuiet(latest: number) {
  for (let left = 0; (left = Math.min(lastKey + pause, latest) - Date.now()) > 0; ) await wait(Math.min(left, pause));
}

// What is found at the start is found before there are dialogs.
let dialogsAreThere!: () => void;
const dialogs = new Promise<void>(resolve => (dialogsAreThere = resolve));
const waiting = new Set<string>();

/** One damage may show in several entries; the author hears of it once. */
async function tell([title, message, sign]: Notice) {
  if (waiting.has(title)) return;
  waiting.add(title);
  await dialogs;
  await window.customAlert?.(title, message, sign, 'SPEICHER');
  waiting.delete(title);
}

/**
 * Fills stores that were wiped from their second copy, and keeps that up to date from now on. To be awaited before anybody reads a
 * store; never rejects. Answers what the key journal has to know. Does nothing in an ordinary browser.
 */
export async function openSecondCopy(): Promise<number | undefined> {
  const keeper = window.tintenkateCopy;
  if (!keeper || copy) return undefined;
  void keeper.dataFolder().then(storesLieIn);
  copy = new SecondCopy({
    keeper,
    pack: job => runInWorker(startWorker, job),
    whenQuiet,
    recovered: recovery => tell(recoveryNotice(recovery)),
    failed: error => tell(failureNotice(error)),
  });
  window.addEventListener('keydown', () => (lastKey = Date.now()), { capture: true, passive: true });
  let closeCard = () => {};
  const slow = setTimeout(() => {
    const content = [el('p', { class: 'tk-message' }, 'Die Tintenkate gleicht ihren Speicher mit der zweiten Kopie ab …')];
    closeCard = openCard({ kicker: 'SPEICHER', title: 'Einen Augenblick', content, actions: [], insists: true });
  }, 2000);
  const copiedUpTo = await copy.open();
  clearTimeout(slow);
  closeCard();
  setTimeout(() => void copy?.inspect(), settlingTime);
  return copiedUpTo;
}

/** From now on the author is told what happens to the stores and their copy. */
export const installCopyNotices = () => dialogsAreThere();

/** Resolves when the copy is complete, has failed or has had the given time. What it lacks then, the next start completes. */
export async function completeSecondCopy(longest: number): Promise<void> {
  if (copy) await Promise.race([copy.flush(), wait(longest)]);
}
