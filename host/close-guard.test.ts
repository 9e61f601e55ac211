import { beforeEach, expect, test, vi } from 'vitest';
import { TestClock } from '../lib/async/test-clock';
import { makeCloseGuard } from './close-guard';
import { makeSaveHandshake } from './save-handshake';

let clock: TestClock;
let asked: string[];
let boxes: string[];
let closed: number;
let choice: boolean;
let sendFails: boolean;

beforeEach(() => {
  clock = new TestClock();
  asked = [];
  boxes = [];
  closed = 0;
  choice = false;
  sendFails = false;
});

function studio() {
  const handshake = makeSaveHandshake({
    clock,
    newId: () => `Anfrage ${asked.length + 1}`,
    send(_, id) {
      asked.push(id);
      if (sendFails) throw new Error('Schreibfenster ist nicht verfügbar');
    },
  });
  const guard = makeCloseGuard({
    clock,
    save: () => handshake.request(7),
    windowExists: () => !closed,
    close: () => closed++,
    async mayEnd(ends) {
      boxes.push(ends);
      return choice;
    },
    async mayLoseText(message, detail) {
      boxes.push(`${message} ${detail.split('\n')[0]}`);
      return choice;
    },
  });
  return { handshake, guard };
}

test('the window closes once the page has confirmed the save, and only by the answer to this very request', async () => {
  const { handshake, guard } = studio();
  const done = guard.closeRequested();
  guard.closeRequested(); // an impatient second click
  expect(asked).toEqual(['Anfrage 1']);
  expect(handshake.reply(7, 'Anfrage 2', { ok: true, error: null })).toBe(false);
  expect(handshake.reply(8, 'Anfrage 1', { ok: true, error: null })).toBe(false);
  expect(closed).toBe(0);
  expect(handshake.reply(7, 'Anfrage 1', { ok: true, error: null })).toBe(true);
  await done;
  expect([closed, boxes]).toEqual([1, []]);
});

test('what is still running is named before it ends with the window', async () => {
  const { handshake, guard } = studio();
  for (const isAgreed of [false, true]) {
    choice = isAgreed;
    const done = guard.closeRequested();
    handshake.reply(7, asked.at(-1)!, { ok: true, ends: 'das Hörbuch' });
    await done;
    expect([closed, boxes.at(-1)]).toEqual([Number(isAgreed), 'das Hörbuch']);
  }
});

test('who writes on keeps the window and is asked nothing', async () => {
  const { handshake, guard } = studio();
  const done = guard.closeRequested();
  handshake.reply(7, 'Anfrage 1', { ok: false, later: true });
  await done;
  expect([closed, boxes]).toEqual([0, []]);
});

test.each<[string, (studio_: ReturnType<typeof studio>) => unknown]>([
  ['Speichern fehlgeschlagen', ({ handshake }) => handshake.reply(7, 'Anfrage 1', { ok: 'true', error: null })],
  ['Platte voll', ({ handshake }) => handshake.reply(7, 'Anfrage 1', { ok: false, error: 'Platte voll' })],
  ['Zeitüberschreitung beim Speichern', () => clock.pass(30_000)],
  ['Schreibfenster ist nicht verfügbar', () => {}],
])('unsaved text stays open unless the author gives it up: %s', async (reason, answer) => {
  sendFails = reason.startsWith('Schreibfenster');
  const it = studio();
  let done = it.guard.closeRequested();
  await answer(it);
  await done;
  expect([closed, boxes]).toEqual([0, [`Die Tintenkate konnte nicht sicher speichern. ${reason}`]]);
  expect(it.handshake.reply(7, 'Anfrage 1', { ok: true, error: null })).toBe(false); // too late

  choice = true;
  done = it.guard.closeRequested();
  await clock.pass(30_000);
  await done;
  expect(closed).toBe(1);
});

test('a box that cannot be shown keeps the window open, and the next click asks again', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  let fails = true;
  const guard = makeCloseGuard({
    save: async () => ({ ok: !fails, error: 'x' }),
    windowExists: () => true,
    close: () => closed++,
    mayLoseText: () => Promise.reject(new Error('kein Dialogprogramm')),
  });
  await guard.closeRequested();
  expect(closed).toBe(0);
  fails = false;
  await guard.closeRequested();
  expect(closed).toBe(1);
  log.mockRestore();
});

test('a page that goes on hanging can be given up later, one that woke up is left in peace', async () => {
  let hangs = true;
  const guard = makeCloseGuard({
    clock,
    save: async () => ({ ok: false, error: 'Zeitüberschreitung' }),
    windowExists: () => !closed,
    pageHangs: () => hangs,
    close: () => closed++,
    mayLoseText: async message => boxes.push(message) === 3,
  });
  await guard.closeRequested();
  await clock.pass(60_000);
  expect(boxes.slice(1)).toEqual(['Die Tintenkate reagiert nicht mehr.', 'Die Tintenkate reagiert nicht mehr.']);
  expect(closed).toBe(1);

  closed = 0;
  boxes = [];
  await guard.updateFailed();
  await guard.closeRequested();
  hangs = false;
  await clock.pass(60_000);
  expect([boxes.length, closed]).toEqual([1, 0]);
});

test('an update that does not start takes its permission back, so that the next close saves again', async () => {
  const { handshake, guard } = studio();
  for (const takeBack of [() => clock.pass(10_000), () => guard.updateFailed()]) {
    const allowed = guard.phase15AuthorizeCloseForUpdate();
    expect(await guard.phase15AuthorizeCloseForUpdate()).toBe(false); // one question at a time
    handshake.reply(7, asked.at(-1), { ok: true });
    expect(await allowed).toBe(true);
    await takeBack();
    const before = asked.length;
    const closing = guard.closeRequested();
    expect(asked).toHaveLength(before + 1);
    handshake.reply(7, asked.at(-1), { ok: false, error: 'nein' });
    await closing;
    expect(closed).toBe(0);
  }
});
