/*
 * Runs `WorkSwitch` against a make-believe studio that logs steps in one list, so that the tests
 * can compare their order as well as the result. `state` plays the active work and the sheet, and
 * `changes` replaces single calls to make them fail.
 */
import { expect, test, vi } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import type { WorkRecord } from '../published';
import { type SwitchSurroundings, WorkSwitch } from './work-switch';

function studio(changes: Partial<SwitchSurroundings> = {}) {
  const clock = new TestClock();
  const steps: string[] = [];
  const state = { active: 'a', holdsText: true };
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The name is logged when the switch makes the call, not when the studio is built.
  const step =
    <T>(name: string, answer: T) =>
    async () => {
      steps.push(name);
      return answer;
    };
  const works = new WorkSwitch(
    {
      async lock() {
        steps.push('lock');
        return { holder: 'switch', release: () => steps.push('free') };
      },
      activeWork: () => state.active,
      findWork: id => (id === 'fort' ? undefined : ({ id, title: id } as WorkRecord)),
      sheetHoldsText: () => state.holdsText,
      save: step('save', true),
      syncEntry: () => steps.push('entry'),
      findLoss: async () => null,
      dropUnreadable: async () => false,
      alarm() {},
      firstPages: async () => ['Seite'],
      async rememberOpenBook() {
        // Noted before `activate` overwrites it, so that putting back restores 'a'.
        const before = state.active;
        return async () => {
          state.active = before;
          steps.push('back');
        };
      },
      writePages: step('pages', true),
      activate(work) {
        state.active = work.id;
        steps.push(`active ${work.id}`);
      },
      load: step('load', undefined),
      reload: step('reload', undefined),
      touchEntry: () => steps.push('touched'),
      warn: message => steps.push(message),
      opened: (id, onOpened) => (onOpened ? onOpened() : steps.push(`opened ${id}`)),
      ...changes,
    },
    clock,
  );
  return { clock, steps, state, works };
}

test('a switch saves, changes and loads under the lock; the next one waits', async () => {
  const { clock, steps, works } = studio();
  const first = works.open('b');
  const second = works.open('c', true, () => steps.push('Fundstelle'));
  expect([await first, await second]).toEqual([true, true]);
  // Each switch sets a timer of 180 ms, so 200 lets both run. The one for 'b' finds 'c' active and
  // stays silent, hence no 'opened b' below.
  await clock.pass(200);
  expect(steps).toEqual([
    ...['lock', 'save', 'entry', 'pages', 'active b', 'load', 'touched', 'free'],
    ...['lock', 'pages', 'active c', 'load', 'touched', 'free', 'Fundstelle'],
  ]);
});

const broken = () => Promise.reject(new Error('kaputt'));

// The third column holds the steps between 'lock' and the warning. A fault replaces the call that
// would log, so its own step is missing. Only the last case fails after `activate`, so only there
// does 'back' follow.
test.each<[string, Partial<SwitchSurroundings>, string[]]>([
  ['the text can’t be saved', { save: async () => false }, []],
  ['the stores can’t be read', { firstPages: broken }, ['save', 'entry']],
  ['the pages can’t be stored', { writePages: async () => false }, ['save', 'entry']],
  ['the manuscript can’t be loaded', { load: broken }, ['save', 'entry', 'pages', 'active b', 'back']],
])('%s: the old work stays open, the author is told, and the next switch works', async (_, fault, done) => {
  const { steps, state, works } = studio(fault);
  expect(await works.open('b')).toBe(false);
  expect(state.active).toBe('a');
  // The warning comes before 'free' because the lock is released last, in a `finally`.
  expect(steps).toEqual(['lock', ...done, expect.stringMatching(/^Werkwechsel abgebrochen: /), 'free']);
  expect(works.status()).toMatchObject({ busy: false, attempts: 1, unsuccessful: 1, lastTarget: 'b' });
});

test('the active work keeps its stored copies, an empty sheet is not saved, a missing work changes nothing', async () => {
  const { steps, state, works } = studio();
  state.holdsText = false;
  expect(await works.open('a')).toBe(true);
  expect(await works.open('fort')).toBe(false);
  // Without text in the sheet, 'save' and 'entry' drop out, and 'reload' takes the place of
  // 'pages', 'active a' and 'load'. The unknown 'fort' just takes the lock and frees it.
  expect(steps).toEqual(['lock', 'reload', 'touched', 'free', 'lock', 'free']);
});
