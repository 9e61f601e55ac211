/*
 * These tests make chosen storage keys fail and check that the editor says so, keeps the typed
 * text and recovers once the store works again. Most faults come from breakStore, which is given
 * the reads or writes that shall fail and ends the fault when called with an empty object; the
 * start-up test patches IndexedDB itself, because its fault has to survive a reload. The last test
 * breaks nothing and instead lets saves, typing and a switch of works overlap. The works are
 * switched by calling the page's own functions, whose true or false is checked along with the
 * visible text.
 */
import type { Page } from '@playwright/test';
import { breakStore } from '../support/broken-store';
import { addWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const banner = (page: Page) => page.locator('#tk2-autosave-error');

/**
 * Heading and paragraph have no blank between them in the sheet's text, so an untouched copy reads
 * "NebelErster Satz von Nebel." in the checks below.
 */
const addMist = (page: Page) => addWork(page, { id: 'work_b', title: 'Nebel', pages: ['<h1>Nebel</h1><p>Erster Satz von Nebel.</p>'] });

test('a store that refuses to write is never called saved, and the text follows by itself once it is well', async ({ studio }) => {
  await breakStore(studio, { writes: ['tintenkate.manuscriptModel.'] });
  await typeAtEnd(studio, ' Noch nicht sicher.');
  expect(await studio.evaluate(() => window.saveLocal?.())).toBe(false);
  await expect(banner(studio)).toHaveText(
    '⚠️ Speichern fehlgeschlagen – die Tintenkate bitte nicht schließen. Manuskript konnte nicht vollständig gespeichert werden.',
  );
  // Nothing is typed or saved after this call, so the banner can only vanish if the page repeats
  // the save on its own. The restart then proves that the text reached the store.
  await breakStore(studio, {});
  await expect(banner(studio)).toBeHidden();
  await openStudio(studio);
  await expect(sheet(studio)).toContainText('Noch nicht sicher.');
});

test('a switch that fails half-way leaves the old work open, complete and writable', async ({ studio }) => {
  const alerts: string[] = [];
  // Once a dialog listener exists, Playwright leaves the answer to it, and a dialog without an
  // answer would block the page.
  studio.on('dialog', dialog => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  await addMist(studio);
  const before = await studio.evaluate(() => window.getActiveWorkId!());
  // Setting the value by script fires no input event. The number therefore reaches the store only
  // if the page reads the field itself, which the check after the loop relies on.
  await studio.locator('#goal').evaluate((goal: HTMLInputElement) => {
    goal.value = '12345';
  });
  await typeAtEnd(studio, ' Alter Text.');
  // Each fault stops the switch at another key: two while work_b is read, two while something is
  // written. Every round types one " Geht weiter.", hence the four repetitions expected at the
  // end.
  for (const fault of [
    { reads: ['tintenkate.manuscriptModel.work_b'] },
    { reads: ['work_data_work_b'] },
    { writes: ['tintenkate.manuscriptModel.work_b'] },
    { writes: ['tintenkate.currentPages'] },
  ]) {
    await breakStore(studio, fault);
    expect(await studio.evaluate(() => window.openWorkById!('work_b'))).toBe(false);
    await breakStore(studio, {});
    // Taking the message out of the list means that every round has to bring an alert of its own.
    // Until it arrives, pop gives undefined and the poll goes on.
    await expect.poll(() => alerts.pop()).toMatch(/^Werkwechsel abgebrochen: /);
    await typeAtEnd(studio, ' Geht weiter.');
    expect(await studio.evaluate(() => window.saveLocal?.())).toBe(true);
    await expect(banner(studio)).toBeHidden();
  }
  expect(await studio.evaluate(() => [window.getActiveWorkId!(), localStorage.getItem('tintenkate.goal')])).toEqual([before, '12345']);

  expect(await studio.evaluate(() => window.openWorkById!('work_b'))).toBe(true);
  await expect(sheet(studio)).toHaveText('NebelErster Satz von Nebel.');
  // Nebel was added without a goal, so 80000 shows that the 12345 of the old work did not move
  // over with the switch.
  await expect(studio.locator('#goal')).toHaveValue('80000');
  expect(await studio.evaluate(id => window.openWorkById!(id), before)).toBe(true);
  await expect(sheet(studio)).toContainText('Alter Text. Geht weiter. Geht weiter. Geht weiter. Geht weiter.');
  await expect(studio.locator('#goal')).toHaveValue('12345');
});

test('after a start at which the book can’t be read nothing is overwritten, and other works can be opened', async ({ studio }) => {
  studio.on('dialog', dialog => void dialog.accept());
  await addMist(studio);
  await studio.evaluate(() => window.openWorkById!('work_b'));
  await typeAtEnd(studio, ' Wichtig.');
  await studio.evaluate(() => window.saveLocal?.());
  // An init script runs in each new document before the page's own scripts, so the very first read
  // after the reload already fails. The flag sits on window and would be lost with another reload,
  // which is why the healing below is followed by none.
  await studio.addInitScript(() => {
    const { get } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.get = function (key) {
      if (key === 'tintenkate.manuscriptModel.work_b' && !(window as { isHealed?: boolean }).isHealed) throw new DOMException('kaputt');
      return get.call(this, key);
    };
  });
  await studio.reload();
  await expect(banner(studio)).toContainText('Manuskript konnte nicht sicher geladen werden.');
  // With no session and no model taken from the editor there is nothing that a save could put over
  // the unread manuscript, and saveLocal has to answer false.
  expect(await studio.evaluate(() => [window.TintenkateSession!.phase, window.ManuscriptCore!.syncFromEditor()])).toEqual(['none', null]);
  expect(await studio.evaluate(() => window.saveLocal?.())).toBe(false);
  const other = await studio.evaluate(() => window.loadAllWorks!().find(work => work.id !== 'work_b')!.id);
  expect(await studio.evaluate(id => window.openWorkById!(id), other)).toBe(true);
  await studio.evaluate(() => {
    (window as { isHealed?: boolean }).isHealed = true;
  });
  expect(await studio.evaluate(() => window.openWorkById!('work_b'))).toBe(true);
  await expect(sheet(studio)).toHaveText('NebelErster Satz von Nebel. Wichtig.');
});

test('what is typed during a save, or arrives without a key during a switch, is in its own book afterwards', async ({ studio }) => {
  await addMist(studio);
  const first = await studio.evaluate(() => window.getActiveWorkId!());
  await typeAtEnd(studio, ' Anfang');
  // A save every few milliseconds, none of them awaited.
  const saving = await studio.evaluate(() => window.setInterval(() => void window.saveLocal!(), 5));
  // The interval keeps starting saves between these keystrokes, so a save that put back an older
  // state would swallow letters.
  await studio.keyboard.type(' und weiter, ohne auf das Speichern zu warten');
  const isOpen = await studio.evaluate(saving => {
    clearInterval(saving);
    const { view } = window.EditorBridge!.getEditor()!;
    // Without a position insertText writes at the selection, which is behind the last typed word.
    // No key event goes with it.
    view.dispatch(view.state.tr.insertText('.'));
    // As dictation or a late answer might do it, while the first save of the switch is under way.
    const core = window.ManuscriptCore!;
    const { persistNow } = core;
    // The replacement removes itself on its first call, so only one save is caught. The microtask
    // runs as soon as the current synchronous code is done, when the real save has begun, and
    // reads view.state only then, as a transaction must start from the current state. Position 1
    // is the start of the first block, which gives "Herzlich Willkommen".
    core.persistNow = () => {
      core.persistNow = persistNow;
      queueMicrotask(() => view.dispatch(view.state.tr.insertText('Herzlich ', 1)));
      return core.persistNow();
    };
    return window.openWorkById!('work_b');
  }, saving);
  expect(isOpen).toBe(true);
  await expect(sheet(studio)).toHaveText('NebelErster Satz von Nebel.');
  expect(await studio.evaluate(id => window.openWorkById!(id), first)).toBe(true);
  await expect(sheet(studio)).toHaveText(/^Herzlich Willkommen.* Anfang und weiter, ohne auf das Speichern zu warten\.$/);
});
