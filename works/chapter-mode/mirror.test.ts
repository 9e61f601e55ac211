import { expect, test } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import { LongText } from '../../lib/store/long-text';
import { ChapterMirror } from './mirror';

function studio() {
  const state = { mounted: 'a', length: 100, persists: true, afterPersist: () => {}, written: [] as [string, number][] };
  const clock = new TestClock();
  const mirror = new ChapterMirror(
    {
      isMounted: workId => state.mounted === workId,
      flush: () => {},
      async persist() {
        state.afterPersist();
        return state.persists;
      },
      length: () => state.length,
      wholeBook: () => new LongText([{ html: '<p>Buch</p>' }]),
      write: async workId => state.written.push([workId, clock.now()]),
    },
    clock,
  );
  return { state, clock, mirror };
}

test('the copy of the whole book follows half a minute after the last save', async () => {
  const { state, clock, mirror } = studio();
  for (let save = 0; save < 5; save++) {
    mirror.schedule('a');
    await clock.pass(10_000);
  }
  await clock.pass(60_000);
  expect(state.written).toEqual([['a', 70_000]]);
});

test.each([
  ['the book is long', { length: 180_001 }],
  ['the manuscript could not be stored', { persists: false }],
  ['another work is open by then', { mounted: 'b' }],
])('no copy is written when %s', async (_, change) => {
  const { state, clock, mirror } = studio();
  mirror.schedule('a');
  Object.assign(state, change);
  await clock.pass(60_000);
  expect(state.written).toEqual([]);
});

test('a work that is left while the manuscript is being stored gets no copy of the next one', async () => {
  const { state, clock, mirror } = studio();
  mirror.schedule('a');
  state.afterPersist = () => {
    state.mounted = 'b';
  };
  await clock.pass(60_000);
  expect(state.written).toEqual([]);
});
