import { execFileSync } from 'node:child_process';
import { closeSync, existsSync, mkdirSync, openSync, readFileSync, rmSync, writeSync } from 'node:fs';
import path from 'node:path';
import type { Page } from '@playwright/test';
import { Desktop } from '../support/desktop';
import { openWork } from '../support/library';
import { select } from '../support/ribbon';
import { expect, test } from '../support/studio';

/** Takes all the room that is left where the folder lies. */
function fill(folder: string) {
  const file = openSync(path.join(folder, 'alles'), 'w');
  for (const size of [65_536, 1]) {
    try {
      for (;;) writeSync(file, Buffer.alloc(size, 1));
    } catch {}
  }
  closeSync(file);
}

const journal = (page: Page) =>
  page.evaluate(async () => JSON.stringify(await window.dbGet!('tintenkate.journal.tintenkate.kofferraum.work_siel')));

/** The screen with a small disk of its own for the program's data; `release` ends both. Skips the test where that is not allowed. */
async function openOnSmallDisk() {
  const desktop = await Desktop.open();
  const disk = path.dirname(desktop.data);
  mkdirSync(disk);
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=100m', 'tmpfs', disk], { stdio: 'ignore' });
  } catch {
    await desktop.close();
    test.skip(true, 'Nur wer das darf, kann einen kleinen Datenträger einhängen.');
  }
  const release = async () => {
    execFileSync('umount', ['-l', disk]);
    await desktop.close();
  };
  return { desktop, disk, release };
}

test('a data folder that can’t be written to is named in German, also to an author without a terminal', async () => {
  const { desktop, disk, release } = await openOnSmallDisk();
  try {
    mkdirSync(desktop.data);
    execFileSync('mount', ['-o', 'remount,ro', disk]);
    const box = path.join(desktop.folder, 'hinweis');
    desktop.replaceProgram('zenity', `[ "$1" = --version ] || echo "$@" > '${box}'`);
    const program = desktop.startProgram();
    expect(await program.ended).toBe(1);
    const reason = `(${desktop.data}) lässt sich nicht schreiben. Der Datenträger ist schreibgeschützt.`;
    expect(program.output()).toContain(reason);
    expect(readFileSync(box, 'utf8')).toContain(reason);
  } finally {
    await release();
  }
});

test('each further start on a full or read-only disk says so, too, instead of waiting unseen', async () => {
  const { desktop, disk, release } = await openOnSmallDisk();
  try {
    mkdirSync(desktop.data);
    // What every start leaves there.
    execFileSync(process.execPath, ['-e', 'require("net").createServer().listen("fenster.sock", process.exit)'], { cwd: desktop.data });
    desktop.replaceProgram('zenity', '');
    for (const [state, reason] of [
      ['nr_inodes=3', 'Auf dem Datenträger ist kein Platz mehr.'],
      ['ro', 'Der Datenträger ist schreibgeschützt.'],
    ]) {
      execFileSync('mount', ['-o', `remount,${state}`, disk]);
      const program = desktop.startProgram();
      expect(await program.ended).toBe(1);
      expect(program.output()).toContain(`(${desktop.data}) lässt sich nicht schreiben. ${reason}`);
    }
  } finally {
    await release();
  }
});

test('on a full disk nothing is called saved, no parked word leaves the book, and the window asks before it closes', async () => {
  test.slow();
  const { desktop, disk, release } = await openOnSmallDisk();
  try {
    const program = desktop.startProgram();
    const page = await desktop.page();
    const banner = page.locator('#tk2-autosave-error');
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live' && !window.TintenkateSession.lockedBy);
    await openWork(page, 'work_siel', '<p>Der Nebel kam und ging.</p>');
    expect(await page.evaluate(() => window.saveLocal!())).toBe(true);

    fill(disk);
    await page.evaluate(() => window.saveAllWorks!(window.loadAllWorks!().map(work => ({ ...work, title: 'Watt '.repeat(20_000) }))));
    await expect(banner).toContainText(`mit dem Ordner „${desktop.data}“ ist voll.`);
    await select(page, 'kam', 'ging');
    await page.dispatchEvent('#btnFloatingParkText', 'click');
    await expect(page.locator('#nativeBox')).toContainText('Der Manuskripttext bleibt erhalten.');
    await page.locator('#nativeBox button').click();
    expect(await page.evaluate(() => window.fullText!())).toContain('kam und ging');
    desktop.replaceProgram('zenity', `[ "$1" = --version ] || { echo "$@" > '${desktop.folder}/frage'; exit 1; }`);
    desktop.clickClose();
    const question = path.join(desktop.folder, 'frage');
    await expect.poll(() => existsSync(question) && readFileSync(question, 'utf8')).toContain('ist voll');

    rmSync(path.join(disk, 'alles'));
    await expect(banner).toBeHidden();
    await page.dispatchEvent('#btnFloatingParkText', 'click');
    await expect.poll(() => journal(page)).toContain('kam und ging');
    expect(await desktop.closeProgram(program)).toBe(0);
  } finally {
    await release();
  }
});
