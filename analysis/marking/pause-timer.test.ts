/*
 * Drives the pause timer with a test clock and counts how often its check runs. The desk reads a
 * state object that the tests change between two steps of the clock, so each firing sees the
 * answers of that moment.
 */
import { expect, test, vi } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import { PauseTimer, timings } from './pause-timer';

function setUp() {
  const clock = new TestClock();
  const state = { isSaving: false, isBusy: false, lastKey: 0 };
  const check = vi.fn();
  const desk = { isSaving: () => state.isSaving, isBusy: () => state.isBusy, lastKeystroke: () => state.lastKey };
  const timer = new PauseTimer(check, timings.repetition, desk, clock);
  const runsAfter = async (time: number) => {
    await clock.pass(time);
    return check.mock.calls.length;
  };
  return { state, timer, runsAfter };
}

// Each `arm` comes one millisecond before the run and starts the wait anew.
test.each([
  [false, 1900],
  [true, 10_800],
])('nothing is checked while the author types (long book: %s)', async (isLong, delay) => {
  const { timer, runsAfter } = setUp();
  for (let key = 0; key < 3; key++) {
    timer.arm(isLong);
    expect(await runsAfter(delay - 1)).toBe(0);
  }
  expect([await runsAfter(1), await runsAfter(60_000)]).toEqual([1, 1]);
});

// Counted from 0, a key at 901 leaves a pause of 999 at 1900, one short of the 1000 asked for.
test.each([{ isBusy: true }, { lastKey: 901 }])('a run that would disturb (%j) is left out for good', async obstacle => {
  const { state, timer, runsAfter } = setUp();
  Object.assign(state, obstacle);
  timer.arm(false);
  await runsAfter(1900);
  state.isBusy = false;
  expect(await runsAfter(60_000)).toBe(0);
});

// The second firing comes 2500 after the first and drops the run if the save still goes on.
test.each([
  [false, 1],
  [true, 0],
])('a long book waits for its save once (still saving then: %s)', async (isStillSaving, runs) => {
  const { state, timer, runsAfter } = setUp();
  state.isSaving = true;
  timer.arm(true);
  expect(await runsAfter(10_800 + 2499)).toBe(0);
  state.isSaving = isStillSaving;
  expect(await runsAfter(1)).toBe(runs);
  state.isSaving = false;
  expect(await runsAfter(60_000)).toBe(runs);
});
