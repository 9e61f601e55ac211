/*
 * Plays an author's answers to the update boxes and compares everything that happens with an
 * expected list, in order. The updater and the close guard are the real ones and work together;
 * window, clock, saving and releases are replaced by stubs that write into one shared list. That
 * makes the order itself testable, above all that the text is saved before an update is installed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { makeCloseGuard } from '../close-guard';
import type { Notice } from '../runtime/window';
import type { Releases } from './releases';
import { makeUpdater } from './updater';

const release = { version: '2.0.0', file: '', size: 1, sha256: '' };
/**
 * Gives a function, so the rejected promise arises only when the updater calls it and is never
 * left unhandled.
 */
const refuse = (reason: string) => () => Promise.reject(new Error(reason));

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/** An author who presses these buttons, and the safe one in every other box. `deeds` is everything that happens, in order. */
function run(pressed: string[], { saves = true, env = {}, ...own }: Partial<Releases> & { saves?: boolean; env?: NodeJS.ProcessEnv } = {}) {
  const deeds: string[] = [];
  const boxes: Notice[] = [];
  const timers: [number, () => void][] = [];
  // Timers are only collected; a test runs them by hand. `push` returns the new length, which is
  // never 0 here, so the result is the empty cancel function.
  const clock = { after: (delay: number, action: () => void) => timers.push([delay, action]) && (() => {}) } as never;
  const did = <T>(deed: string, result?: T) => (deeds.push(deed) && result) as T;
  const window = {
    exists: true,
    // A box is agreed to only when the label of its risky button is among those pressed.
    warn: async (box: Notice & { risky: string }) => did(box.message, !!boxes.push(box) && pressed.includes(box.risky)),
    tell: async (box: Notice) => did<void>(`${box.message} ${box.detail}`),
    showProgress: (fraction: number | null) => did<void>(`progress ${fraction}`),
  };
  const closing = makeCloseGuard({
    save: async () => did('save', { ok: saves, error: null }),
    windowExists: () => window.exists,
    close: () => did('close'),
    mayLoseText: async message => did(message, pressed.includes('Ohne Speichern beenden')),
    clock,
  });
  const releases: Releases = {
    check: async () => release,
    download: async (_, progress) => progress(40),
    install: async () => did('install'),
    ...own,
  };
  const updater = makeUpdater({ releases, window: () => window, closing, clock, system: { platform: 'linux', env } });
  return { ...updater, deeds, boxes, timers, window, closing };
}

const offered = 'Die Tintenkate 2.0.0 ist verfügbar.';
/**
 * The stub reports 40 percent, which reaches the window as 0.4; null follows once the download is
 * over.
 */
const ready = [offered, 'progress 0.4', 'progress null', 'Die Tintenkate 2.0.0 wurde heruntergeladen.'];
const unsaved = [...ready, 'save', 'Update zurückgestellt: Speichern fehlgeschlagen.'];
const yes = ['Herunterladen', 'Jetzt neu starten'];

// Each row holds a name, the buttons pressed, what differs from the normal run, and the expected
// deeds.
test.each([
  ['„Später“ downloads nothing', [], {}, [offered]],
  ['„Später“ after the download installs nothing', ['Herunterladen'], {}, ready],
  ['the text is saved before the update is installed', yes, {}, [...ready, 'save', 'install', 'close']],
  ['a text that can’t be saved holds the update back', yes, { saves: false }, unsaved],
  ['only the author gives a text up', [...yes, 'Ohne Speichern beenden'], { saves: false }, [...unsaved, 'install', 'close']],
  ['a failed check shows nothing', yes, { check: refuse('offline') }, []],
  [
    'a failed download says why',
    yes,
    { download: refuse('Kein Platz.') },
    [offered, 'Das Update konnte nicht heruntergeladen werden. Kein Platz.', 'progress null'],
  ],
])('%s', async (_, pressed, world, expected) => {
  const { checkForAppUpdates, deeds } = run(pressed, world);
  await checkForAppUpdates();
  expect(deeds).toEqual(expected);
});

test('after a failed installation the window stays, and saves again before it closes', async () => {
  const { checkForAppUpdates, deeds, closing } = run(yes, { install: refuse('Gesperrt.') });
  await checkForAppUpdates();
  await closing.closeRequested();
  // The first save belongs to the update. As that failed, its permission to close no longer
  // counts, and the author's own close saves once more.
  expect(deeds).toEqual([...ready, 'save', 'Das Update konnte nicht installiert werden. Gesperrt.', 'save', 'close']);
});

// The first load fails and clears the way for the second, which finds nothing new. The third and
// fourth set their timers too, but return without asking.
test('a reload checks again only after a failed check', async () => {
  const check = vi.fn<Releases['check']>().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(null);
  const { pageLoaded, timers } = run([], { check });
  for (let load = 0; load < 4; load++) {
    pageLoaded();
    const [delay, action] = timers.pop()!;
    expect(delay).toBe(6000);
    await action();
  }
  expect(check).toHaveBeenCalledTimes(2);
});

test('a window that was closed during the download is asked nothing more', async () => {
  // The download succeeds, yet neither the progress nor the second box finds a window, and a
  // missing answer counts as a no.
  const { checkForAppUpdates, deeds, window } = run(yes, { download: async () => void (window.exists = false) });
  await checkForAppUpdates();
  expect(deeds).toEqual([offered]);
});

test('only an AppImage is called one', async () => {
  for (const [env, isNamed] of [
    [{}, false],
    [{ APPIMAGE: '/opt/tintenkate' }, true],
  ] as const) {
    const { checkForAppUpdates, boxes } = run(yes, { env });
    await checkForAppUpdates();
    // Both boxes, the offer and the restart, have to use the right wording.
    expect(boxes.map(({ detail }) => detail.includes('AppImage'))).toEqual([isNamed, isNamed]);
  }
});
