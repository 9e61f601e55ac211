import { expect, test } from 'vitest';
import { SheetSession } from './session';

/** A session over a sheet that is just two answers. */
function studio(active = 'a') {
  const page = { live: false, plain: false, readOnly: false, active };
  const session = new SheetSession(
    {
      has: kind => page[kind],
      setReadOnly: on => {
        page.readOnly = on;
      },
    },
    () => page.active,
  );
  const mount = (workId: string, live = true) => {
    page.live = live;
    session.mounted(workId, live);
  };
  return { page, session, mount };
}

test('only a sheet that holds the active work’s text may be captured', () => {
  const { page, session, mount } = studio();
  page.plain = true; // the placeholder of the page start
  expect(session.mayCapture()).toBe(false);
  session.rebuilt();
  expect(session.phase).toBe('none');

  const failed = session.beginLoad();
  expect([session.mayCapture(), page.readOnly]).toEqual([false, true]);
  failed();
  expect([session.phase, page.readOnly]).toEqual(['none', false]);

  mount('a');
  expect(session.mayCapture()).toBe(true);
  page.active = 'b';
  expect(session.mayCapture()).toBe(false);
  page.active = 'a';
  page.live = false; // somebody emptied the sheet and did not say so
  expect(session.mayCapture()).toBe(false);
  session.rebuilt();
  expect([session.phase, session.workId, session.mayCapture()]).toEqual(['plain', 'a', true]);

  page.plain = false;
  mount('a', false);
  expect([session.phase, session.workId, session.mayCapture()]).toEqual(['failed', null, false]);
});

test('a sheet is foreign when another work has become the active one and nobody is changing works', async () => {
  const { page, session, mount } = studio();
  page.active = 'b';
  expect(session.isForeign()).toBe(false);
  mount('a');
  expect(session.isForeign()).toBe(true);
  const lock = await session.acquire('switch');
  expect(session.isForeign()).toBe(false);
  lock.release();
  page.active = 'a';
  expect(session.isForeign()).toBe(false);
});

test('a load that fails before its mount leaves the old text capturable; one that mounted is not undone', () => {
  const { session, mount } = studio();
  mount('a');
  session.beginLoad()();
  expect(session.mayCapture()).toBe(true);
  const failed = session.beginLoad();
  mount('a', false);
  failed();
  expect(session.phase).toBe('failed');
});

test('the lock has one holder at a time, in order, and only after earlier saves have ended', async () => {
  const { page, session, mount } = studio();
  mount('a');
  const order: string[] = [];
  let saved!: () => void;
  const saving = new Promise<void>(resolve => {
    saved = resolve;
  });
  session.finishBeforeLock(() => saving);
  const first = session.acquire('switch').then(lock => {
    order.push('switch');
    return lock;
  });
  const second = session.acquire('import').then(lock => {
    order.push('import');
    return lock;
  });
  const free = session.whenFree().then(() => order.push('free'));
  await Promise.resolve();
  await Promise.resolve();
  expect([session.lockedBy, page.readOnly, session.mayCapture(), order]).toEqual(['switch', true, false, []]);
  saved();
  const lock = await first;
  expect([session.mayCapture(lock), session.mayCapture()]).toEqual([true, false]);
  lock.release();
  lock.release();
  const next = await second;
  lock.release();
  expect([session.lockedBy, session.mayCapture(lock), order]).toEqual(['import', false, ['switch', 'import']]);
  next.release();
  await free;
  expect([order.at(-1), session.lockedBy, page.readOnly]).toEqual(['free', null, false]);
});
