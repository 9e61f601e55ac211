import { expect, test } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import type { RecoveryCheckpoint } from '../published';
import { RecoveryJournal } from './journal';

/** An author who types, and stores that note when a copy reached them. */
function studio() {
  const clock = new TestClock(100000);
  const state = { active: 'a', chapterMode: false, free: true, saved: false, stores: [true, true], text: 'x', saves: 0 };
  const copies: RecoveryCheckpoint[] = [];
  const journal = new RecoveryJournal(
    {
      repairing: () => false,
      activeWork: () => state.active,
      chapterMode: () => state.chapterMode,
      mayCapture: () => state.free,
      isSaved: () => state.saved,
      async save() {
        state.saves = clock.now() - 100000;
        return true;
      },
      revision: () => 1,
      pages: () => [state.text],
      async write(copy) {
        if (state.stores[0]) copies.push(copy);
        return state.stores[0]!;
      },
      writeSmall: () => state.stores[1]!,
    },
    clock,
  );
  const times = () => copies.map(copy => copy.capturedAt - 100000);
  const type = async (duration: number, long = false) => {
    for (let time = 0; time < duration; time += 500) {
      journal.typed(long);
      await clock.pass(500);
    }
  };
  return { clock, state, copies, journal, times, type };
}

test('without a pause there is a copy every ten seconds, and one soon after the last key', async () => {
  const { clock, times, type } = studio();
  await type(25000);
  await clock.pass(10000);
  expect(times()).toEqual([10000, 20000, 26100]);
  await type(500, true);
  await clock.pass(10000);
  expect(times().at(-1)! - 35000).toBe(4000);
});

test('in chapter mode the book itself is saved at the latest ten seconds after the first key', async () => {
  const { state, times, type } = studio();
  state.chapterMode = true;
  await type(15000);
  expect([state.saves, times()]).toEqual([10000, []]);
});

test('no copy is taken of a saved text, of another work, or of a sheet that holds none', async () => {
  const { clock, state, times, type, journal } = studio();
  state.saved = true;
  await type(500);
  await clock.pass(5000);
  state.saved = false;
  await type(500);
  state.active = 'b';
  await clock.pass(5000);
  state.free = false;
  expect(await journal.capture('b')).toBe(false);
  expect(times()).toEqual([]);
});

test('one store is enough; what fits into none is saved instead', async () => {
  const { clock, state, journal, type } = studio();
  state.stores = [false, true];
  expect(await journal.capture('a')).toBe(true);
  state.stores = [false, false];
  expect(await journal.capture('a')).toBe(false);
  expect(journal.figures.lastError).toMatch(/weder/);
  state.stores = [true, true];
  state.text = 'x'.repeat(4000001);
  await type(500);
  await clock.pass(3000);
  expect([state.saves > 0, journal.figures.lastError]).toEqual([true, 'Notfallkopie überschreitet die Obergrenze (4 Mio. HTML-Zeichen).']);
});
