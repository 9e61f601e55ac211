import { expect, test, vi } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import { SaveQueue, type SaveSurroundings } from './queue';
import { Stability } from './stability';

/** A sheet with one text, a store that can refuse, and a record of what reached it. */
function studio(changes: Partial<SaveSurroundings> = {}) {
  const clock = new TestClock(1000);
  const state = {
    document: { text: 'Eins' } as { text: string } | null,
    plain: '',
    model: { workId: 'a', revision: 1, text: '' },
    active: 'a',
    modelWorks: true,
    pagesWork: true,
    stored: [] as string[],
    pages: [] as string[],
    errors: [] as string[],
    isErrorShown: false,
    alerts: [] as string[],
  };
  /** Writes wait here until the test lets them go on. */
  let gate: Promise<void> = Promise.resolve();
  const surroundings: SaveSurroundings = {
    repairing: () => false,
    mayCapture: () => true,
    isForeign: () => false,
    activeWork: () => state.active,
    model: () => state.model,
    document: () => state.document,
    capture() {
      const text = state.document?.text ?? state.plain;
      return {
        pages: [text],
        intoModel() {
          if (state.model.text !== text) state.model = { ...state.model, text, revision: state.model.revision + 1 };
        },
      };
    },
    keepViewSettings() {},
    keepSmallCopy() {},
    async writeModel() {
      const { text } = state.model;
      await gate;
      if (state.modelWorks) state.stored.push(text);
      return state.modelWorks;
    },
    async writePages([page]) {
      if (state.pagesWork) state.pages.push(String(page));
      return state.pagesWork;
    },
    bringModelBack: async () => false,
    cancelAutosave() {},
    showError(message) {
      state.errors.push(message);
      state.isErrorShown = true;
    },
    clearError() {
      state.isErrorShown = false;
    },
    warn: message => state.alerts.push(message),
    ...changes,
  };
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const queue = new SaveQueue(surroundings, new Stability(clock), clock);
  const hold = () => {
    let open!: () => void;
    gate = new Promise(resolve => {
      open = resolve;
    });
    return open;
  };
  const type = (text: string) => {
    state.document = { text };
  };
  return { state, queue, clock, hold, type };
}

test('each request stores the text of its own moment, and the same text only once', async () => {
  const { state, queue, hold, type } = studio();
  const open = hold();
  const first = queue.save();
  const again = queue.save();
  type('Eins zwei');
  const second = queue.save();
  type('noch nicht gespeichert');
  expect(queue.outstanding).toBe(2);
  open();
  expect(await Promise.all([first, again, second])).toEqual([true, true, true]);
  expect([state.stored, state.pages]).toEqual([
    ['Eins', 'Eins zwei'],
    ['Eins', 'Eins zwei'],
  ]);
  expect([queue.isSaved(), queue.hasNewText()]).toEqual([false, true]);
  type('Eins zwei drei');
  await queue.save();
  expect([queue.isSaved(), queue.outstanding]).toEqual([true, 0]);
  await queue.save();
  expect(state.stored).toHaveLength(3);
  await queue.save({ fullMirror: true });
  state.model = { ...state.model, revision: 9 }; // changed by another room, without the sheet
  await queue.save();
  expect(state.stored).toHaveLength(5);
});

test('going back to the confirmed text while another text is being saved is a save of its own', async () => {
  const { state, queue, hold, type } = studio();
  const confirmed = state.document;
  await queue.save();
  const open = hold();
  type('anders');
  const other = queue.save();
  state.document = confirmed;
  const back = queue.save();
  open();
  await Promise.all([other, back]);
  expect(state.stored).toEqual(['Eins', 'anders', 'Eins']);
});

test.each([
  ['modelWorks', ['Eins']],
  ['pagesWork', ['Eins', 'Eins', 'Eins']],
] as const)('a store that refuses is never reported as saved, and the text follows once it is well again (%s)', async (store, stored) => {
  const { state, queue, clock, type } = studio();
  state[store] = false;
  expect(await queue.save()).toBe(false);
  expect([state.isErrorShown, queue.isSaved()]).toEqual([true, false]);
  expect(state.errors[0]).toBe('Manuskript konnte nicht vollständig gespeichert werden.');
  expect(await queue.save()).toBe(false);
  state[store] = true;
  await clock.pass(10000); // the author does nothing but wait
  expect([state.isErrorShown, queue.isSaved(), state.stored]).toEqual([false, true, stored]);
  type('weiter');
  expect(await queue.save()).toBe(true);
});

test('nothing is taken from a sheet that holds no text of the active work', async () => {
  const refusals: Partial<SaveSurroundings>[] = [{ repairing: () => true }, { mayCapture: () => false }];
  for (const refusal of refusals) {
    const { state, queue } = studio(refusal);
    expect(await queue.save()).toBe(false);
    expect([state.stored, state.pages, state.errors]).toEqual([[], [], []]);
  }
});

test('an author whose text can’t be saved because its work is no longer the open one is told so, also before the page ends', async () => {
  const { state, queue } = studio({ mayCapture: () => false, isForeign: () => true });
  expect(await queue.save()).toBe(false);
  expect([state.stored, state.isErrorShown, queue.isAtRisk()]).toEqual([[], true, true]);
});

test('text never goes into another work’s manuscript; it is saved as soon as its own is back', async () => {
  let isReadable = false;
  const { state, queue } = studio({
    bringModelBack: async workId => {
      if (isReadable) state.model = { workId, revision: 4, text: 'alt' };
      return isReadable;
    },
  });
  state.model = { workId: 'b', revision: 1, text: '' };
  expect(await queue.save()).toBe(false);
  expect([state.stored, state.errors.length]).toEqual([[], 1]);
  isReadable = true;
  expect(await queue.save()).toBe(true);
  expect([state.stored, state.isErrorShown]).toEqual([['Eins'], false]);
});

test('text that can’t be taken is announced once for each streak, and nothing is written', async () => {
  let isBroken = true;
  const { state, queue, type } = studio({
    capture: () => {
      if (isBroken) throw new Error('Abschnittsgrenze');
      return { pages: null, intoModel() {} };
    },
  });
  expect([await queue.save(), await queue.save()]).toEqual([false, false]);
  expect([state.alerts, state.stored]).toEqual([['Abschnittsgrenze'], []]);
  isBroken = false;
  expect(await queue.save()).toBe(true);
  isBroken = true;
  type('neu');
  await queue.save();
  expect(state.alerts).toHaveLength(2);
});

test('the page copy of a work that is no longer active is left alone', async () => {
  const { state, queue, hold } = studio();
  const open = hold();
  const saved = queue.save();
  state.active = 'b';
  open();
  expect(await saved).toBe(true);
  expect([state.stored, state.pages]).toEqual([['Eins'], []]);
});

test('a sheet without editor is saved at every request', async () => {
  const { state, queue } = studio();
  state.document = null;
  state.plain = 'Seite';
  await queue.save();
  state.plain = 'Seite 2';
  expect(queue.isSaved()).toBe(false);
  await queue.save();
  expect(state.stored).toEqual(['Seite', 'Seite 2']);
});
