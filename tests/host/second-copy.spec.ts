import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { launchOptions } from '../../scripts/chromium.mjs';
import { Desktop, until } from '../support/desktop';
import { openWork, typeAtEnd } from '../support/library';
import { expect, test } from '../support/studio';

let desktop: Desktop;
test.beforeEach(async () => {
  test.slow();
  desktop = await Desktop.open();
});
test.afterEach(() => desktop.close());

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const profile = (...names: string[]) => path.join(desktop.data, 'browser', ...names);

async function start() {
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live' && !window.TintenkateSession.lockedBy);
  const close = async () => {
    expect(await desktop.closeProgram(program)).toBe(0);
  };
  return { program, page, close };
}

/** A book with a large picture, planning and a file in its research. */
async function writeBook(page: Page) {
  await openWork(page, 'work_siel', `<h1>Siel</h1><p><img src="data:image/png;base64,${'A'.repeat(200_000)}"></p><p>Der Nebel kam.</p>`);
  await page.evaluate(async () => {
    localStorage.setItem('tintenkate.timeline.work_siel', '[{"id":"t","title":"Flut"}]');
    const blob = new Blob(['Akte '.repeat(50_000)], { type: 'text/plain' });
    await window.dbSet!('tintenkate.research.work_siel', [{ id: 'r', type: 'file', title: 'Akte', name: 'a.txt', addedAt: 1, blob }]);
  });
}

async function expectAllBack(page: Page, text: string, notice: RegExp) {
  await expect(page.locator('#uAlertMessage')).toHaveText(notice);
  await page.locator('#uAlertOkBtn').click();
  await expect(sheet(page)).toContainText(text);
  const stored = await page.evaluate(async () => {
    const [{ blob }] = (await window.dbGet!('tintenkate.research.work_siel')) as [{ blob: Blob }];
    const model = JSON.stringify(await window.dbGet!('tintenkate.manuscriptModel.work_siel'));
    return { model, file: (await blob.text()).length, plan: localStorage.getItem('tintenkate.timeline.work_siel') };
  });
  expect(stored).toEqual({ model: expect.stringContaining(text), file: 250_000, plan: expect.stringContaining('Flut') });
  expect(stored.model.length).toBeGreaterThan(200_000);
}

/** Takes an entry out of the closed profile. What else was written last looks as if its page had ended before the journal had it. */
async function loseEntry(key: string) {
  const context = await chromium.launchPersistentContext(profile(), launchOptions());
  await context.route('**/*', route => route.fulfill({ contentType: 'text/html', body: '' }));
  const page = await context.newPage();
  await page.goto('http://localhost/');
  await page.evaluate(key => {
    localStorage.removeItem(key);
    localStorage.setItem('tintenkate.journalStamp', String(Date.now()));
  }, key);
  await context.close();
}

function emptyIndexedStore() {
  const inside = readdirSync(profile('Default/IndexedDB'), { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());
  for (const { parentPath, name } of inside) writeFileSync(path.join(parentPath, name), '');
}

test('a profile that was damaged or deleted while the studio was closed costs no word', async () => {
  let studio = await start();
  await writeBook(studio.page);
  const older = /mit dem Stand vom \d+\. .* Uhr aus ihrer zweiten Kopie zurückgeholt\.$/;
  const damages: [damage: () => unknown, notice: RegExp][] = [
    [() => loseEntry('tintenkate.timeline.work_siel'), /bis zum letzten gespeicherten Wort/],
    [emptyIndexedStore, older],
    [() => rmSync(profile(), { recursive: true }), older],
  ];
  // Until then the closed profile may lack more than that one entry.
  await until(() => desktop.run('grep', '-rlF', 'Flut', profile('Default/Local Storage/leveldb')));
  for (const [index, [damage, notice]] of damages.entries()) {
    await typeAtEnd(studio.page, ` Letzter Satz ${index}.`);
    await studio.close();
    await damage();
    studio = await start();
    await expectAllBack(studio.page, `Letzter Satz ${index}.`, notice);
  }
  await studio.close();
});

test('stores emptied under the author’s hands are filled again, and a killed program leaves a copy that serves', async () => {
  let studio = await start();
  await writeBook(studio.page);
  const pieces = path.join(desktop.data, 'zweite-kopie/teile');
  const isCopied = (text: string) =>
    studio.page.evaluate(async text => {
      const catalogue = await window.tintenkateCopy!.open();
      const piece = catalogue?.entries['value:tintenkate.manuscriptModel.work_siel']?.parts.value?.[0];
      return !!piece && new TextDecoder().decode((await window.tintenkateCopy!.getPiece(piece))!).includes(text);
    }, text);
  await expect.poll(() => isCopied('Der Nebel kam.')).toBe(true);
  expect(readdirSync(pieces).some(name => readFileSync(path.join(pieces, name), 'utf8').includes('Der Nebel kam.'))).toBe(true);

  await typeAtEnd(studio.page, ' Davor.');
  expect(await studio.page.evaluate(() => window.saveLocal!())).toBe(true);
  const session = await studio.page.context().newCDPSession(studio.page);
  await session.send('Storage.clearDataForOrigin', { origin: 'http://localhost', storageTypes: 'all' });
  expect(await studio.page.evaluate(() => window.dbGet!('work_data_work_siel'))).not.toBe(null);
  await expectAllBack(studio.page, 'Davor.', /aus ihrer zweiten Kopie zurückgeholt\.$/);
  await expect.poll(() => isCopied('Davor.')).toBe(true);

  const browserRuns = desktop.browserProcess();
  studio.program.child.kill('SIGKILL');
  await until(() => !browserRuns());
  rmSync(profile(), { recursive: true, maxRetries: 20 });
  studio = await start();
  await expectAllBack(studio.page, 'Davor.', /mit dem Stand vom/);
  await studio.close();
});

/** Flips one bit behind this text in whichever file of the profile has it, as a failing disk would. False when none has. */
function flipBit(folder: string, text: string): boolean {
  const inside = readdirSync(profile(folder), { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());
  for (const { parentPath, name } of inside) {
    const file = path.join(parentPath, name);
    const bytes = readFileSync(file);
    const place = bytes.indexOf(text);
    if (place < 0) continue;
    bytes[place + text.length]! ^= 1;
    writeFileSync(file, bytes);
    return true;
  }
  return false;
}

test('a profile begun while the copy could not be read, or put back from an earlier day, hides no newer book', async () => {
  const copy = path.join(desktop.data, 'zweite-kopie');
  const notice = (page: Page) => page.locator('#uAlertMessage');
  let studio = await start();
  await openWork(studio.page, 'work_alt', '<p>Der alte Roman.</p>');
  await studio.close();
  cpSync(profile(), path.join(desktop.folder, 'gestern'), { recursive: true, verbatimSymlinks: true });
  studio = await start();
  await openWork(studio.page, 'work_neu', '<p>Der neue Roman.</p>');
  await studio.close();

  rmSync(profile(), { recursive: true });
  renameSync(copy, `${copy}-verstellt`);
  writeFileSync(copy, '');
  studio = await start();
  await expect(notice(studio.page)).toContainText('kann gerade nicht nachgeführt werden');
  await studio.close();
  rmSync(copy);
  renameSync(`${copy}-verstellt`, copy);
  studio = await start();
  await expect(notice(studio.page)).toContainText('mit dem Stand vom');
  await expect(sheet(studio.page)).toContainText('Der neue Roman.');
  await studio.close();

  rmSync(profile(), { recursive: true });
  cpSync(path.join(desktop.folder, 'gestern'), profile(), { recursive: true, verbatimSymlinks: true });
  studio = await start();
  await expect(notice(studio.page)).toContainText('mit dem Stand vom');
  await expect(sheet(studio.page)).toContainText('Der neue Roman.');
  expect(await studio.page.evaluate(() => window.loadAllWorks!().map(work => work.id))).toEqual(
    expect.arrayContaining(['work_alt', 'work_neu']),
  );
  await studio.close();
});

/** Copies a folder over another one, as a file manager does that is told to join them. */
const copyOver = (from: string, to: string) =>
  cpSync(from, to, { recursive: true, verbatimSymlinks: true, filter: file => !file.endsWith('.sock') });

test('a data folder copied over a later or an earlier one is there as it was, and nobody hears of a damage', async () => {
  const stick = path.join(desktop.folder, 'stick');
  const books = (page: Page) =>
    page.evaluate(async () => {
      const texts = window.loadAllWorks!().map(async ({ id }) => [
        id,
        JSON.stringify(await window.dbGet!(`tintenkate.manuscriptModel.${id}`)),
      ]);
      return Object.fromEntries(await Promise.all(texts));
    });
  let studio = await start();
  await openWork(studio.page, 'work_siel', '<p>Der Nebel kam.</p>');
  await studio.close();
  copyOver(desktop.data, stick);

  studio = await start();
  await typeAtEnd(studio.page, ' Und ging.');
  await openWork(studio.page, 'work_watt', `<p>${'Das Watt ist weit. '.repeat(5000)}</p>`);
  const later = await books(studio.page);
  await studio.close();
  const computer = path.join(desktop.folder, 'rechner');
  copyOver(desktop.data, computer);

  copyOver(stick, desktop.data);
  studio = await start();
  const { work_siel, ...others } = await books(studio.page);
  expect(work_siel).toContain('"Der Nebel kam."');
  expect(others).not.toHaveProperty('work_watt');
  await expect(studio.page.locator('#uAlertMessage')).toBeHidden();
  await studio.close();

  copyOver(computer, desktop.data);
  studio = await start();
  expect(await books(studio.page)).toEqual(later);
  await expect(studio.page.locator('#uAlertMessage')).toBeHidden();
  await studio.close();
});

test('flipped bits and a storage that breaks down in mid-run change no word and no title', async () => {
  let studio = await start();
  // So varied that the browser can't make it short enough to store it with a checksum.
  let seed = 7;
  const word = () => Array.from({ length: 8 }, () => String.fromCharCode(97 + ((seed = (seed * 48_271) % 2_147_483_647) % 26))).join('');
  const text = Array.from({ length: 10_000 }, word)
    .join(' ')
    .replace(/^(.{40000})/, '$1 Leuchtturm ');
  await openWork(studio.page, 'work_siel', `<p>${text}</p>`);
  const title = (text: string) =>
    studio.page.evaluate(text => window.saveAllWorks!(window.loadAllWorks!().map(work => ({ ...work, title: text }))), text);
  const titles = () => studio.page.evaluate(() => [...new Set(window.loadAllWorks!().map(work => work.title))]);
  await title('Watt');
  await studio.close();
  studio = await start();
  await until(() => desktop.run('grep', '-rlF', 'Watt', profile('Default/Local Storage/leveldb')));
  await studio.close();

  expect([flipBit('Default/Local Storage/leveldb', 'Wat'), flipBit('Default/IndexedDB', 'Leuch')]).toEqual([true, true]);
  studio = await start();
  await expect(studio.page.locator('#uAlertMessage')).toHaveText(/aus ihrer zweiten Kopie zurückgeholt\.$/);
  await studio.page.locator('#uAlertOkBtn').click();
  expect(await titles()).toEqual(['Watt']);
  expect(await studio.page.evaluate(() => window.fullText!())).toContain(text);

  await title('Priel');
  await studio.page.evaluate(() => localStorage.setItem('Probe', 'noch im Gedächtnis'));
  const service = desktop.processes().find(({ command }) => command.includes('storage.mojom.StorageService'));
  process.kill(service!.id, 'SIGKILL');
  await studio.page.waitForFunction(() => !localStorage.getItem('Probe'));
  expect(await titles()).toEqual(['Priel']);
  await studio.close();
  studio = await start();
  expect(await titles()).toEqual(['Priel']);
  await studio.close();
});

test('a browser that will not take the studio’s profile never gets to see a book', async () => {
  const browser = path.join(desktop.folder, 'browser');
  const script = readFileSync(browser, 'utf8');
  const own = path.join(desktop.folder, 'heim/eigenes-profil');
  writeFileSync(browser, script.replace('"$@"', `"$@" '--user-data-dir=${own}'`));
  desktop.replaceProgram('zenity', 'exit 0'); // the author closes the box that says why
  const program = desktop.startProgram();
  expect(await program.ended).toBe(1);
  expect(program.output()).toContain('kann den Ordner für deine Bücher nicht benutzen');
  expect([existsSync(own), existsSync(path.join(own, 'Default/IndexedDB'))]).toEqual([true, false]);
});
